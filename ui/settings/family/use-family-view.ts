import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { RefreshedFamilyView } from '../../../api/views.ts';
import type { FamilyLink, FamilyView } from '../../../core/devices/family/links/link-view.ts';
import { onChanges } from '../../client/events/event-stream.ts';
import { api } from '../../client/requests/api.ts';
import { familyApi } from '../../client/requests/family.ts';
import { refreshLimits } from '../../client/stores/limits-store.ts';
import { transport } from '../../client/transport.ts';
import { errorText } from '../../kit/actions/refusal.ts';

const REFRESH_EVERY_MS = { waiting: 6000, linked: 30_000 };

/** This device's links, null until they are known. While the page is open the relay is asked again and again. */
export function useFamilyView() {
  const [links, setLinks] = useState<FamilyLink[] | null>(null);
  /** Why no family can begin here. */
  const [missing, setMissing] = useState<string | null>(null);
  /** With the relay. */
  const [problem, setProblem] = useState<string | null>(null);
  /** With Kelvo itself. */
  const [error, setError] = useState<string | null>(null);
  const edits = useRef(0);
  const isWaiting = links?.some(({ state }) => state === 'waiting') ?? false;

  async function reload(refresh: boolean): Promise<void> {
    const editsBefore = edits.current;
    try {
      const view: FamilyView & Partial<RefreshedFamilyView> = await (refresh
        ? familyApi.refresh()
        : familyApi.view());
      setMissing(view.missing);
      if (refresh) setProblem(view.problem ?? null);
      // Else it may be older than what is shown.
      if (edits.current === editsBefore) setLinks(view.links);
      setError(null);
      void refreshLimits();
    } catch (failure) {
      setError(errorText(failure));
    }
  }

  const load = useEffectEvent(reload);
  // What is stored shows at once, however long the relay takes.
  useEffect(() => {
    void load(false);
    const stream = transport().events(api.eventsUrl());
    onChanges(stream, ['owner.updated'], ({ what }) => {
      if (what === 'family') void load(false);
    });
    return () => stream.close();
  }, []);
  useEffect(() => {
    void load(true);
    const timer = setInterval(() => load(true), REFRESH_EVERY_MS[isWaiting ? 'waiting' : 'linked']);
    return () => clearInterval(timer);
  }, [isWaiting]);

  function edit(change: (links: FamilyLink[]) => FamilyLink[]): void {
    edits.current++;
    setLinks((known) => change(known ?? []));
  }

  return {
    links,
    missing,
    problem,
    error,
    /** Shows a new or changed link. */
    put: (link: FamilyLink) =>
      edit((known) =>
        known.some(({ id }) => id === link.id)
          ? known.map((one) => (one.id === link.id ? link : one))
          : [...known, link],
      ),
    /** Shows that a link is gone. */
    drop(linkId: string): void {
      edit((known) => known.filter(({ id }) => id !== linkId));
      setProblem(null);
      void reload(false);
    },
  };
}
