// Any message in one line.

import { plainText } from '../../../core/foundation/text/markdown/markdown-text.ts';
import { collapseSpaces } from '../../../core/foundation/text/text.ts';
import { digestText } from '../../../core/foundation/vocabulary/inbox-words.ts';
import {
  attachmentPreview,
  documentRef,
  filesLine,
  readFiles,
} from '../../../core/foundation/vocabulary/message-data.ts';
import type { MessageKind } from '../../../core/foundation/vocabulary/message-kinds.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { cleanSnippet, type FlagEntry, readFlags } from './flags.ts';
import { mailCardView, relayCardView } from './mail-and-relay.ts';
import { isPictureCards, pictureCardGist } from './picture-card.ts';
import { nonBlankText } from './values.ts';

export type Previewed<Kind extends MessageKind = MessageKind> = {
  [Each in Kind]: Pick<Message<Each>, 'kind' | 'text' | 'data'> & Partial<Pick<Message, 'role'>>;
}[Kind];

/** For the chat list, notifications and a pet's bubble. */
export function chatPreview(message: Previewed): string {
  // Only a vorl writes Markdown, and what it asks leave for is meant letter for letter.
  const isMarkdown = message.role === 'vorl' && message.kind !== 'approval';
  const text = isMarkdown ? plainText(message.text) : collapseSpaces(message.text);
  if (message.kind === 'file') return filesLine(readFiles(message)) ?? (text || 'File');
  if (message.kind === 'flag') return flagsLine(message);
  return (text ? null : attachmentPreview(message.data)) ?? labelled(message, text);
}

function labelled(message: Previewed, text: string): string {
  switch (message.kind) {
    case 'task':
      return `Started: ${text}`;
    case 'result': {
      const document = documentRef(message);
      return document ? `Document: ${document.title}` : `Done: ${nonBlankText(message.data.title) ?? text}`;
    }
    case 'approval':
      return `Needs your OK: ${text}`;
    case 'question':
      return `Question: ${text}`;
    case 'suggestion':
      return `Idea: ${text}`;
    default:
      return text;
  }
}

function flagsLine(message: Previewed<'flag'>): string {
  const { digest, entries, text } = readFlags(message);
  if (digest) return text || digestText(digest);
  const [entry] = entries;
  if (!entry) return 'Flagged a message';
  if (entries.length > 1) return `Flagged: ${entries.length} messages`;
  return `Flagged: ${FLAGGED_THINGS[entry.kind]}${senderOf(entry)}`;
}

export const FLAGGED_THINGS = { email: 'an email', whatsapp: 'a WhatsApp message', other: 'a message' };

const senderOf = ({ from }: FlagEntry) => (from ? ` from ${cleanSnippet(from, 40)}` : '');

const GISTS: Partial<Record<Message['kind'], string>> = {
  task: 'Started a project',
  result: 'Finished a project',
  approval: 'Asked you to approve something',
  question: 'Asked you something',
  reminder: 'Set a reminder',
  suggestion: 'Had an idea',
  connect: 'Asked you to connect something',
  call: 'A call',
};

/** What a vorl did with a message that is not plain text, for the quick chat; null for words. */
export function messageGist(message: Previewed): string | null {
  switch (message.kind) {
    case 'file':
      return filesGist(message);
    case 'flag':
      return flagsGist(message);
    case 'cards':
      return isPictureCards(message) ? pictureCardGist(message) : 'Sent some things to look at';
    case 'mail':
      return mailGist(message);
    case 'relay':
      return relayGist(message);
    default:
      return GISTS[message.kind] ?? null;
  }
}

function filesGist(message: Previewed<'file'>): string {
  const [first, ...more] = readFiles(message);
  if (!first) return 'Sent you a file';
  return more.length > 0 ? `Sent you ${more.length + 1} files` : `Sent you a file: ${first.name}`;
}

function flagsGist(message: Previewed<'flag'>): string {
  const { digest, entries } = readFlags(message);
  if (digest) return 'Looked through your messages';
  const [entry] = entries;
  if (!entry) return 'Flagged a message for you';
  if (entries.length > 1) return `Flagged ${entries.length} messages for you`;
  return `Flagged ${FLAGGED_THINGS[entry.kind]} for you${senderOf(entry)}`;
}

const MAIL_GISTS = {
  reply: 'Got a reply',
  from: 'Got an email you were waiting for',
  expired: 'Stopped waiting for an email',
  unseen: 'Stopped waiting for an email',
  waiting: 'Is waiting for an email',
};

function mailGist(message: Previewed<'mail'>): string {
  const { kind } = mailCardView(message);
  if (kind !== 'sent') return MAIL_GISTS[kind];
  return message.data.reply === true ? 'Sent a reply' : 'Sent an email';
}

function relayGist(message: Previewed<'relay'>): string {
  const view = relayCardView(message);
  if (!view) return 'Passed something between vorls';
  const { kind, direction, other } = view;
  if (kind === 'done') return `${other.name} finished what was passed on`;
  if (kind === 'pass_on')
    return direction === 'sent' ? `Passed a project to ${other.name}` : `${other.name} passed on a project`;
  return direction === 'sent' ? `Messaged ${other.name}` : `${other.name} sent a message`;
}
