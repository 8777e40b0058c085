import { EmptyState } from './kit/controls.tsx';
import { RestingVorl } from './resting-vorl.tsx';

/** Stands in place of what couldn't be loaded. */
export function NotLoaded({ title, onRetry }: { title: string; onRetry(): void }) {
  return (
    <EmptyState art={<RestingVorl />} title={title}>
      <button type="button" className="button" onClick={onRetry}>
        Try again
      </button>
    </EmptyState>
  );
}
