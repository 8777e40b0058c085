// A vorl only writes its voice notes. An open chat speaks them, and hands the recording to the core.

import { useEffect, useRef, useState } from 'react';
import { pendingVoiceReply } from '../../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../../core/foundation/vocabulary/records.ts';
import { voiceApi } from '../../../client/requests/voice.ts';
import { filesOnThisDevice } from '../../attachments/addresses.ts';
import { encodeWav, HEARING_RATE, resample, waveformPeaks } from '../audio/samples.ts';
import { withProgress } from '../voice-words.ts';

/** By then another window has handed the reply in, or its claim has run out. */
const RETRY_MS = 90_000;

interface PendingReply {
  id: string;
  text: string;
  voice: string;
}

export interface ReplyInMaking {
  id: string;
  step: 'taking' | 'voice' | 'recording' | 'sending';
  progress?: number;
}

/** Records the replies that wait for it, one after the other. Answers the one in the making. */
export function useVoiceReplies(messages: Message[]): ReplyInMaking | null {
  const [making, setMaking] = useState<ReplyInMaking | null>(null);
  const dueAt = useRef(new Map<string, number>());

  useEffect(() => {
    if (making || !filesOnThisDevice()) return;
    const waitOf = ({ id }: PendingReply) => Math.max(0, (dueAt.current.get(id) ?? 0) - performance.now());
    const [next] = pendingVoiceReplies(messages).sort((one, other) => waitOf(one) - waitOf(other));
    if (!next) return;
    const timer = setTimeout(async () => {
      dueAt.current.set(next.id, performance.now() + RETRY_MS);
      await makeVoiceReply(next, setMaking);
      setMaking(null);
    }, waitOf(next));
    return () => clearTimeout(timer);
  }, [messages, making]);

  return making;
}

function pendingVoiceReplies(messages: Message[]): PendingReply[] {
  return messages.flatMap(({ id, role, text, data }) => {
    const reply = role === 'vorl' && text.trim() ? pendingVoiceReply(data) : null;
    return reply ? { id, text, voice: reply.voice } : [];
  });
}

/** Never fails: a reply that can't be spoken stays the text that it is. */
async function makeVoiceReply({ id, text, voice }: PendingReply, show: (making: ReplyInMaking) => void) {
  show({ id, step: 'taking' });
  const { claimed } = await voiceApi.claimReply(id).catch(() => ({ claimed: false }));
  if (!claimed) return;
  try {
    show({ id, step: 'voice' });
    const engine = (await import('../engine/engines.ts')).voiceEngine(false);
    await engine.prepare((progress) => show({ id, step: 'voice', progress }));
    show({ id, step: 'recording' });
    const sound = await engine.render(text, voice);
    if (!sound?.samples.length) throw new Error('No recording was made.');
    const samples = resample(sound.samples, sound.rate);
    show({ id, step: 'sending' });
    await voiceApi.sendReply(id, encodeWav(samples), samples.length / HEARING_RATE, waveformPeaks(samples));
  } catch (error) {
    console.warn('[voice reply]', error);
    // Where this is lost too, the reply is tried again later.
    await voiceApi.failReply(id).catch(() => undefined);
  }
}

export function voiceReplyStatusText({ step, progress = 0 }: ReplyInMaking, name: string): string {
  if (step === 'voice') return withProgress(`Getting ${name}'s voice ready`, progress);
  return step === 'sending' ? 'Saving the voice note…' : `${name} is recording a voice note…`;
}
