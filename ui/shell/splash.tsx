import type { ReactNode } from 'react';
import { RESTING_LOOK } from '../avatar/looks.ts';
import { GlowingVorl } from '../designer/glowing-vorl.tsx';
import './splash.css';

/** A sleeping vorl and a few words, while there is nothing else to show. */
export function Splash({ title, children }: { title: string; children: ReactNode }) {
  return (
    <main className="splash">
      <GlowingVorl look={RESTING_LOOK} mood="paused" size={120} />
      <h1>{title}</h1>
      {children}
    </main>
  );
}
