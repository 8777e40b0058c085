/*
 * Draws one vorl as a pet with its bubble, and joins the hooks that feed it. The vorl is loaded
 * first; then its live state and the desktop's state give the pet's mood and sayings, while the
 * temper adds moods and outbursts of its own, which win over those. Clicks go through the touch
 * hook to the temper and, unless the pet is cross, on to the chat. Counters for hops and waves
 * start each motion anew.
 */
import { useEffect, useRef, useState } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { darken, lighten } from '../../avatar/colors.ts';
import { useVorl } from '../../client/live/use-vorl.ts';
import { type Motion, playMotion } from '../../kit/device/motion.ts';
import { useTemper } from '../../village/temper/use-temper.ts';
import { usePetBridgeState, usePetHitRegions, usePetVorl } from './pet-bridge.ts';
import { usePetState } from './pet-state.ts';
import { usePetTouch } from './pet-touch.ts';
import { useWindowMark } from './window-mark.ts';
import './pet-window.css';

const PET_READY_DELAY_MS = 120;
const PET_HAND_DELAY_MS = 700;
const PET_CLICK_WAVE_GAP_MS = 6000;

/** One vorl that sits above the owner's other windows and says what it writes. Its key is the vorl's id. */
export function PetWindow({ vorlId }: { vorlId: string }) {
  useWindowMark('data-pet');
  const vorl = usePetVorl(vorlId);
  // Pet calls its hooks with a vorl that is there, so it mounts only once one is known.
  return vorl ? <Pet known={vorl} /> : null;
}

function Pet({ known }: { known: Vorl }) {
  const state = useVorl(known);
  const { id, name, look, tone } = state.vorl;
  const desktop = usePetBridgeState();
  const { size, walking } = desktop;
  const pet = usePetState(state, desktop);
  const temper = useTemper(id, tone);
  const { mood, flush, facing, cross, bubble: outburst } = temper.look;
  const [waves, setWaves] = useState(0);
  const clickedAt = useRef(Number.NEGATIVE_INFINITY);
  const body = useRef<HTMLButtonElement>(null);
  const figure = useRef<HTMLSpanElement>(null);
  const bubble = useRef<HTMLDivElement>(null);
  // An outburst hides what the pet says, and its text serves as the id. A new id makes the hit
  // regions be measured again, as the bubble's size may differ.
  const bubbleId = outburst ?? pet.bubble?.id;

  usePetHitRegions({ body, bubble, size, bubbleId });
  // Both wait for the load: the desktop hears that the pet is ready after 120 ms, and the first
  // wave follows at 700.
  useEffect(() => {
    if (!state.isLoaded) return;
    const timers = [
      setTimeout(() => window.kelvoPet?.ready(), PET_READY_DELAY_MS),
      setTimeout(() => setWaves((count) => count + 1), PET_HAND_DELAY_MS),
    ];
    return () => timers.forEach(clearTimeout);
  }, [state.isLoaded]);
  // The count starts at 0, so the pet doesn't hop just because it opened.
  useEffect(() => {
    if (pet.hops > 0) playMotion(figure.current, petHop(size));
  }, [pet.hops, size]);
  useEffect(() => {
    if (cross) window.kelvoPet?.closeChat?.();
  }, [cross]);

  const touch = usePetTouch(temper, figure, (side) => {
    window.kelvoPet?.activity();
    // Each click restarts the gap, whether it greets or not: of clicks at 0, 5 and 10 seconds only
    // the first waves. The time must be compared before the next line overwrites it.
    const greets = !mood && performance.now() - clickedAt.current > PET_CLICK_WAVE_GAP_MS;
    clickedAt.current = performance.now();
    temper.poke(figure.current, side);
    if (cross) return;
    if (greets) setWaves(waves + 1);
    askForChat();
  });

  // The bubble is a button beside the body, so this click pokes nobody. The saying is dismissed
  // even when a cross pet won't open the chat.
  function answerBubble(): void {
    pet.dismiss();
    if (!cross) askForChat();
  }

  return (
    <main className="pet" data-mood={pet.mood} data-walking={walking} style={{ '--size': `${size}px` }}>
      <h1 className="for-screen-readers">{name}</h1>
      <div ref={bubble} className="pet-says" role="status" data-solid>
        {outburst && (
          <p key={outburst} className="pet-bubble" data-shout={mood === 'shouting' || undefined}>
            {outburst}
          </p>
        )}
        {!outburst && pet.bubble && (
          <button
            key={bubbleId}
            type="button"
            className="pet-bubble"
            data-leaving={pet.bubble.stage === 'leaving' || undefined}
            onClick={answerBubble}
          >
            {pet.bubble.text}
          </button>
        )}
      </div>
      <button ref={body} type="button" className="pet-body" data-solid {...touch}>
        <span ref={figure}>
          {waves > 0 && !cross && (
            <i
              key={waves}
              className="pet-hand"
              style={{ background: lighten(look.color, 0.12), borderColor: darken(look.color, 0.12) }}
            />
          )}
          <Avatar
            look={look}
            mood={mood ?? pet.mood}
            size={size}
            title={name}
            flush={flush}
            facing={facing}
          />
        </span>
      </button>
    </main>
  );
}

/**
 * A bridge without a chat of its own gets open() instead, and without a bridge nothing happens.
 */
function askForChat(): void {
  const bridge = window.kelvoPet;
  if (bridge?.chat) bridge.chat();
  else bridge?.open();
}

/**
 * The rise grows with the pet: 16 px at size 200. It begins and ends at "none", so the figure
 * lands where it stood.
 */
const petHop = (size: number): Motion => ({
  duration: 520,
  keyframes: [
    { transform: 'none' },
    { offset: 0.35, transform: `translateY(${-0.08 * size}px) scale(0.98, 1.04)` },
    { offset: 0.7, transform: 'scale(1.03, 0.97)' },
    { transform: 'none' },
  ],
});
