// How much of a chat a brain is given to read, as far as its memory goes.

import { clamp } from '../../foundation/vocabulary/clamp.ts';
import { tokensForChat } from '../../models/context-fit.ts';
import type { RuntimeContext } from '../context.ts';
import type { KeeperLimits } from '../memory/memory-keeper.ts';
import type { Frame, Session } from './session.ts';
import { transcriptSize } from './shortening.ts';

/** Sizes of a chat, in characters. */
export interface ChatLimits {
  /** Above this a chat is written up when its owner is away. */
  compactAt: number;
  /** A turn that would take the chat above this cuts it first. */
  trimAt: number;
  /** How much of the newest part stays word for word. */
  keep: number;
}

const SMALL_BRAIN_LIMITS: ChatLimits = { compactAt: 5000, trimAt: 6500, keep: 2000 };

export function chatLimits(context: RuntimeContext, frame: Frame): ChatLimits {
  const { config, shortMode } = context;
  const most = shortMode.short
    ? SMALL_BRAIN_LIMITS
    : { compactAt: Infinity, trimAt: Infinity, keep: Infinity };
  const room = roomForChat(context, frame);
  return {
    compactAt: Math.min(config.chatCompactAtChars, most.compactAt, Math.round(room * 0.6)),
    trimAt: Math.min(config.chatTrimAtChars, most.trimAt, Math.round(room)),
    keep: Math.min(config.chatKeepChars, most.keep, Math.round(room * 0.3)),
  };
}

/** Whether a project's work has to be summed up before it goes on, and enough of it is new since the last time. */
export function isWorkTooLong(context: RuntimeContext, session: Session): boolean {
  const { record, transcript } = session;
  const room = Math.min(context.config.compactAtChars, record.system.length + roomForChat(context, record));
  return session.size() > room && transcriptSize(transcript.slice(1)) > room / 3;
}

/** What the brain has left for the chat beside the frame and its answer, at about three characters a token. */
function roomForChat({ router, config }: RuntimeContext, frame: Frame): number {
  const contextTokens = router.brain.contextTokens?.();
  if (!contextTokens) return Infinity;
  return (
    3 * Math.max(300, tokensForChat(contextTokens, { ...frame, maxOutputTokens: config.maxOutputTokens }))
  );
}

/** Room for older messages that come back in a runtime note. */
export function recallBudget({ trimAt }: ChatLimits): number {
  return Math.min(1700, Math.round(trimAt * 0.15));
}

/** Room for the next runtime note. */
export function turnReserve(limits: ChatLimits): number {
  return 500 + recallBudget(limits);
}

/** Room for the lines that a cut leaves. */
export function cutBriefRoom(keep: number): number {
  return Math.max(800, Math.round(keep * 0.6));
}

/** How long the memory keeper may write. */
export function briefLimits({ router, shortMode }: RuntimeContext): KeeperLimits {
  const most = shortMode.short ? 400 : 1000;
  const contextTokens = router.brain.contextTokens?.();
  const unit = contextTokens ? clamp(Math.round(contextTokens / 20), 250, most) : most;
  return { longTerm: Math.round(3 * unit * 0.35), recent: Math.round(3 * unit * 0.65) };
}
