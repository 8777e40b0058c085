/*
 * Shows which brain is in use, how it is doing and, for a local one, a button to set it up or
 * change it. `BrainRow` hands a managed local brain to `LocalBrainRow` and builds the row for
 * other providers from the status.
 */
import type { ManagedSetup, StatusView } from '../../../api/views.ts';
import { ProgressBar } from '../../brain/pieces.tsx';
import {
  activeDownload,
  brainChoiceLabel,
  deviceWord,
  downloadLine,
  downloadPercent,
  isPhoneDevice,
} from '../../brain/setup-texts.ts';
import { Row } from '../../kit/rows/rows.tsx';

/**
 * A provider not listed here goes by the name of its model.
 */
const TITLES: Record<string, string> = { demo: 'Demo mode', vorls: 'Vedid Iruze', openai: 'Cloud brain' };

interface BrainRowProps {
  /** The local one, while it is in use and managed here. */
  brain: ManagedSetup | null;
  status: StatusView | null;
  onChange(): void;
}

/** What the vorls think with. */
export function BrainRow({ brain, status, onChange }: BrainRowProps) {
  if (brain) return <LocalBrainRow view={brain} onChange={onChange} />;
  // With `ollama` as provider but no `brain` passed in, the details to show aren't there yet, so
  // the row says it is checking.
  if (!status || status.model.provider === 'ollama') return <Row icon="bolt" title="Checking…" />;
  const { provider, model, local } = status.model;
  const title = (
    <>
      {TITLES[provider] ?? model} {provider === 'openai' && <span className="pill">OpenAI · your key</span>}
    </>
  );
  return <Row icon="bolt" tint={local.ok ? 'green' : 'red'} title={title} detail={local.detail} />;
}

function LocalBrainRow({ view, onChange }: { view: ManagedSetup; onChange(): void }) {
  const download = activeDownload(view);
  // A running download counts as setup under way: not ready while downloading is blue with
  // “Details”, not ready without a download is red with “Set up”.
  const needsSetup = !view.ready && !download;
  return (
    <Row
      icon={download ? 'download' : 'bolt'}
      tint={needsSetup ? 'red' : view.ready ? 'green' : 'blue'}
      title={
        <>
          {brainChoiceLabel(view, view.model)} <span className="pill">Free · on this {deviceWord(view)}</span>
        </>
      }
      detail={
        <>
          {brainRowLine(view)}
          {download && <ProgressBar percent={downloadPercent(download)} />}
        </>
      }
    >
      <button type="button" className={`button is-small${needsSetup ? ' is-main' : ''}`} onClick={onChange}>
        {needsSetup ? 'Set up' : view.ready ? 'Change' : 'Details'}
      </button>
    </Row>
  );
}

/**
 * The order sets what is told first: a download hides the other states, and a stopped Ollama is
 * named before a missing model.
 */
function brainRowLine(view: ManagedSetup): string {
  const download = activeDownload(view);
  if (download) return `Downloading brain: ${downloadLine(download)}`;
  if (!view.ollama.running) return "Ollama isn't running. Open the Ollama app.";
  if (!view.ready) return 'Not downloaded yet.';
  return isPhoneDevice(view)
    ? 'Runs privately on this phone.'
    : 'Runs privately on this computer, with Ollama.';
}
