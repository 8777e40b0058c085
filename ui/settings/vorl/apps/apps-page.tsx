/*
 * Shows the list of apps for one vorl, with an on/off switch for each, and opens a sheet for
 * adding apps or for the details of one. The list comes from useVorlList and is shared: the switch
 * changes an app through it, the detail sheet receives it whole, and adding asks it to refresh.
 * The page itself keeps just two things, whether the add sheet is open and the id of the app whose
 * details are shown.
 */
import { useState } from 'react';
import type { AppView } from '../../../../api/views.ts';
import { Avatar } from '../../../avatar/avatar.tsx';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { appsApi } from '../../../client/requests/apps.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { Switch } from '../../../kit/controls/switch.tsx';
import { Icon } from '../../../kit/icon.tsx';
import { Page } from '../../../kit/pages/page.tsx';
import { Row, RowButton } from '../../../kit/rows/rows.tsx';
import { Section } from '../../../kit/rows/section.tsx';
import { EmptyState } from '../../../kit/states/empty-state.tsx';
import { WhenLoaded } from '../../../kit/states/when-loaded.tsx';
import { useVorlList } from '../use-vorl-list.ts';
import { AddAppSheet } from './add-app-sheet.tsx';
import { AppDetailSheet } from './app-detail-sheet.tsx';
import { AppStatus, AppTile } from './app-marks.tsx';
import './apps.css';

/** The services and know-how that a vorl's projects can use. */
export function AppsPage({ state }: { state: LiveVorl }) {
  const { vorl } = state;
  const apps = useVorlList(state, appsApi.list);
  const [isAdding, setIsAdding] = useState(false);
  const [openId, setOpenId] = useState<string | null>(null);
  // Looked up by id on each render instead of being stored, so the detail sheet shows the app as
  // it stands after a refresh. When the id isn't in the list, this is undefined and no sheet
  // appears.
  const open = apps.items.find(({ id }) => id === openId);

  // Refreshes first, because an app that was just added can't be found by its id until the list
  // holds it; setting openId earlier is harmless, as the sheet simply appears once the app does.
  function showAdded(added: AppView[]): void {
    apps.refresh();
    // The first app with status 'error' decides: its details open instead of the toast. With two
    // apps added and the second in error, the second one's sheet opens and no "Added" message is
    // shown.
    const failed = added.find(({ status }) => status === 'error');
    if (failed) setOpenId(failed.id);
    else toast(`Added ${added.map(({ title }) => title).join(', ')}`);
  }

  return (
    <Page
      title="Apps"
      subtitle={`The services and know-how ${vorl.name} can use in its projects.`}
      actions={
        <button type="button" className="button is-main" onClick={() => setIsAdding(true)}>
          <Icon name="plus" size={18} /> Add app
        </button>
      }
    >
      <WhenLoaded {...apps} trouble={`Couldn't load ${vorl.name}'s apps`}>
        {apps.items.length === 0 && (
          <EmptyState art={<Avatar look={vorl.look} size={96} title="" />} title="No apps yet">
            Connect your issue tracker, notes, calendar and more — anything with an MCP server. You can also
            ask {vorl.name} to find one; it'll check with you before adding it.
          </EmptyState>
        )}
        <Section note="Apps run on the Kelvo server with the settings you give them. Keys stay in your vault and are handed to the app only when it starts.">
          {apps.items.map((app) => (
            <Row
              key={app.id}
              icon={<AppTile app={app} />}
              title={app.title}
              detail={<AppStatus app={app} />}
              onOpen={() => setOpenId(app.id)}
            >
              <Switch
                label={`${app.title} on`}
                checked={app.enabled}
                onChange={(enabled) => apps.change(() => appsApi.change(app, { enabled }))}
              />
              <RowButton icon="chevron" label={`${app.title} details`} onClick={() => setOpenId(app.id)} />
            </Row>
          ))}
        </Section>
      </WhenLoaded>
      {isAdding && <AddAppSheet vorl={vorl} onAdded={showAdded} onClose={() => setIsAdding(false)} />}
      {open && <AppDetailSheet app={open} apps={apps} onClose={() => setOpenId(null)} />}
    </Page>
  );
}
