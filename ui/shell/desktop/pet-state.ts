/*
 * Turns a vorl's live messages and the time of day into what the pet shows: a mood, a bubble and a
 * count of hops. A message that petShowsMessage lets through waits out a short delay, in which a
 * later one takes its place, and then becomes the saying. Timers lead that from shown to leaving
 * to gone, and at last to null. As long as a saying exists, even with its bubble gone, night
 * doesn't make the pet doze.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { inQuietHours } from '../../../core/foundation/text/local-time.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { AvatarMood } from '../../avatar/moods.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import type { PetBridgeState } from '../../kit/device/desktop-app.ts';
import { useNow } from '../../kit/timers.ts';
import { knownTimeZone } from '../../kit/words/times.ts';
import { bubbleText, petShowsMessage } from './pet-words.ts';

/** Of messages that come this close together, only the last is said. */
const PET_SHOW_DELAY_MS = 250;
const PET_BUBBLE_MS = 6000;
const PET_BUBBLE_FADE_MS = 350;
const PET_AWAKE_MS = 8000;
const PET_PERK_GAP_MS = 1500;

/** What the pet said last. While there is one, it is awake. */
interface Saying {
  id: string;
  text: string;
  stage: 'shown' | 'leaving' | 'gone';
}

/** The pet's mood, and what it does when its vorl writes: it hops, says it, and stays awake for a while. */
export function usePetState(state: LiveVorl, { quiet, napping }: PetBridgeState) {
  const { vorl, owner, mood } = state;
  const [saying, setSaying] = useState<Saying | null>(null);
  const [hops, setHops] = useState(0);
  const hoppedAt = useRef(Number.NEGATIVE_INFINITY);
  // Set while rendering, so React renders again before a bubble reaches the screen. Without the
  // check for a saying this would loop.
  if (quiet && saying) setSaying(null);

  useNewMessages(state, (message) => {
    if (quiet || vorl.status === 'paused') return;
    window.kelvoPet?.activity();
    setSaying({ id: message.id, text: bubbleText(message), stage: 'shown' });
    // A message soon after a hop changes the bubble only: told at 0, 1000 and 2000 ms, they hop at
    // 0 and 2000.
    if (performance.now() - hoppedAt.current <= PET_PERK_GAP_MS) return;
    hoppedAt.current = performance.now();
    setHops(hops + 1);
  });

  const saidId = saying?.id;
  useEffect(() => {
    if (!saidId) return;
    // A dismissed bubble stays gone: the later "leaving" must not bring it back.
    const moveOn = (stage: Saying['stage']) => () =>
      setSaying((said) => (said && said.stage !== 'gone' ? { ...said, stage } : said));
    const timers = [
      setTimeout(moveOn('leaving'), PET_BUBBLE_MS),
      setTimeout(moveOn('gone'), PET_BUBBLE_MS + PET_BUBBLE_FADE_MS),
      setTimeout(() => setSaying(null), PET_BUBBLE_MS + PET_AWAKE_MS),
    ];
    return () => timers.forEach(clearTimeout);
  }, [saidId]);

  const isNight = inQuietHours(useNow(60_000), knownTimeZone(owner?.timezone), vorl.proactive.quietHours);
  const dozes = isNight && !saying && mood !== 'thinking' && mood !== 'happy';
  const petMood: AvatarMood = quiet || napping || dozes ? 'paused' : mood === 'waiting' ? 'idle' : mood;
  return {
    mood: petMood,
    bubble: saying?.text && saying.stage !== 'gone' ? saying : null,
    hops,
    dismiss: () => setSaying(saying && { ...saying, stage: 'gone' }),
  };
}

/** What the chat held when the pet opened isn't new. */
function useNewMessages({ messages, isLoaded }: LiveVorl, arrived: (message: Message) => void): void {
  const seen = useRef<Set<string>>(null);
  const [pending, setPending] = useState<Message | null>(null);

  useEffect(() => {
    if (!isLoaded) return;
    const known = seen.current;
    // On the first load nothing is known yet, so the ids are only noted down.
    const news = known && messages.findLast((one) => !known.has(one.id) && petShowsMessage(one, Date.now()));
    seen.current = new Set(messages.map(({ id }) => id));
    if (news) setPending(news);
  }, [messages, isLoaded]);

  const tell = useEffectEvent(() => {
    if (pending) arrived(pending);
    setPending(null);
  });
  // A boolean, so that a later message doesn't restart the timer: with messages at 0 and 200 ms,
  // the second is told at about 250.
  const isWaiting = pending !== null;
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(tell, PET_SHOW_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isWaiting]);
}
