/*
 * Shows and flips the one web search switch, and names the search engines that get the questions.
 * The limits come first: when they forbid the web, the switch is off and locked whatever the
 * stored setting says. Otherwise it shows the stored setting, or "on" but locked until that has
 * loaded.
 */
import { settingsApi } from '../../client/requests/vorl-settings.ts';
import { guardianOf, useLimits } from '../../client/stores/limits-store.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { attempt } from '../../kit/actions/use-action.ts';
import { SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { LoadRow, useSharedSetting } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';

/**
 * These are named in the note as long as no setting has been loaded.
 */
const USUAL_ENGINES = ['DuckDuckGo', 'Bing'];

/** One switch for all vorls, and who is sent the owner's questions. */
export function WebSearchSection({ vorl }: SectionProps) {
  const limits = useLimits();
  const allowed = limits.allows.web;
  const { view, setView, ...load } = useSharedSetting(settingsApi.web, String(allowed));

  async function turn(search: boolean): Promise<void> {
    if (!view) return;
    // The switch moves before the request is answered. The stored answer then takes its place, and
    // a failure brings back the view from before the tap.
    setView({ ...view, search });
    const worked = await attempt(async () => {
      const stored = await settingsApi.setWebSearch(search);
      setView(stored);
      // A guardian's rule can keep it off.
      toast(stored.search ? 'Web search is on' : 'Web search is off');
    });
    if (!worked) setView(view);
  }

  return (
    <Section
      title="Web"
      note={`What you ask is sent to a search engine (${searchEnginesText(view?.engines ?? USUAL_ENGINES)}) to find results, and pages you open are fetched from their own sites.`}
    >
      <SwitchRow
        icon="search"
        tint="teal"
        title="Web search"
        detail={
          allowed
            ? `Let ${vorl.name} look things up online, read pages and find products for you.`
            : `${guardianOf(limits)} turned this off.`
        }
        checked={allowed && (view?.search ?? true)}
        disabled={!allowed || !view}
        onChange={turn}
      />
      {!view && load.problem && <LoadRow what="this setting" {...load} />}
    </Section>
  );
}

/** "Brave, DuckDuckGo or Bing" */
function searchEnginesText(names: string[]): string {
  // One name stands alone, two become "DuckDuckGo or Bing", and an empty list still gives a
  // readable sentence.
  const last = names.at(-1) ?? 'a search engine';
  return names.length > 1 ? `${names.slice(0, -1).join(', ')} or ${last}` : last;
}
