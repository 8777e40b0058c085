// The chat's cards as Slack's blocks. Slack refuses a whole message for one text that is too long or empty.

import { firstChars, truncate } from '../../foundation/text/text.ts';
import { type ApprovalStatus, tellingReason } from '../../foundation/vocabulary/cards/approval-card.ts';
import { readCommandLine } from '../../foundation/vocabulary/cards/command-line.ts';
import type { FlagCardData, FlagCardEntry } from '../../foundation/vocabulary/cards/flag-card.ts';
import { documentRef } from '../../foundation/vocabulary/message-data.ts';
import type { MessageKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { JsonObject, Message } from '../../foundation/vocabulary/records.ts';
import { escaped, toMrkdwn } from './slack-text.ts';

/**
 * Stays below the 3000 characters that Slack takes in the text of a section.
 */
const SECTION_CHARS = 2900;
/** Of a card, above what it says */
const LONGEST_HEAD = 200;
const CONTEXT_CHARS = 2000;
/**
 * With 2900 characters to a piece, a command or a preview is shown up to 23,200 characters.
 */
const PREVIEW_PIECES = 8;

/**
 * The second half of the type demands an entry for each known end; the first lets any string be
 * looked up, such as a status that isn't known here.
 */
const APPROVAL_ENDS: Record<string, string> & Record<Exclude<ApprovalStatus, 'pending'>, string> = {
  approved: '✅ Allowed',
  denied: '✖️ Not allowed',
  done_by_owner: '✅ You did this',
  skipped: 'Skipped',
  expired: 'Expired',
  cancelled: 'No longer needed',
};

const FLAG_ENDS: Record<NonNullable<FlagCardEntry['decision']>, string> = {
  not_important: "You said it wasn't important",
  important: 'You said it matters',
  mute_sender: "I'll stop flagging them",
  replied: 'Started a reply',
};

export interface SlackCard {
  /** What a notification shows. */
  text: string;
  blocks: JsonObject[];
}

type Card<Kind extends MessageKind = MessageKind> = Pick<Message<Kind>, 'id' | 'kind' | 'text' | 'data'>;

/** An empty text or false stands for a block that this card doesn't have. */
interface Draft {
  text: string;
  blocks: (JsonObject | '' | false)[];
}

/**
 * A kind without an entry makes `slackCardMessage` answer null.
 */
const CARDS: { [Kind in MessageKind]?: (card: Card<Kind>, vorlName: string) => Draft } = {
  approval,
  question,
  result,
  suggestion,
  flag,
  mail,
  notice: ({ text }) => ({ text, blocks: [context(text)] }),
};

/** Null for the kinds of message that stay in the chat. */
export function slackCardMessage(vorl: { name: string }, card: Card): SlackCard | null {
  // The cast is needed because the compiler can't tell that the drawer found under a card's kind
  // takes just that card.
  const drawn = CARDS[card.kind] as ((card: Card, vorlName: string) => Draft) | undefined;
  const draft = drawn?.(card, vorl.name);
  if (!draft) return null;
  // Escaped before it is cut, so the limit counts the characters that are really sent: "&" alone
  // becomes five.
  return {
    text: truncate(escaped(draft.text), SECTION_CHARS),
    blocks: draft.blocks.filter((block) => typeof block === 'object'),
  };
}

/**
 * Allow is offered only if the owner can read here all that they would allow. The command and the
 * details are therefore cut into pieces and joined again, to see whether anything was lost.
 */
function approval({ text, data }: Card<'approval'>, vorlName: string): Draft {
  const {
    detail,
    preview,
    taskTitle,
    status,
    approvalId: id,
  } = textsOf(data, 'detail', 'preview', 'taskTitle', 'status', 'approvalId');
  const isHandoff = data.kind === 'handoff';
  const reason = tellingReason(data);
  // Letter by letter, and whole: Slack would take a star or a tilde for a mark of its own.
  const { command, why } = readCommandLine(text) ?? { command: '', why: text };
  // A preview takes the place of the detail. The reason beside a command has to fit one section
  // with its heading, so once escaped it may have 2900 - 200 = 2700 characters.
  const [asked, known] = [piecesOf(command), piecesOf(preview || detail)];
  // What is cut off could be what does harm.
  const isWhole =
    asked.join('') === command &&
    known.join('') === (preview || detail) &&
    escaped(why ?? '').length <= SECTION_CHARS - LONGEST_HEAD;
  // A page can look otherwise than its text reads.
  const hasPicture = /^browser_(?:click|type)$/.test(String(data.tool));
  // False when nothing stands in the way. Text that doesn't fit is named first, even for a card
  // about a web page.
  const whyNotHere = isWhole
    ? hasPicture && 'Open Vorls to see the page itself, and to allow it.'
    : 'There is more than fits here. Open Vorls to read it all, and to allow it.';
  // A handoff keeps both buttons even when its text is cut, because pressing them permits nothing:
  // the owner does the thing elsewhere.
  const choices = isHandoff
    ? [button('I did it', 'kelvo_done', { id }, 'primary'), button('Skip', 'kelvo_skip', { id })]
    : [
        ...(whyNotHere ? [] : [button('Allow', 'kelvo_approve', { id }, 'primary')]),
        button("Don't allow", 'kelvo_deny', { id }, 'danger'),
      ];
  // A card without a status counts as pending and gets its buttons. A status without words of its
  // own in `APPROVAL_ENDS` is shown as it is.
  return {
    text: `${vorlName} wants to: ${text}`,
    blocks: [
      headed(
        `${vorlName} ${isHandoff ? 'needs you to do this' : `wants to${command && ' run a command'}`}`,
        escaped(why ?? ''),
      ),
      reason !== null && context(reason),
      ...asked.map(preformatted),
      ...known.map(preformatted),
      whyNotHere && context(whyNotHere),
      status && status !== 'pending' ? context(APPROVAL_ENDS[status] ?? status) : actions(choices),
      taskTitle && context(`Project: ${taskTitle}`),
    ],
  };
}

function question({ id, text, data }: Card<'question'>): Draft {
  const { status, answer, taskTitle } = textsOf(data, 'status', 'answer', 'taskTitle');
  // Empty options go before the first five are taken, so they use up no place and give no button
  // without a label.
  const options: string[] = Array.isArray(data.options) ? data.options.filter(Boolean).slice(0, 5) : [];
  // The answer counts as the owner's own words: it is what they read on the button.
  const choices = options
    .map((option) => truncate(option, 70))
    .map((answer, index) => button(answer, `kelvo_answer_${index}`, { id, answer }));
  // Slack refuses an empty row of buttons, so without options only the hint to reply is left.
  const end =
    status === 'open'
      ? [choices.length > 0 && actions(choices), context('Or reply in this thread.')]
      : [answer && context(`You answered: ${answer}`)];
  return {
    text: `Question: ${text}`,
    blocks: [headed(taskTitle ? `Question · ${taskTitle}` : 'Question', escaped(text)), ...end],
  };
}

function result(card: Card<'result'>): Draft {
  const { status, title } = textsOf(card.data, 'status', 'title');
  const hasFailed = status === 'failed';
  // A project that failed shows no document, even if the card has one.
  const document = !hasFailed && documentRef(card);
  return {
    text: `${hasFailed ? "Couldn't finish" : 'Done'}: ${title}`,
    blocks: [
      headed(`${hasFailed ? '⚠️' : '✅'} ${title || 'Project'}`),
      card.text && section(toMrkdwn(card.text), false),
      document ? context(`Document: ${truncate(document.title, 120)} · open it in Vorls`) : false,
    ],
  };
}

function suggestion({ id, text, data }: Card<'suggestion'>): Draft {
  const { status, title } = textsOf(data, 'status', 'title');
  const choices = [
    button('Do it', 'kelvo_accept', { id }, 'primary'),
    button('Not now', 'kelvo_dismiss', { id }),
  ];
  // Any status other than "accepted" reads as dismissed, but this is used only when the card is no
  // longer open.
  const end = context(status === 'accepted' ? 'Started ✓' : 'Dismissed');
  return {
    text: `Idea: ${title || text}`,
    blocks: [
      headed(`💡 ${title || 'Idea'}`, escaped(text)),
      status && status !== 'open' ? end : actions(choices),
    ],
  };
}

function flag({ text, data }: Card<'flag'>, vorlName: string): Draft {
  const { digest, items: all = [], waiting } = data as Partial<FlagCardData>;
  // A digest is already a finished text, so it goes out alone, without lines or buttons.
  if (digest) return { text, blocks: [section(escaped(text))] };

  const items = all.slice(0, 5);
  // Set only for exactly one item. The buttons carry a single `itemId`, so with several flags
  // there are none.
  const [only] = items.length === 1 ? items : [];
  // The cuts keep five full lines near 1440 characters before escaping, about half of what a
  // section holds.
  const lines = items.map(
    ({ line, reason }) => `• ${truncate(line, 200)}${reason ? ` _(${truncate(reason, 80)})_` : ''}`,
  );
  return {
    text: `Flagged: ${text}`,
    blocks: [
      headed(
        `${vorlName} flagged ${only ? 'a message' : `${items.length} messages`}`,
        escaped(lines.join('\n')),
      ),
      waiting ? context(`${waiting} more that can wait`) : false,
      only ? flagEnd(only) : false,
    ],
  };
}

function flagEnd({ itemId: id, decision }: FlagCardEntry): JsonObject {
  // Once something was decided, its words replace the buttons.
  if (decision) return context(FLAG_ENDS[decision]);
  return actions([
    button('Reply', 'kelvo_flag_reply', { id }, 'primary'),
    button('Not important', 'kelvo_flag_skip', { id }),
  ]);
}

function mail({ text, data }: Card<'mail'>): Draft {
  // No button here: the card only tells, in Slack's small print, and `context` cuts a long body.
  return { text, blocks: [context(`${text}\n${textsOf(data, 'body').body}`)] };
}

/** Empty where the card has no such text. */
function textsOf<Data extends object, Field extends keyof Data>(data: Data, ...fields: Field[]) {
  // A missing field, a number or null all become an empty text, so the cards can test each field
  // with `&&` or `||`.
  const texts = fields.map((field) => [field, typeof data[field] === 'string' ? data[field] : '']);
  return Object.fromEntries(texts) as Record<Field, string>;
}

/**
 * 6000 plain characters give pieces of 2900, 2900 and 200; an empty text gives none. Past the
 * eighth piece the rest is dropped without a sign, which `approval` notices by joining them.
 */
function piecesOf(preview: string): string[] {
  const pieces: string[] = [];
  for (let rest = preview; rest && pieces.length < PREVIEW_PIECES; ) {
    const piece = firstChars(rest, SECTION_CHARS);
    pieces.push(piece);
    // Goes on by the length of the piece itself, so nothing is skipped if `firstChars` gave less
    // than was asked for.
    rest = rest.slice(piece.length);
  }
  return pieces;
}

/**
 * Escapes the heading but not `mrkdwn`, which the caller has to hand over already escaped or
 * converted.
 */
function headed(heading: string, mrkdwn = ''): JsonObject {
  return section(`*${escaped(heading)}*\n${mrkdwn}`);
}

/** Slack makes a link of each address, unless a text is `verbatim`: nobody has looked where a title would lead. */
function section(mrkdwn: string, verbatim = true): JsonObject {
  return { type: 'section', text: { type: 'mrkdwn', text: truncate(mrkdwn, SECTION_CHARS), verbatim } };
}

/**
 * Takes plain text and escapes it here, unlike `section`; text that was escaped before would show
 * its entities.
 */
function context(text: string): JsonObject {
  const shown = truncate(escaped(text), CONTEXT_CHARS);
  return { type: 'context', elements: [{ type: 'mrkdwn', text: shown, verbatim: true }] };
}

/**
 * Rich text knows no mrkdwn, so `text` goes in unescaped and stars or angle brackets stay as they
 * are.
 */
function preformatted(text: string): JsonObject {
  const box = { type: 'rich_text_preformatted', elements: [{ type: 'text', text }] };
  return { type: 'rich_text', elements: [box] };
}

function actions(elements: JsonObject[]): JsonObject {
  return { type: 'actions', elements };
}

/**
 * Slack hands `value` back as a string when the button is pressed, so what the press is about
 * travels as JSON.
 */
function button(text: string, action: string, value: JsonObject, style?: 'primary' | 'danger'): JsonObject {
  return {
    type: 'button',
    text: { type: 'plain_text', text, emoji: true },
    action_id: action,
    value: JSON.stringify(value),
    ...(style && { style }),
  };
}
