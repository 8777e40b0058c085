/*
 * Gathers the answers for a new vorl, one screen for each question. The screens read the shared
 * draft and send back just the fields that changed, so answers outlive the screen they were given
 * on. Local state covers only passing matters, such as an open sign-in card or an item being tried
 * on. Step draws the frame and the buttons, and a screen holds the owner up by passing it a false
 * canGoOn.
 */
import { useState } from 'react';
import { countryName } from '../../core/foundation/vocabulary/region.ts';
import { AvatarDesigner } from '../designer/avatar-designer.tsx';
import { GlowingVorl } from '../designer/glowing-vorl.tsx';
import { TONE_CHOICES } from '../designer/tone-choices.ts';
import { Choice } from '../kit/controls/choice.tsx';
import { deviceLanguage, deviceRegion } from '../kit/device/device-region.ts';
import { isPhone } from '../kit/device/platform.ts';
import { Icon } from '../kit/icon.tsx';
import { useJustChanged } from '../kit/use-just-changed.ts';
import { deviceTimeZone } from '../kit/words/times.ts';
import { type Draft, MOST_RESPONSIBILITIES, responsibilitiesOf } from './draft.ts';
import { Step } from './step.tsx';
import { HELP_TOPICS } from './steps.ts';
import { WelcomeBackCard } from './welcome-back.tsx';

/**
 * The wizard hands the same props to whichever screen is showing, so a screen picks out those it
 * needs.
 */
export interface StepScreenProps {
  draft: Draft;
  /** For an owner who has vorls already. */
  another: boolean;
  /**
   * Merges the given fields into the draft, and fields left out keep their values. A list such as
   * topics is replaced whole, so pass the complete new one.
   */
  change(answers: Partial<Draft>): void;
  onNext(): void;
  /** Missing on the first step. */
  onBack?: () => void;
}

export function WelcomeStep({ draft, onNext }: StepScreenProps) {
  // The sign-in card takes the place of the step without a history entry of its own. That is why
  // its Back button resets this flag instead of going through the browser's history.
  const [isSigningIn, setIsSigningIn] = useState(false);
  if (isSigningIn) return <WelcomeBackCard onBack={() => setIsSigningIn(false)} />;
  return (
    <Step
      picture={<GlowingVorl look={draft.look} mood="happy" size={184} />}
      title="Meet your vorl"
      lead="A little agent that stays by your side. It works on your goals around the clock, learns how you like things done, and asks you whenever a decision is yours to make."
      next="Get started"
      otherWay={
        isPhone() ? (
          <a className="button is-quiet" href="#/connect">
            Bring my vorls from my computer
          </a>
        ) : (
          <button type="button" className="button is-quiet" onClick={() => setIsSigningIn(true)}>
            I already have an account
          </button>
        )
      }
      onNext={onNext}
    />
  );
}

export function YouStep({ draft, change, onNext, onBack }: StepScreenProps) {
  // Passing the function itself lets React call it on mount, so typing a name doesn't work out the
  // place again on each render.
  const [place] = useState(placeLine);
  // Spaces alone count as no name: Continue stays off, and the empty greeting makes GlowingVorl
  // leave out its words. The draft keeps the untrimmed text, or a space typed between two names
  // would vanish at once.
  const name = draft.ownerName.trim();
  return (
    <Step
      picture={
        <GlowingVorl
          look={draft.look}
          mood={name ? 'happy' : 'idle'}
          size={112}
          says={name && `Hi, ${name}!`}
        />
      }
      title="First, what should I call you?"
      next="Continue"
      canGoOn={name !== ''}
      onNext={onNext}
      onBack={onBack}
    >
      <input
        className="step-name"
        value={draft.ownerName}
        placeholder="Your name"
        aria-label="Your name"
        maxLength={80}
        autoComplete="given-name"
        // biome-ignore lint/a11y/noAutofocus: the step asks only this
        autoFocus
        onChange={(event) => change({ ownerName: event.target.value })}
      />
      <p className="step-note">{place}</p>
    </Step>
  );
}

function placeLine(): string {
  // Time zone names have underscores for spaces, so America/New_York is shown as "America/New
  // York".
  const zone = `Your timezone: ${deviceTimeZone().replaceAll('_', ' ')}`;
  const region = deviceRegion();
  if (!region) return zone;
  const country = countryName(region.country, deviceLanguage());
  // With a region the line could read "Your timezone: Europe/Berlin · Germany (EUR)". A region
  // without a currency loses the brackets too.
  return `${zone} · ${country}${region.currency ? ` (${region.currency})` : ''}`;
}

export function DesignStep({ draft, another, change, onNext, onBack }: StepScreenProps) {
  // Set by the designer through onTrying. While it is true the owner can't continue, though Back
  // still works.
  const [isTrying, setTrying] = useState(false);
  return (
    <Step
      wide
      title="Design your vorl"
      lead="Give it a name and a look. You can change everything later."
      next="Continue"
      canGoOn={!isTrying}
      onNext={onNext}
      onBack={onBack}
    >
      <AvatarDesigner
        look={draft.look}
        onChange={(look) => change({ look })}
        name={draft.vorlName}
        onName={(vorlName) => change({ vorlName })}
        onTrying={setTrying}
        canOpenShop={another}
      />
    </Step>
  );
}

export function HelpStep({ draft, change, onNext, onBack }: StepScreenProps) {
  const { look, topics, otherTopics } = draft;
  // Watches only the number of picked topics, so typing in the field below doesn't change the
  // vorl's mood.
  const isPleased = useJustChanged(topics.length, 1200);
  // Counts the chips together with what is typed, which is split at commas and line breaks with
  // blanks dropped. Ten chips and "golf, , tax" make 12, which is still allowed; one more turns
  // Continue off and brings up the note.
  const tooMany = responsibilitiesOf(draft).length > MOST_RESPONSIBILITIES;
  // Keeps the topics in the order they were picked: a new one goes to the end, and removing one
  // leaves the rest as they were. With A and B picked, toggling A twice gives B, A.
  const toggle = (topic: string) =>
    change({
      topics: topics.includes(topic) ? topics.filter((each) => each !== topic) : [...topics, topic],
    });

  return (
    <Step
      picture={<GlowingVorl look={look} mood={isPleased ? 'happy' : 'thinking'} size={112} />}
      title={`What can ${draft.vorlName.trim() || 'your vorl'} help with?`}
      lead="Pick a few. These become the things it keeps an eye on for you."
      next="Continue"
      canGoOn={!tooMany}
      onNext={onNext}
      onBack={onBack}
    >
      <div className="chips step-topics">
        {HELP_TOPICS.map((topic) => {
          const picked = topics.includes(topic);
          return (
            <button
              key={topic}
              type="button"
              className="chip"
              aria-pressed={picked}
              onClick={() => toggle(topic)}
            >
              {picked && <Icon name="check" size={15} strokeWidth={2.6} />} {topic}
            </button>
          );
        })}
      </div>
      <input
        value={otherTopics}
        placeholder="Anything else? e.g. “keep my freelance invoices on track”"
        aria-label="Other things to help with"
        maxLength={300}
        onChange={(event) => change({ otherTopics: event.target.value })}
      />
      <p className="step-note" role="status">
        {tooMany &&
          `That's a lot for a start: ${MOST_RESPONSIBILITIES} things are the most. You can change them later.`}
      </p>
    </Step>
  );
}

/**
 * Continue needs no condition here, because the draft starts out with the tone 'warm' and the
 * instructions may stay empty.
 */
export function StyleStep({ draft, change, onNext, onBack }: StepScreenProps) {
  return (
    <Step
      wide
      title={`How should ${draft.vorlName.trim() || 'your vorl'} talk to you?`}
      next="Continue"
      onNext={onNext}
      onBack={onBack}
    >
      <fieldset aria-label="Tone" className="step-tones">
        {TONE_CHOICES.map(({ value, title, sample }) => (
          <Choice
            key={value}
            name="Tone"
            className="step-tone"
            picked={draft.tone === value}
            onPick={() => change({ tone: value })}
          >
            <strong>{title}</strong>
            <span>“{sample}”</span>
          </Choice>
        ))}
      </fieldset>
      <label className="field">
        Anything it should know about how you like things done?
        <textarea
          rows={3}
          value={draft.instructions}
          placeholder="e.g. Keep messages short. Always show me drafts before anything goes out. I don't take meetings before 10."
          maxLength={8000}
          onChange={(event) => change({ instructions: event.target.value })}
        />
      </label>
    </Step>
  );
}
