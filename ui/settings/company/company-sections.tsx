// How the vorls keep the owner company.

import { useState } from 'react';
import { settingsApi } from '../../client/requests/vorl-settings.ts';
import { guardianOf, useLimits } from '../../client/stores/limits-store.ts';
import { setPlayEnabled, usePlay } from '../../client/stores/play-store.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { isPhone } from '../../kit/device/platform.ts';
import { LinkRow, SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { playSound, setSoundsOn, soundsOn } from '../../kit/sound/sounds.ts';
import { formatCount, formatCounted } from '../../kit/words/counts.ts';
import { useSharedSetting } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';

export function CheckInsSection({ vorl: { name, proactive }, patch }: SectionProps) {
  const limits = useLimits();
  // The limit outranks the owner's choice without overwriting it: the switch shows off and can't
  // be moved, but proactive.checkIns keeps its value and shows again once the limit is lifted.
  const allowed = limits.allows.checkIns;
  // A phone promises a greeting when the app is opened; a computer can also tell the owner while
  // the chat is in the background.
  const how = isPhone()
    ? `When you open Vorls after a day away, ${name} may say hello first.`
    : `${name} says hello in the chat, and your computer tells you if it's in the background.`;
  return (
    <Section
      title="Staying in touch"
      note={`${how} Never at night, never more than a few times a week, and less often if you don't answer.`}
    >
      <SwitchRow
        icon="smile"
        tint="green"
        title="Check in on me"
        detail={
          allowed
            ? `If you haven't been here for a day, ${name} may say hello.`
            : `${guardianOf(limits)} turned this off.`
        }
        checked={allowed && proactive.checkIns === true}
        disabled={!allowed}
        onChange={(on) =>
          patch(
            { proactive: { checkIns: on } },
            on ? `${name} may check in on you` : `${name} won't check in`,
          )
        }
      />
    </Section>
  );
}

export function VorlsTalkSection() {
  const { view, setView } = useSharedSetting(settingsApi.vorlsTalk);
  // Nothing is shown until the setting has loaded, nor when there is no other vorl to contact.
  if (!view || view.others === 0) return null;
  return (
    <Section title="Vorls">
      <SwitchRow
        icon="people"
        tint="blue"
        title="Let my vorls contact each other"
        detail="A vorl can pass a project to the one it suits best, or send another a message. It only happens between your own vorls, and it shows in both their chats."
        checked={view.talk}
        onChange={(talk) =>
          tellHowItWent(
            settingsApi
              .setVorlsTalk(talk)
              .then(setView)
              .then(() =>
                talk ? 'Your vorls can contact each other' : "Your vorls won't contact each other",
              ),
          )
        }
      />
    </Section>
  );
}

export function PlayModeSection() {
  const play = usePlay();
  const limits = useLimits();
  const allowed = limits.allows.play;
  // Null covers three cases: a guardian's limit, Play mode being off, and a state that hasn't
  // loaded. The switch and the village link both go by it, so a limit hides the village even if
  // play.enabled is still true.
  const playing = allowed && play?.enabled ? play : null;
  return (
    <Section
      title="Play mode"
      id="play"
      note={!allowed && `${guardianOf(limits)} keeps Play mode off for you.`}
    >
      <SwitchRow
        icon="sparkle"
        tint="orange"
        title="Streaks, sparkles and a village"
        detail="Keeps a streak of the days you chat with your vorls and earns sparkles that grow a little village, all counted on your own devices."
        label="Play mode"
        checked={playing !== null}
        disabled={!allowed || !play}
        onChange={(on) =>
          tellHowItWent(
            setPlayEnabled(on).then(({ enabled }) => (enabled ? 'Play mode is on' : 'Play mode is off')),
          )
        }
      />
      {playing && (
        <LinkRow
          icon="home"
          tint="green"
          href="#/village"
          title="Visit the village"
          detail={`Level ${playing.village.level} · ${formatCounted(playing.streak.current, 'day')} in a row · ${formatCount(playing.sparkles.balance)} sparkles`}
        />
      )}
    </Section>
  );
}

/** Only where there is a vorl to poke. */
export function SoundsSection() {
  const play = usePlay();
  // The function itself is passed, so React calls it once for the first value. After that isOn is
  // a copy of its own, which is why turn has to update both the stored setting and this state.
  const [isOn, setOn] = useState(soundsOn);
  // Either is enough: Play mode, or a desktop app with a pet. The return has to stay below the
  // hooks, which must run in the same order on each render.
  if (!play?.enabled && !window.kelvoDesktop?.pet) return null;

  function turn(on: boolean): void {
    setSoundsOn(on);
    setOn(on);
    // Turning the sounds on gives a sample at once; turning them off stays quiet.
    if (on) playSound('boop');
  }

  return (
    <Section title="Sounds">
      <SwitchRow
        icon="volume"
        tint="purple"
        title="Vorl sounds"
        detail="A boop when you poke one, a grumble when it's had enough, and a wobbly noise when it's dizzy."
        checked={isOn}
        onChange={turn}
      />
    </Section>
  );
}

/**
 * Takes a promise of the sentence to show, so callers can word it by what was really saved, as
 * PlayModeSection does with the returned enabled. If the change fails, its error is dropped for
 * one general sentence. Being a const, it can stand at the end because it is called from handlers,
 * after the module has run.
 */
const tellHowItWent = (change: Promise<string>) => change.then(toast, () => toast("Couldn't change that"));
