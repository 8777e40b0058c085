import { useEffect, useEffectEvent, useState } from 'react';
import type { ConnectCardData } from '../../../../core/foundation/vocabulary/cards/connect-card.ts';
import type { Message } from '../../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../../core/foundation/vocabulary/stored.ts';
import type { WebmailId } from '../../../../core/foundation/vocabulary/webmail-providers.ts';
import { httpUrlOrNull, nonBlankText } from '../../../client/messages/values.ts';
import { signInsApi } from '../../../client/requests/sign-ins.ts';
import { errorText } from '../../../kit/actions/refusal.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { isPhone } from '../../../kit/device/platform.ts';

/** So long after it was posted, a card without a warning opens its window unasked. */
const FRESH_MS = 2 * 60_000;

export type ConnectData = ReturnType<typeof readConnectData>;

function readConnectData(data: Stored<ConnectCardData>) {
  const url = httpUrlOrNull(data.url);
  const host = nonBlankText(data.host) ?? (url && URL.canParse(url) ? new URL(url).hostname : '');
  return {
    isEmail: data.service === 'email',
    isConnected: data.status === 'connected',
    url,
    host,
    site: nonBlankText(data.site) ?? host,
    warning: nonBlankText(data.warning),
    /** Whether it still asks which email the owner uses. */
    choose: data.choose === true && !url,
  };
}

export type WindowState = { is: 'idle' | 'opening' | 'closed' } | { is: 'open'; handoffId: string };

/** The streamed window of one sign-in card. */
export function useSignInWindow({ id, vorlId, data, createdAt }: Message<'connect'>) {
  const card = readConnectData(data);
  const [state, setState] = useState<WindowState>({ is: 'idle' });
  const [choosing, setChoosing] = useState<string | null>(null);

  /** A vorl has one window at a time, and another page of the owner's may have opened this one. */
  async function join(site: string): Promise<boolean> {
    const handoff = (await signInsApi.view(vorlId).catch(() => null))?.handoff;
    if (!handoff?.live || handoff.site !== site) return false;
    setState({ is: 'open', handoffId: handoff.id });
    return true;
  }

  async function open({ url, site }: ConnectData = card): Promise<void> {
    if (!url) return;
    setState({ is: 'opening' });
    try {
      setState({ is: 'open', handoffId: (await signInsApi.open(vorlId, url, { live: true })).id });
    } catch (error) {
      if (await join(site)) return;
      toast(errorText(error, "I couldn't open the window."));
      setState({ is: 'idle' });
    }
  }

  async function choose(provider: WebmailId): Promise<void> {
    setChoosing(provider);
    try {
      await open(readConnectData((await signInsApi.chooseEmail(vorlId, id, provider)).data));
    } catch (error) {
      toast(errorText(error, "I couldn't open that."));
    }
    setChoosing(null);
  }

  const appear = useEffectEvent(async () => {
    if (card.isConnected || !card.url || isPhone() || (await join(card.site))) return;
    // Where there is something to warn of, the owner reads that first.
    if (!card.warning && Date.now() - Date.parse(createdAt) < FRESH_MS) await open();
  });
  useEffect(() => void appear(), []);

  return { card, state, choosing, open: () => open(), choose, onEnded: () => setState({ is: 'closed' }) };
}
