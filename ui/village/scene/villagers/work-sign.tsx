import { useCallback } from 'react';
import { Icon } from '../../../kit/icon.tsx';
import { useStage } from '../../stage/stage-context.ts';
import type { VillageVorl } from './village-vorl.ts';
import { workSignText } from './village-vorl.ts';
import './work-sign.css';

/** What a vorl is building. The stage keeps it over the figure's head; the house's label says the same aloud. */
export function WorkSign({ vorl }: { vorl: VillageVorl }) {
  const stage = useStage();
  const register = useCallback(
    (element: HTMLElement | null) => stage?.setSign(vorl.id, element),
    [stage, vorl.id],
  );
  const sign = workSignText(vorl.work);
  if (!sign) return null;
  return (
    <div
      ref={register}
      className="village-sign-spot"
      data-state="out"
      data-quiet={Boolean(vorl.bubble || vorl.listening)}
    >
      <div className="village-sign">
        <Icon name="bolt" size={16} />
        <strong>
          <span>Building:</span> {sign.title}
        </strong>
        {sign.detail && <small>{sign.detail}</small>}
      </div>
    </div>
  );
}
