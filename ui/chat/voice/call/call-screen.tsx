/*
 * Shows a call and hands the owner's presses to a VoiceCall, which reports back through a view.
 * CallScreen dials at once when a press led here, and otherwise offers the call first. Call draws
 * the view through its phases of setup, connecting, live and failed. useCall joins both sides: the
 * call's changes come in as state and, once the phase is live, the chat goes out through follow.
 * Unmounting is what hangs up, so leaving and trying again need no step of their own for it.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../../avatar/avatar.tsx';
import { ProgressBar } from '../../../brain/pieces.tsx';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { ErrorLine } from '../../../kit/actions/error-line.tsx';
import { Icon, type IconName } from '../../../kit/icon.tsx';
import { vorlHref } from '../../../kit/pages/routes.ts';
import { goBackOr } from '../../../kit/pages/way-back.tsx';
import { useEvery } from '../../../kit/timers.ts';
import { runningClock } from '../../../kit/words/times.ts';
import { ApprovalCard } from '../../cards/approval/approval-card.tsx';
import { QuestionCard } from '../../cards/question-card.tsx';
import { type Chat, ChatContext } from '../../chat.ts';
import { unlockAudio } from '../audio/playback.ts';
import { plainWords } from '../speaking/speakable.ts';
import { percentOf } from '../voice-words.ts';
import { openAsks } from './asks.ts';
import { forgetCallPress, isCallPressed } from './call-press.ts';
import { type CallView, newCallView, VoiceCall } from './voice-call.ts';
import './call-screen.css';

/** A live call with one vorl. It rings when a press has opened it, and hangs up when it goes. */
export function CallScreen({ state }: { state: LiveVorl }) {
  // Number turns a press into attempt 1 and its absence into 0, which stands for the offer. The
  // flag is read while rendering, before the effect below clears it.
  const [attempt, setAttempt] = useState(() => Number(isCallPressed()));
  // Were the flag left set, coming back here later by the address alone would dial without a
  // press.
  useEffect(forgetCallPress, []);
  if (attempt === 0) return <CallOffer vorl={state.vorl} onCall={() => setAttempt(1)} />;
  // The key makes each attempt a component of its own: going from 1 to 2 unmounts the failed Call,
  // whose cleanup hangs up, and mounts one with a new view and a new VoiceCall.
  return <Call key={attempt} state={state} onRetry={() => setAttempt(attempt + 1)} />;
}

/** For who comes by the address alone. */
function CallOffer({ vorl, onCall }: { vorl: Vorl; onCall(): void }) {
  const call = () => {
    // Done within the click itself, as browsers tie the start of sound to a user's gesture.
    // pressCall does the same for links.
    unlockAudio();
    onCall();
  };
  return (
    <section className="call" aria-label={`Call with ${vorl.name}`}>
      <div className="call-middle is-offer">
        <Avatar look={vorl.look} mood="idle" size={176} title="" />
        <h1>{vorl.name}</h1>
        <button type="button" className="button is-main" onClick={call}>
          Call {vorl.name}
        </button>
        <a className="button" href={vorlHref(vorl.id)}>
          Back to the chat
        </a>
      </div>
    </section>
  );
}

/**
 * Draws one attempt. The controls don't change the view themselves: they tell the VoiceCall
 * through the ref, and what becomes of it returns as a new view. The ref is null until the effect
 * has dialled, hence the optional calls.
 */
function Call({ state, onRetry }: { state: LiveVorl; onRetry(): void }) {
  const { vorl, thinking, connected } = state;
  const { name } = vorl;
  // Serves the End button and, as onEnded, the VoiceCall too. It only navigates; the hang-up comes
  // from the cleanup in useCall.
  const leave = () => goBackOr(vorlHref(vorl.id));
  const { view, call } = useCall(state, leave);
  const { phase, speaking, muted, soundOn, interruptible } = view;
  // Disables the three switches and leaves out the notes. The End control isn't given this, so the
  // owner can leave in these phases too.
  const isOff = phase === 'setup' || phase === 'failed';
  // A lost connection takes precedence over the call's own trouble, which shows again afterwards
  // if the view still holds it.
  const trouble = connected
    ? view.trouble
    : 'The connection is lost. The call goes on as soon as it is back.';

  // In data-doing, hearing comes before speaking, so an owner who talks over the vorl is shown as
  // heard. Muting forces the level to 0, whatever was last measured. The progress bar never falls
  // below 4 percent, so that it can be seen before anything has arrived.
  return (
    <section className="call" aria-label={`Call with ${name}`}>
      <p className="call-top">
        <Icon name="phone" size={16} />
        Voice call
        {phase === 'live' && view.startedAt !== null && <CallClock startedAt={view.startedAt} />}
      </p>
      <div className="call-middle">
        <button
          type="button"
          className="call-vorl"
          aria-label={speaking ? `Interrupt ${name}` : name}
          data-doing={phase === 'connecting' ? 'ringing' : view.hearing ? 'hearing' : speaking && 'speaking'}
          style={{ '--level': muted ? 0 : view.level }}
          onClick={() => call.current?.hush()}
        >
          <Avatar
            look={vorl.look}
            mood={speaking ? 'happy' : thinking ? 'thinking' : 'idle'}
            size={176}
            title=""
          />
        </button>
        <h1>{name}</h1>
        <p className="call-status" role="status">
          {statusOf(view, name, thinking)}
        </p>
        <div className="call-words">
          {phase === 'setup' && view.progress < 1 && (
            <>
              <ProgressBar percent={Math.max(4, percentOf(view.progress))} />
              <p className="call-aside">
                A one-time download, so {name} can hear and speak right here on your computer. Your voice
                never leaves it.
              </p>
            </>
          )}
          {phase === 'failed' && (
            <>
              <p role="alert">{view.error}</p>
              <button type="button" className="button is-main" onClick={onRetry}>
                Try again
              </button>
            </>
          )}
          {phase === 'live' && (
            <>
              <p className="call-caption is-owner">{view.ownerSaid}</p>
              <p className="call-caption">{plainWords(view.vorlSaid)}</p>
              <ErrorLine>{trouble}</ErrorLine>
              {view.calledAt && <Asked state={state} since={view.calledAt} />}
            </>
          )}
        </div>
      </div>
      <div className="call-controls">
        <Control
          icon={muted ? 'mic-off' : 'mic'}
          label={`${muted ? 'Unmute' : 'Mute'} your microphone`}
          caption={muted ? 'unmute' : 'mute'}
          pressed={muted}
          disabled={isOff}
          onClick={() => call.current?.mute(!muted)}
        />
        <Control
          icon={soundOn ? 'volume' : 'volume-off'}
          label={`Turn ${name}'s sound ${soundOn ? 'off' : 'on'}`}
          caption={soundOn ? 'sound' : 'sound off'}
          pressed={!soundOn}
          disabled={isOff}
          onClick={() => call.current?.setSound(!soundOn)}
        />
        <Control
          icon="bolt"
          label={
            interruptible ? `Stop letting you talk over ${name}` : `Let you talk over ${name} to interrupt`
          }
          caption={`interrupt: ${interruptible ? 'on' : 'off'}`}
          pressed={interruptible}
          disabled={isOff}
          onClick={() => call.current?.setInterruptible(!interruptible)}
        />
        <Control icon="phone" label="End call" caption="end" onClick={leave} />
      </div>
      <p className="call-aside call-notes">
        {!isOff && [view.notes.join(' '), view.isCloud && view.speed].filter(Boolean).join('\n')}
      </p>
    </section>
  );
}

/** What a project has asked since the call began, to be answered here. */
function Asked({ state: { vorl, messages }, since }: { state: LiveVorl; since: string }) {
  // The cards take their chat from a context, so they get one here in which each name is the
  // vorl's and reply and show do nothing.
  const chat: Chat = { vorl, nameOf: () => vorl.name, today: Date.now(), reply() {}, show() {} };
  // An ask leaves the screen once its status is no longer pending or open, because openAsks drops
  // it on the next render.
  return (
    <ChatContext value={chat}>
      {openAsks(messages, since).map((ask) =>
        ask.kind === 'question' ? (
          <QuestionCard key={ask.id} message={ask} />
        ) : (
          <ApprovalCard key={ask.id} message={ask} />
        ),
      )}
    </ChatContext>
  );
}

/**
 * Keeps one VoiceCall for as long as the component is mounted, and returns it with its latest
 * view.
 */
function useCall({ vorl, messages, typing, thinking, pondering }: LiveVorl, onEnded: () => void) {
  const [view, setView] = useState(newCallView);
  const call = useRef<VoiceCall>(null);
  // An effect event, so that the effect below needn't depend on onEnded. That function is new at
  // each render, and as a dependency it would hang up and dial again each time.
  const dial = useEffectEvent(() => new VoiceCall({ vorl, onChange: setView, onEnded }));

  // The empty list means one call for each mount.
  useEffect(() => {
    call.current = dial();
    return () => call.current?.hangUp();
  }, []);
  // The phase is a dependency too: the chat is handed over the moment the call turns live, even if
  // nothing in it changes just then.
  useEffect(() => {
    if (view.phase === 'live') call.current?.follow({ messages, typing, thinking, pondering });
  }, [view.phase, messages, typing, thinking, pondering]);

  return { view, call };
}

/**
 * The first match wins, so the order ranks the states. A vorl that is ending the call but still
 * talks falls through to "Speaking", and "Hanging up…" waits until it is silent. Muted stands
 * before speaking, so it shows even while the vorl talks.
 */
function statusOf(view: CallView, name: string, thinking: boolean): string {
  const { phase, progress, speaking } = view;
  if (phase === 'setup')
    return progress < 1 ? `Getting ${name}'s voice ready · ${percentOf(progress)}%` : 'Getting ready…';
  if (phase === 'connecting') return 'Calling…';
  if (phase === 'failed') return 'Call failed';
  if (view.isEnding && !speaking && !thinking) return 'Hanging up…';
  if (view.muted) return 'Muted';
  // With dots, a voice is being heard; without them, at the end, the call only waits for one.
  if (view.hearing) return 'Listening…';
  if (speaking) return 'Speaking';
  return thinking ? 'Thinking…' : 'Listening';
}

/**
 * Counts from startedAt, which is on the scale of performance.now() and is no date. Measuring anew
 * at each tick, rather than adding one, keeps late ticks from adding up: started at 5000 and read
 * at 68400, it gives 63.4, shown as 63 seconds.
 */
function CallClock({ startedAt }: { startedAt: number }) {
  const [seconds, setSeconds] = useState(0);
  useEvery(1000, () => setSeconds(Math.round((performance.now() - startedAt) / 1000)));
  return <span role="timer">{runningClock(seconds)}</span>;
}

interface ControlProps {
  icon: IconName;
  label: string;
  caption: string;
  /** Left out for the one that is no switch: it hangs up. */
  pressed?: boolean;
  disabled?: boolean;
  onClick(): void;
}

/**
 * What isn't named here, disabled and onClick, goes straight to the button. Without pressed, React
 * leaves aria-pressed out, so End isn't announced as a switch. The caption is hidden from screen
 * readers, which get the fuller label.
 */
function Control({ icon, label, caption, pressed, ...button }: ControlProps) {
  return (
    <div className="call-control">
      <button type="button" aria-label={label} title={label} aria-pressed={pressed} {...button}>
        <Icon name={icon} size={26} />
      </button>
      <span aria-hidden="true">{caption}</span>
    </div>
  );
}
