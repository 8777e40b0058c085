/*
 * Shows one app: its status, a retry when it couldn't connect, what each of its tools counts as,
 * its skills and its removal. The sheet keeps no copy of the app, so it changes when its parent
 * passes a new one. A retry runs as an action of its own and then refreshes the list. Choosing an
 * effect and removing the app both go through `apps.change` and share `apps.busy`.
 */
import type { AppToolView, AppView } from '../../../../api/views.ts';
import type { Effect } from '../../../../core/foundation/vocabulary/effects.ts';
import { APP_EFFECTS, EFFECT_LABELS, effectTone } from '../../../chat/cards/approval/effect-words.ts';
import { appsApi } from '../../../client/requests/apps.ts';
import { ErrorLine } from '../../../kit/actions/error-line.tsx';
import { useAction } from '../../../kit/actions/use-action.ts';
import { ButtonRow, Row, SelectRow } from '../../../kit/rows/rows.tsx';
import { Section } from '../../../kit/rows/section.tsx';
import { Sheet } from '../../../kit/sheets/sheet.tsx';
import type { VorlList } from '../use-vorl-list.ts';
import { AppStatus, AppTile } from './app-marks.tsx';
import { humanizeName } from './app-words.ts';

interface AppProps {
  app: AppView;
  apps: VorlList<AppView>;
}

export function AppDetailSheet({ app, apps, onClose }: AppProps & { onClose(): void }) {
  // Separate from `apps.busy`, so a retry doesn't lock the effect choices or the removal. The
  // trouble box also shows while this is busy; otherwise the button would vanish in mid-retry if
  // the status moved on from "error".
  const retry = useAction();
  return (
    <Sheet title={app.title} onClose={onClose}>
      <div className="app-head">
        <AppTile app={app} size={52} />
        <p>
          {app.description}
          <small>
            <AppStatus app={app} />
          </small>
        </p>
      </div>
      {(app.status === 'error' || retry.busy) && (
        <div className="app-trouble">
          <ErrorLine>{app.error}</ErrorLine>
          <button
            type="button"
            className="button is-small"
            disabled={retry.busy}
            onClick={() => retry.run(() => appsApi.connect(app).then(apps.refresh))}
          >
            {retry.busy ? 'Connecting…' : 'Try again'}
          </button>
        </div>
      )}
      {app.tools.length > 0 && (
        <Section
          title="What each tool counts as"
          note="Your rules decide what happens for each kind of action. Anything that sends, deletes or spends still follows them."
        >
          {/* Two servers may bring a tool of one name; the owner's choice holds for both. */}
          {[...new Map(app.tools.map((tool) => [tool.name, tool])).values()].map((tool) => (
            <ToolRow key={tool.name} tool={tool} app={app} apps={apps} />
          ))}
        </Section>
      )}
      {app.skills.length > 0 && (
        <Section title="Skills">
          {app.skills.map(({ name, path, description }) => (
            <Row key={path + name} title={name} detail={description} />
          ))}
        </Section>
      )}
      <Section>
        <ButtonRow
          kind="danger"
          title={`Remove ${app.title}`}
          disabled={apps.busy}
          onClick={() => apps.change(() => appsApi.remove(app), `Removed ${app.title}`)}
        />
      </Section>
    </Sheet>
  );
}

/**
 * Lets the owner choose what one tool counts as. The change names just this tool, as in `{
 * effects: { send_mail: null } }`, where null stands for "Automatic": the select can only hold the
 * empty text for that, and `|| null` translates it.
 */
function ToolRow({ tool, app, apps }: AppProps & { tool: AppToolView }) {
  // A title equal to the name adds nothing, so the name is made readable instead: "list_issues"
  // becomes "List issues".
  const title = tool.title === tool.name ? humanizeName(tool.name) : tool.title;
  // Only an entry in `app.effects` makes the effect a choice; without one, `tool.effect` is the
  // automatic result. `Object.hasOwn` keeps a tool named "constructor" from seeming chosen through
  // the prototype.
  const chosen = Object.hasOwn(app.effects, tool.name) ? tool.effect : null;
  // A manifest may have chosen an effect that the owner isn't offered.
  const effects = new Set<Effect>([...APP_EFFECTS, chosen ?? 'read']);
  // With nothing chosen, the blank option shows the label of the effect in force, so the owner
  // sees what automatic came to. Once there is a choice, `tool.effect` is that choice, and the
  // blank option can only say "Automatic".
  return (
    <div className="app-tool" data-tone={effectTone(tool.effect)}>
      <SelectRow<Effect | ''>
        title={title}
        detail={tool.description}
        label={`What ${title} counts as`}
        value={chosen ?? ''}
        options={[
          { value: '', label: chosen ? 'Automatic' : EFFECT_LABELS[tool.effect] },
          ...[...effects].map((value) => ({ value, label: EFFECT_LABELS[value] })),
        ]}
        busy={apps.busy}
        onChange={(effect) =>
          apps.change(() => appsApi.change(app, { effects: { [tool.name]: effect || null } }))
        }
      />
    </div>
  );
}
