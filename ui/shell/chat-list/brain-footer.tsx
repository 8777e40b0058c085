/*
 * Shows a link to the brain settings, or nothing. An enabled cloud wins over the local setup, and
 * a local brain that is in order needs no mention, so local states appear only while busy or bad.
 */
import { useSetup } from '../../brain/setup-store.ts';
import { type BrainStatus, brainStatus } from '../../brain/setup-texts.ts';
import { useCloudSettings } from '../../client/stores/cloud-settings.ts';
import { vorlHref } from '../../kit/pages/routes.ts';
import './brain-footer.css';

const TONES = { ok: 'green', busy: 'blue', bad: 'red' };

/** Below the chats: that the vorls think in the cloud, or why they can't think yet. */
export function BrainFooter({ vorlId }: { vorlId: string }) {
  const status = useBrainStatus();
  if (!status) return null;
  return (
    <a className="brain-footer" href={vorlHref(vorlId, 'settings', 'brain')} data-tone={TONES[status.state]}>
      {status.text}
    </a>
  );
}

function useBrainStatus(): BrainStatus | null {
  // Both hooks run before any return, since React needs the same hooks on every render.
  const [cloud, setup] = [useCloudSettings(), useSetup()];
  if (cloud?.enabled)
    return { state: 'ok', text: cloud.service === 'own' ? 'Cloud brain · OpenAI' : 'Vedid Iruze' };
  // Without a setup there is no local status either, and the footer stays away.
  const local = setup && brainStatus(setup);
  return local?.state === 'ok' ? null : local;
}
