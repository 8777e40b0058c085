// An owner message as the brain reads it.

import { kindWords } from '../../files/file-types.ts';
import { asSaid, writtenBy } from '../../foundation/text/pasted.ts';
import { collapseSpaces, firstChars, sizeText } from '../../foundation/text/text.ts';
import { attachedLine, replyingTo, voiceMark } from '../../foundation/vocabulary/frames.ts';
import {
  ATTACHMENT_LIMITS,
  type AttachmentRef,
  attachmentsOf,
  quoteIn,
  SEEN_PICTURE_TYPES,
  voiceClock,
  voiceNoteOf,
} from '../../foundation/vocabulary/message-data.ts';
import type { Message, TranscriptImage } from '../../foundation/vocabulary/records.ts';

/** The text, or what was said in a voice note, and a line for each file. */
export function ownerText(message: Message): string {
  const { data } = message;
  const text = writtenBy(message);
  const voice = voiceNoteOf(data);
  const files = filesOf({ data });
  if (!voice && files.length === 0) return text;
  const words = voice ? `${voiceMark(voiceClock(voice.seconds))} ${text.trim()}` : text;
  return [words.trim(), ...files.map(attachmentLine)].filter(Boolean).join('\n');
}

/** What the owner said themselves in a row, as one message: the last one with the words and files of all. */
export function asOneMessage(messages: Message[]): Message | null {
  const said = messages.map(asSaid);
  const last = said.at(-1);
  if (!last || said.length === 1) return last ?? null;
  const { voiceNote: _, ...data } = last.data;
  const together = (textOf: (message: Message) => string) =>
    said
      .map((message) => textOf(message).trim())
      .filter(Boolean)
      .join('\n');
  return {
    ...last,
    text: together(({ text }) => text),
    data: { ...data, written: together(writtenBy), attachments: messages.flatMap(filesOf) },
  } as Message;
}

/** The `ownerText`, after the message that it answers. */
export function ownerLine(message: Message): string {
  const quote = quoteIn(message.data);
  if (!quote?.text) return ownerText(message);
  const whose = quote.role === 'vorl' ? 'your' : 'their earlier';
  return `${replyingTo(whose, quote.text)}\n${ownerText(message)}`;
}

/** What was attached, without the recording of a voice note. */
export function filesOf({ data }: Pick<Message, 'data'>): AttachmentRef[] {
  const recording = voiceNoteOf(data)?.audio;
  return attachmentsOf(data).filter(({ id }) => id !== recording);
}

function attachmentLine({ id, name, type, bytes }: AttachmentRef): string {
  return attachedLine(cleanName(name) || 'file', kindWords(type, name), sizeText(bytes), id);
}

/** The pictures of a message that a brain may be shown, for its entry in the transcript. */
export function imagesOf({ data }: Message): { images?: TranscriptImage[] } {
  const images = attachmentsOf(data)
    .filter(canBeSeen)
    .map(({ id, type }) => ({ id, mime: type }));
  return images.length > 0 ? { images } : {};
}

export function canBeSeen({ type, bytes }: AttachmentRef): boolean {
  const types: readonly string[] = SEEN_PICTURE_TYPES;
  return types.includes(type) && bytes > 0 && bytes <= ATTACHMENT_LIMITS.seenPictureBytes;
}

/** Tells the brain which of the new pictures it can see, so that it never guesses what is in one. */
export function picturesNote(messages: Message[], vision: boolean): string | null {
  const pictures = messages
    .flatMap(({ data }) => attachmentsOf(data))
    .filter(({ type }) => type.startsWith('image/'));
  const visible = vision ? pictures.filter(canBeSeen) : [];
  const shown = visible.slice(-ATTACHMENT_LIMITS.seenPictures);
  const notes = [
    shownNote(shown),
    tooManyNote(visible.filter((picture) => !shown.includes(picture))),
    unseenNote(
      pictures.filter((picture) => !visible.includes(picture)),
      vision,
    ),
  ];
  return notes.filter(Boolean).join(' ') || null;
}

function shownNote(pictures: AttachmentRef[]): string {
  if (pictures.length === 0) return '';
  const [what, are, them, these] =
    pictures.length === 1
      ? ['a picture', 'it is', 'it', 'this one']
      : ['pictures', 'they are', 'them', 'these'];
  return (
    `They sent ${what} (${namesOf(pictures)}): ${are} shown to you in their message, so look at ${them} and answer ` +
    `from what you see. read_attachment can't open pictures, so don't use it for ${these}.`
  );
}

function tooManyNote(pictures: AttachmentRef[]): string {
  if (pictures.length === 0) return '';
  return (
    `You're shown only the last ${ATTACHMENT_LIMITS.seenPictures} pictures, not these: ${namesOf(pictures)}. ` +
    'If they matter, say so and ask for them again, a few at a time.'
  );
}

function unseenNote(pictures: AttachmentRef[], vision: boolean): string {
  if (pictures.length === 0) return '';
  const [what, them] = pictures.length === 1 ? ['a picture', 'it'] : ['pictures', 'them'];
  return vision
    ? `They sent ${what} you can't be shown (${namesOf(pictures)}): too big or a kind you can't open. ` +
        `Say so plainly rather than guess what's in ${them}.`
    : `They sent ${what} (${namesOf(pictures)}). You can't look at pictures with the brain you're using right now, ` +
        `so say so plainly (and ask what's in ${them} if that matters) rather than guess.`;
}

function namesOf(pictures: AttachmentRef[]): string {
  return pictures.map(({ name }) => cleanName(name) || 'a picture').join(', ');
}

/** Without the brackets that would end an attachment's line early. */
function cleanName(name: string): string {
  return firstChars(collapseSpaces(name.replace(/[[\]]/g, '')), 100);
}
