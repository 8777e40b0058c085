/*
 * Turns the advice worked out from a setup view into a small box, orange if it holds a warning and
 * green otherwise. The advice's action becomes a link or a button that switches brains, depending
 * on which key it carries. It keeps no state, so each new view redraws it.
 */
import type { ManagedSetup } from '../../api/views.ts';
import { Icon } from '../kit/icon.tsx';
import { ChooseButton, OllamaLink } from './pieces.tsx';
import { activeDownload } from './setup-texts.ts';
import { speedAdvice } from './speed-advice.ts';

/** How quickly the brain replies; nothing until that is known. */
export function SpeedNote({ view }: { view: ManagedSetup }) {
  const { line, warnings, notes, action } = speedAdvice(view);
  const advice = [...warnings, ...notes];
  // The action isn't tested here, since speedAdvice gives one only together with a warning.
  if (!view.ready || (!line && !advice.length)) return null;
  return (
    <div className="speed-note" data-tone={warnings.length ? 'orange' : 'green'}>
      <span className="sign">
        <Icon name="bolt" size={18} />
      </span>
      <div>
        {line && <strong>{line}</strong>}
        {advice.map((text) => (
          <p key={text}>{text}</p>
        ))}
        {action && 'href' in action && (
          <OllamaLink small href={action.href}>
            {action.label}
          </OllamaLink>
        )}
        {action && 'model' in action && (
          <ChooseButton small model={action.model} disabled={activeDownload(view) !== null}>
            {action.label}
          </ChooseButton>
        )}
        {view.ollama.version && <p>Ollama {view.ollama.version}</p>}
      </div>
    </div>
  );
}
