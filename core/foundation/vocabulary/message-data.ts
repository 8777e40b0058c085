// What a message carries beside its text: files, voice notes and reactions. `data` is read as untrusted.

import { isRecord } from '../text/json.ts';
import { firstChars } from '../text/text.ts';
import { clamp } from './clamp.ts';
import type { Stored } from './stored.ts';

/** The longest text that the owner can send at once. */
export const LONGEST_MESSAGE = 20_000;

/** What an owner can put on a message. */
export const REACTIONS = ['❤️', '👍', '👎', '😂', '😮', '🙏'] as const;
export type Reaction = (typeof REACTIONS)[number];

export const ATTACHMENT_LIMITS = {
  /** The largest file the owner can attach. */
  fileBytes: 25_000_000,
  perMessage: 10,
  perVorlBytes: 1_000_000_000,
  /** The largest file a vorl makes. */
  madeBytes: 2_000_000,
  /** The owner is told two minutes. */
  voiceSeconds: 125,
  voicePeaks: 64,
  /** How long an upload is kept that was never sent with a message. */
  unsentMs: 24 * 60 * 60 * 1000,
  nameChars: 120,
  /** Pictures of the latest owner messages that a brain is shown in one call. */
  seenPictures: 3,
  seenPictureBytes: 300_000,
} as const;

/** The pictures that a brain may be shown. */
export const SEEN_PICTURE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const;

export interface AttachmentRef {
  id: string;
  name: string;
  /** The MIME type. */
  type: string;
  bytes: number;
}

export interface VoiceNote {
  seconds: number;
  transcript: string;
  /** The recording's attachment id, or "". */
  audio: string;
  /** Loudness from 0 to 100, for drawing the wave. */
  peaks?: number[];
}

/** What words can bring along. */
export interface SentAlong {
  attachments?: AttachmentRef[];
  voiceNote?: VoiceNote;
}

/** Where a part of a text begins and ends. */
export type Span = [from: number, to: number];

/** A spoken reply: the page speaks and records it. */
export interface VoiceReply {
  status: 'pending' | 'ready' | 'failed';
  voice: string;
  /** When a device began to record it. */
  claimedAt?: string;
}

/** What a message keeps of the one that it answers. */
export interface Quote {
  id: string;
  role: 'owner' | 'vorl';
  text: string;
  /** In a group, the vorl that wrote it. */
  by?: string;
}

/** What a vorl thought before it answered. */
export interface Thought {
  text: string;
  ms: number;
}

/** The document that a finished project handed in. */
export interface DocumentRef {
  id: string;
  title: string;
  summary: string;
  words?: number;
}

/** A file in a shared folder that a vorl sent. */
export interface SharedFile {
  path: string;
  name: string;
  bytes: number | null;
  type: string;
}

const MAX_SHARED_FILES = 200;

export function isAttachmentId(value: unknown): value is string {
  return typeof value === 'string' && /^att_[a-z0-9]{8,64}$/.test(value);
}

export function attachmentsOf(data: Stored<SentAlong>): AttachmentRef[] {
  if (!Array.isArray(data.attachments)) return [];
  return data.attachments
    .filter((entry) => isRecord(entry) && isAttachmentId(entry.id))
    .slice(0, ATTACHMENT_LIMITS.perMessage)
    .map(({ id, name, type, bytes }) => ({
      id,
      name: firstChars(textOf(name), 200) || 'file',
      type: (typeof type === 'string' && type.slice(0, 100)) || 'application/octet-stream',
      bytes: isSize(bytes) ? bytes : 0,
    }));
}

export function voiceNoteOf(data: Stored<SentAlong>): VoiceNote | null {
  const note = data.voiceNote;
  if (!isRecord(note) || typeof note.seconds !== 'number') return null;
  if (!(note.seconds > 0 && note.seconds <= ATTACHMENT_LIMITS.voiceSeconds)) return null;
  const peaks = cleanPeaks(note.peaks);
  return {
    seconds: note.seconds,
    transcript: typeof note.transcript === 'string' ? note.transcript : '',
    audio: isAttachmentId(note.audio) ? note.audio : '',
    peaks: peaks.length > 0 ? peaks : undefined,
  };
}

/** The spoken reply that is still to be recorded. */
export function pendingVoiceReply({ voiceReply }: Stored<{ voiceReply: VoiceReply }>): VoiceReply | null {
  if (!isRecord(voiceReply)) return null;
  const { status, voice, claimedAt }: Stored<VoiceReply> = voiceReply;
  return status === 'pending' ? { status, voice: textOf(voice), claimedAt: textOf(claimedAt) } : null;
}

export function quoteIn({ replyTo }: Stored<{ replyTo: Quote }>): Quote | null {
  if (!isRecord(replyTo)) return null;
  const { id, role, text, by }: Stored<Quote> = replyTo;
  return {
    id: textOf(id),
    role: role === 'owner' ? role : 'vorl',
    text: textOf(text),
    by: textOf(by) || undefined,
  };
}

/** The peaks of a voice note; none at all when one of them is no number. */
export function cleanPeaks(value: unknown): number[] {
  if (!Array.isArray(value)) return [];
  const peaks = value.slice(0, ATTACHMENT_LIMITS.voicePeaks);
  if (!peaks.every(Number.isFinite)) return [];
  return peaks.map((peak) => clamp(Math.round(peak), 0, 100));
}

/** A message's attachments in one line, as chat lists show them; null without any. */
export function attachmentPreview(data: Stored<SentAlong>): string | null {
  if (voiceNoteOf(data)) return 'Voice note';
  const files = attachmentsOf(data);
  const onlyPictures = files.every(({ type }) => type.startsWith('image/') && type !== 'image/svg+xml');
  if (files.length > 0 && onlyPictures) return files.length === 1 ? 'Photo' : `${files.length} photos`;
  return filesLine(files);
}

/** "Files: plan.pdf and 2 more"; null without any. */
export function filesLine(files: { name: string }[]): string | null {
  const [first, second] = files;
  if (!first) return null;
  if (!second) return `File: ${first.name}`;
  return `Files: ${first.name} and ${files.length === 2 ? second.name : `${files.length - 1} more`}`;
}

/** "2:05" */
export function voiceClock(seconds: number): string {
  const whole = Math.max(1, Number.isFinite(seconds) ? Math.round(seconds) : 0);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

export function documentRef({ data }: { data: Stored<{ document: DocumentRef }> }): DocumentRef | null {
  const { document } = data;
  if (!isRecord(document) || typeof document.id !== 'string' || !document.id.trim()) return null;
  const title = textOf(document.title);
  if (!title) return null;
  const { id, words } = document;
  return {
    id,
    title,
    summary: textOf(document.summary),
    words: isSize(words) && words > 0 ? words : undefined,
  };
}

/** The files that a message of kind `file` brings from shared folders. */
export function readFiles({ data }: { data: Stored<{ files: SharedFile[] }> }): SharedFile[] {
  if (!Array.isArray(data.files)) return [];
  return data.files
    .filter((entry) => isRecord(entry) && isPath(entry.path))
    .slice(0, MAX_SHARED_FILES)
    .map(({ path, name, bytes, type }) => ({
      path,
      name: textOf(name) || (path.split(/[/\\]/).findLast(Boolean) ?? path),
      bytes: isSize(bytes) ? bytes : null,
      type: typeof type === 'string' ? type : '',
    }));
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

function isSize(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}

function isPath(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '' && !value.includes('\0');
}
