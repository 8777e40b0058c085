import { Component, type ReactNode } from 'react';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
import { EmptyState } from './empty-state.tsx';

interface MishapProps {
  /** Around the whole page, so what it shows is the page's main part. */
  isPage?: boolean;
  /** Around what the page can do without: nothing takes its place. */
  isExtra?: boolean;
  children: ReactNode;
}

/** Keeps the rest of the page alive when a screen fails, or can't be loaded because the server has a newer one. */
export class Mishap extends Component<MishapProps> {
  override state = { happened: false };

  static getDerivedStateFromError() {
    return { happened: true };
  }

  override render() {
    if (!this.state.happened) return this.props.children;
    if (this.props.isExtra) return null;

    const reload = (
      <button type="button" className="button" onClick={() => window.location.reload()}>
        Load the page again
      </button>
    );
    const words = (
      <EmptyState art={<RestingVorl />} title="Something tripped here" heading="h1" action={reload} />
    );
    return this.props.isPage ? <main>{words}</main> : words;
  }
}
