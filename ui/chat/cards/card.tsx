import type { ReactNode } from 'react';
import { Icon, type IconName } from '../../kit/icon.tsx';
import './card.css';

interface CardProps {
  icon: IconName;
  tone: 'accent' | 'muted' | 'orange' | 'green' | 'red' | 'blue' | 'indigo';
  /** What the card is, in a few words. */
  title: ReactNode;
  children: ReactNode;
}

/** What a vorl shows or asks in the chat beside its words. */
export function Card({ icon, tone, title, children }: CardProps) {
  return (
    <div className="card" data-tone={tone}>
      <p className="card-head">
        <span className="sign">
          <Icon name={icon} size={18} />
        </span>
        <span>{title}</span>
      </p>
      {children}
    </div>
  );
}

/** What became of something that the owner was asked. */
export function Outcome({ isGood, children }: { isGood: boolean; children: ReactNode }) {
  return (
    <p className="card-outcome" data-tone={isGood ? 'green' : 'muted'}>
      <Icon name={isGood ? 'check' : 'x'} size={16} strokeWidth={2.4} />
      {children}
    </p>
  );
}
