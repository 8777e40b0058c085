import { useRef, useState } from 'react';
import type { InboxSettingsRecord } from '../../../core/channels/inbox/inbox-types.ts';
import { inboxApi } from '../../client/requests/inbox.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';

export type Inbox = ReturnType<typeof useInbox>;

/** A vorl's inbox as its settings show it. It is read again after everything that the owner does to it. */
export function useInbox({ vorl, state }: SectionProps) {
  const {
    view: loaded,
    setView,
    isMissing,
    problem,
    refresh,
  } = useSectionLoad(() => inboxApi.view(vorl.id), `${vorl.id} ${state.version} ${state.connected}`);
  const [busy, setBusy] = useState<string[]>([]);
  const [unsaved, setUnsaved] = useState<Partial<InboxSettingsRecord>>({});
  const lastSave = useRef<Promise<unknown>>(Promise.resolve());

  const reload = () => inboxApi.view(vorl.id).then(setView, refresh);

  /** `key` names the control that rests meanwhile. Answers whether it worked. */
  async function run(key: string, work: () => Promise<unknown>, told?: string): Promise<boolean> {
    setBusy((keys) => [...keys, key]);
    const worked = await attempt(work, told);
    await reload();
    setBusy((keys) => keys.filter((other) => other !== key));
    return worked;
  }

  /** Shows at once. Saves go one after another, so that none is lost to the one before it. */
  async function save(change: Partial<InboxSettingsRecord>, told?: string): Promise<void> {
    setUnsaved((earlier) => ({ ...earlier, ...change }));
    const saved = lastSave.current
      .then(() => attempt(() => inboxApi.save(vorl.id, change), told))
      .then(reload);
    lastSave.current = saved;
    await saved;
    if (lastSave.current === saved) setUnsaved({});
  }

  const view = loaded && { ...loaded, settings: { ...loaded.settings, ...unsaved } };
  return { vorl, view, isMissing, problem, refresh, run, save, isBusy: (key: string) => busy.includes(key) };
}
