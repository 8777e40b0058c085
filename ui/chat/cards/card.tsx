import { type ReactNode, useState } from 'react';
import { Icon, type IconName } from '../../kit/icon.tsx';
import './card.css';

interface CardProps {
  icon: IconName;
  tone: 'accent' | 'muted' | 'orange' | 'green' | 'red' | 'blue' | 'indigo';
  /** What the card is, in a few words. */
  title: string;
  /** Once the owner has answered, the card shrinks to this, and opens on a press. */
  settled?: Settled;
  children: ReactNode;
}

interface Settled {
  /** What was asked, in one line. */
  gist: string;
  outcome: ReactNode;
}

/** What a vorl shows or asks in the chat beside its words. */
export function Card({ icon, tone, title, settled, children }: CardProps) {
  const [isUnfolded, setIsUnfolded] = useState(false);
  return (
    // It takes the focus when the button that had it goes.
    <div className="card" data-tone={tone} data-settled={settled && ''} tabIndex={-1}>
      {settled && (
        <button
          type="button"
          className="card-fold"
          aria-expanded={isUnfolded}
          onClick={() => setIsUnfolded(!isUnfolded)}
        >
          <span>
            {!isUnfolded && <span className="card-gist">{settled.gist}</span>}
            {settled.outcome}
          </span>
          <Icon name="chevron" size={16} />
        </button>
      )}
      {(!settled || isUnfolded) && (
        <>
          <p className="card-head">
            <span className="sign">
              <Icon name={icon} size={18} />
            </span>
            <span>{title}</span>
          </p>
          {children}
        </>
      )}
    </div>
  );
}

/** What became of something that the owner was asked. */
export function Outcome({ isGood, children }: { isGood: boolean; children: ReactNode }) {
  return (
    <span className="card-outcome" data-tone={isGood ? 'green' : 'muted'}>
      <Icon name={isGood ? 'check' : 'x'} size={16} strokeWidth={2.4} />
      <span>{children}</span>
    </span>
  );
}

/** A good outcome whose words bring their own tick. */
export function Ticked({ children }: { children: string }) {
  return (
    <span className="card-outcome" data-tone="green">
      {children}
    </span>
  );
}
