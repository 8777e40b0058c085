// Replying and sending. Each call is prepared twice in the same way: to be shown to the owner, and to go out.

import { z } from 'zod';
import { toldOfLinks } from '../../../apps/things-told.ts';
import { withAddresses } from '../../../foundation/text/markdown/plain-links.ts';
import { truncate } from '../../../foundation/text/text.ts';
import { lookFirst, SAY_TO_WHAT } from '../../../tools/agreeing.ts';
import { foundAddresses } from '../../../tools/made-up-addresses.ts';
import {
  type DescribeContext,
  defineTool,
  routineBehind,
  type Tool,
  type ToolContext,
  type ToolDescription,
} from '../../../tools/tool.ts';
import { NO_FILES, promisesFile } from '../../no-files.ts';
import { formatAddressList, notesOnStrangers, parseAddressList } from '../addresses.ts';
import type { MailAccount } from '../mail-accounts.ts';
import { sentCard, toWhomAndWhat } from '../mail-cards.ts';
import type { MailService } from '../mail-service.ts';
import { countText } from '../plain-lines.ts';
import { formatMailDate, senderText, shortDate, subjectText } from '../reading/email-as-text.ts';
import { readableBody } from '../reading/readable-body.ts';
import {
  type MailMessage,
  MailProblem,
  type OutgoingMail,
  recipientsOf,
  type WrittenTo,
} from '../transport.ts';
import { accountField, IN_CHATS_AND_PROJECTS, idField, mailAnswer, ownerOf, postCard } from './mail-tool.ts';
import { callKey, keysUsedIn, wentOutUnheard } from './once-only.ts';
import { buildOutgoing, formatMailPreview, MAX_BODY_CHARS, planReply, summaryOfSend } from './outgoing.ts';

/**
 * The same limit is checked again in buildOutgoing, there on the text after messageText has been
 * through it.
 */
const bodyField = z
  .string()
  .min(1)
  .max(
    MAX_BODY_CHARS,
    `That's too long: I send at most ${countText(MAX_BODY_CHARS)} characters, so they can read all of it first. Make it shorter.`,
  );
/**
 * Up to 20 entries pass here, but buildOutgoing takes ten different people at most, so duplicates
 * may still bring a long list under the limit.
 */
const recipientsField = z.union([z.string().max(320), z.array(z.string().max(320)).max(20)]);

const subjectField = z.string().min(1).max(300);

/**
 * A subject of its own changes more than the title: prepare then leaves out the thread ids, and
 * the card and the answer no longer call it a reply.
 */
const replyInput = z.object({
  id: idField,
  body: bodyField,
  reply_all: z.boolean().optional(),
  subject: subjectField.optional().describe('Only to begin a new thread with them.'),
});
const sendInput = z.object({
  account: accountField.describe('Only if they said from which account'),
  to: recipientsField,
  cc: recipientsField.optional(),
  subject: subjectField,
  body: bodyField,
});

const SEEN_BY_ALL = "Each of them sees the others' addresses.";

/** What a message agrees to stands there, and an offer is mostly followed by some words to and fro. */
const LATELY = { sinceDays: 30, limit: 5 };
/** With its subject, which can hold a price, and with what it quotes: anybody can put ">" before what they ask. */
const textOf = (message: MailMessage): string =>
  `${subjectText(message, 70)}: ${readableBody(...message.parts).text}`;

/**
 * What describe and run both need; each tool's prepare returns it with some extras for the card.
 */
interface Prepared {
  account: MailAccount;
  draft: OutgoingMail;
}

export function replyTool(mail: MailService): Tool {
  const prepare = async (
    context: DescribeContext,
    { id, body, reply_all = false, subject }: z.output<typeof replyInput>,
  ) => {
    const vorlId = context.vorl.id;
    // This comes before the mailbox is opened, so a body with a secret in it is refused without
    // reading any mail.
    refuseSecret(mail, context, body, subject);
    const { account, message } = await mail.read(vorlId, id);
    // The addresses are looked up for the vorl, not for the one account, so that a mail from one
    // own address to another isn't taken for somebody else's.
    const plan = planReply(message, mail.accounts.addresses(vorlId), reply_all);
    const { to, cc } = plan;
    // With a subject, just the people are taken from the plan, and without inReplyTo and
    // references the mail begins a new thread. Otherwise the whole plan goes in, and buildOutgoing
    // picks out the fields that belong to a mail.
    return { ...drafted(mail, account, { ...(subject ? { to, cc, subject } : plan), body }), message, plan };
  };

  return defineTool({
    name: 'mail_reply',
    description:
      'Reply to an email in its thread (reply_all for everyone). Write only your reply. Sends at once when they asked you to answer that email; otherwise it asks them first. ' +
      SAY_TO_WHAT,
    input: replyInput,
    app: 'mail',
    effect: 'communicate',
    sessions: IN_CHATS_AND_PROJECTS,
    summarize: () => 'Replying to an email',
    describe: async (input, context) => {
      const { account, draft, message, plan } = await prepare(context, input);
      // This has to wait for the draft, as it compares recipients, and it comes before the card is
      // put together, so that no yes is asked for a repeat.
      refuseAfterUnheard(mail, context, draft);
      const replyingTo = `${senderText(message)}, “${subjectText(message, 70)}” (${formatMailDate(message.date, ownerOf(context))})`;
      const [person] = plan.to;
      const recipients = recipientsOf(draft);
      // Besides the answered email, the card shows up to five letters of these people from the
      // last 30 days.
      const letters = await mail.lastFrom(context.vorl.id, recipients, LATELY);
      const known = await mail.writtenTo(account, recipients);
      const { notes, isOdd } = whereFrom(mail, account, recipients, known);
      // The answered email stands first among the letters. As lastFrom may bring it again, letters
      // with the same text are shown once. A lasting permission is offered just for a plain reply
      // to one person: reply_all or a Reply-To that leads elsewhere leaves replyingTo null, and
      // then there is none.
      return {
        summary: summaryOfSend(draft, !input.subject),
        preview: formatMailPreview(draft, {
          ...(!input.subject && { replyingTo }),
          letters: [...new Set([message, ...letters].map(textOf))],
          lookFirst: lookFirst(context.services.store, context, true),
          notes: [...plan.notes, ...notes, ...toldOfLinks(context, input.body)],
        }),
        pin: '',
        recipients,
        ...writtenWhen(known, recipients),
        newFrom: isOdd ? account.address : undefined,
        asksEachTime: isOdd || isSecondOfRun(mail, context, draft),
        answering: [...plan.to, ...plan.cc],
        isStranger: isStranger(known, person.address),
        ...(plan.replyingTo && { always: offerAlways('replies', [person.address], context) }),
      };
    },
    // The mail is read and drafted again from the same input, so the checks in prepare also hold
    // at the moment of sending.
    run: (input, context) =>
      mailAnswer(async () => send(mail, context, await prepare(context, input), !input.subject)),
  });
}

/** When the owner had written to all of them, and since when they have left one of them alone. */
function writtenWhen(known: WrittenTo[], recipients: string[]) {
  // One sorted list of dates for each recipient, made of mails that were not answers. isStranger
  // gets one entry at a time, so it serves as the test for "to this address, and begun by the
  // owner". Entries without a date drop out.
  const dates = recipients.map((address) => {
    const own = known.filter((one) => !isStranger([one], address));
    return own.flatMap(({ at }) => at || []).sort();
  });
  // One person without a dated mail is enough: then neither field is set for the group.
  if (dates.some(({ length }) => length === 0)) return {};
  // The group is known since its newest member was first written to, and left alone since the one
  // longest without mail. If Ann got mail in March and May and Ben in April and June, knownSince
  // is April and lastWritten is May. The dates are sorted as text, so they have to be in a form
  // where that is the order of time.
  return {
    knownSince: dates
      .flatMap(([first = '']) => first)
      .sort()
      .at(-1),
    lastWritten: dates.flatMap((all) => all.at(-1) ?? '').sort()[0],
  };
}

/** A stranger's letter may have had the vorl begin a thread with them. */
const isStranger = (known: WrittenTo[], address?: string): boolean =>
  !known.some((one) => one.address === address && one.isAnswer === false);

export function sendTool(mail: MailService): Tool {
  const prepare = async (
    context: DescribeContext,
    { account: name, subject, body, ...input }: z.output<typeof sendInput>,
  ) => {
    const { services, task } = context;
    const vorlId = context.vorl.id;
    refuseSecret(mail, context, body, subject);
    // Both lists are parsed before anything is refused, so one message names all the wrong entries
    // of To and Cc and they can be put right in one go.
    const to = parseAddressList(input.to);
    const cc = parseAddressList(input.cc ?? []);
    const invalid = [...to.invalid, ...cc.invalid].map((entry) => `“${entry}”`);
    if (invalid.length > 0) {
      const areNot = invalid.length === 1 ? "isn't an email address" : "aren't email addresses";
      throw new MailProblem(`${invalid.join(', ')} ${areNot}. Use full addresses like name@example.com.`);
    }
    const everyone = [...to.addresses, ...cc.addresses].map(({ address }) => address);
    // True if the mail goes to own addresses alone. It is also true for an empty list, but then
    // buildOutgoing refuses the draft for want of a recipient.
    const isForThem = everyone.every((address) => mail.accounts.addresses(vorlId).includes(address));
    // An account that was asked for by name skips the guess. Otherwise the one that has been used
    // for these people comes first, and choose decides when there is no such single account.
    const usual = name ? null : await usualSender(mail, vorlId, everyone);
    const account = usual ?? mail.accounts.choose(vorlId, name);
    const prepared = drafted(mail, account, {
      to: to.addresses,
      cc: cc.addresses,
      subject,
      // They click there as they do in the chat.
      body: isForThem ? withAddresses(body, foundAddresses(services.store, task), false) : body,
    });
    // describe needs isForThem to leave own addresses out of the look for strangers.
    return { ...prepared, isForThem };
  };

  return defineTool({
    name: 'mail_send',
    description:
      "Send a new email from their account (plain text). Sends at once when they wrote the address themselves; if they didn't give one, ask them for it first. " +
      SAY_TO_WHAT,
    input: sendInput,
    app: 'mail',
    effect: 'communicate',
    sessions: IN_CHATS_AND_PROJECTS,
    summarize: ({ subject }) => `Sending an email: “${truncate(subject, 80)}”`,
    describe: async (input, context) => {
      const { account, draft, isForThem } = await prepare(context, input);
      refuseAfterUnheard(mail, context, draft);
      const recipients = recipientsOf(draft);
      const known = await mail.writtenTo(account, recipients);
      // A mail to oneself passes no recipients here, so the own addresses aren't held against the
      // list of people written to.
      const { notes, isOdd } = whereFrom(mail, account, isForThem ? [] : recipients, known);
      const letters = await mail.lastFrom(context.vorl.id, recipients, LATELY);
      // Used just when there are notes. With several accounts the summary names the sending one,
      // since that is what the owner may want to change; with a single one it points to the new
      // address.
      const whyNew = isOdd ? ` (from ${account.address})` : ' (new address)';
      // The card is built from the prepared draft, so it shows what run would send from the same
      // input. Here letters may be empty, and lookFirst is told so, while a reply has at least the
      // answered email. Any note sets newFrom, but only isOdd or a second mail in a run makes it
      // ask each time.
      return {
        summary: summaryOfSend(draft, false) + (notes.length > 0 ? whyNew : ''),
        preview: formatMailPreview(draft, {
          letters: letters.map(textOf),
          lookFirst: lookFirst(context.services.store, context, letters.length > 0),
          notes: [
            ...(recipients.length > 1 ? [SEEN_BY_ALL] : []),
            ...notes,
            ...toldOfLinks(context, input.body),
          ],
        }),
        pin: '',
        recipients,
        ...writtenWhen(known, recipients),
        isStranger: isStranger(known, recipients[0]),
        newFrom: notes.length > 0 ? account.address : undefined,
        asksEachTime: isOdd || isSecondOfRun(mail, context, draft),
        always: offerAlways('emails', recipients, context),
      };
    },
    run: (input, context) =>
      mailAnswer(async () => send(mail, context, await prepare(context, input), false)),
  });
}

/** An employer reads along in a work account, and the owner didn't choose it. */
function whereFrom(mail: MailService, account: MailAccount, recipients: string[], known: WrittenTo[]) {
  // The account address goes into the notes just when there was a choice of accounts. With one
  // account, a new address can still bring a note, but isOdd stays false.
  const isOneOfMany = mail.accounts.list(account.vorlId).length > 1;
  const notes = notesOnStrangers(recipients, known, isOneOfMany ? account.address : '');
  return { notes, isOdd: isOneOfMany && notes.length > 0 };
}

/** The only one of several accounts from which the owner has written to all of these people. */
async function usualSender(
  mail: MailService,
  vorlId: string,
  recipients: string[],
): Promise<MailAccount | null> {
  // With fewer than two accounts there is nothing to find out, and null leaves it to choose
  // without looking through sent mail.
  const accounts = mail.accounts.list(vorlId);
  if (accounts.length < 2) return null;
  // The lookups run side by side, and Promise.all keeps their order, so the position of an account
  // is also that of its result below.
  const known = await Promise.all(accounts.map((account) => mail.writtenTo(account, recipients)));
  // An account counts if it has written to each of the recipients, answers included. If home and
  // work both have, another is set and the result is null: two candidates don't show which one is
  // usual. An empty list of recipients fits every account and so ends in null too.
  const [usual, another] = accounts.filter((_, at) =>
    recipients.every((address) => known[at]?.some((one) => one.address === address)),
  );
  return usual && !another ? usual : null;
}

/** A routine's next runs would ask for the same again; what is allowed there counts for that routine alone. */
const offerAlways = (what: string, to: string[], { task }: DescribeContext): ToolDescription['always'] =>
  routineBehind(task) === undefined
    ? undefined
    : { to, label: `Always allow ${what} to ${to.join(', ')} from this routine` };

/** What is always allowed is one mail a run: a brain that goes round in circles would send them more and more. */
function isSecondOfRun(mail: MailService, { task }: DescribeContext, draft: OutgoingMail): boolean {
  // Chats and projects without a routine don't count here. Within a run, a key recorded as sent
  // for this draft makes the next such mail ask, even where a lasting permission exists.
  if (!task || !routineBehind(task)) return false;
  return mail.keysOfSends(`${task.id}:`, draft, 'sent').length > 0;
}

function drafted(
  mail: MailService,
  account: MailAccount,
  content: Omit<Parameters<typeof buildOutgoing>[0], 'from'>,
): Prepared {
  // An account that can't send is refused first, then a text that promises a file, and
  // buildOutgoing checks the rest. As both tools come through here, in describe and in run, a mail
  // that fails is stopped before the card and again before sending.
  mail.assertCanSend(account);
  if (promisesFile(content.body)) throw new MailProblem(NO_FILES);
  // The sender is set after the spread and comes from the account, so content can't bring another
  // one along.
  const draft = buildOutgoing({ ...content, from: { name: account.displayName, address: account.address } });
  return { account, draft };
}

/** In the subject of a letter that is answered, its sender may have written any word. */
function refuseSecret(mail: MailService, context: DescribeContext, body: string, subject = ''): void {
  if (mail.containsSecret(context, body, subject))
    throw new MailProblem("That email would include a saved password or key, so I won't send it.");
}

/** Before anyone is asked: the owner would be shown a mail that they had sent already. */
function refuseAfterUnheard(mail: MailService, context: DescribeContext, draft: OutgoingMail): void {
  if (!wentOutUnheard(mail, context, draft)) return;
  const people = formatAddressList([...draft.to, ...draft.cc]);
  throw new MailProblem(
    `Your interrupted email to ${people} did go out, so I didn't send this one. Don't try again: if they need to hear something more, tell the owner.`,
  );
}

async function send(
  mail: MailService,
  context: ToolContext,
  { account, draft }: Prepared,
  isReply: boolean,
): Promise<string> {
  const people = formatAddressList([...draft.to, ...draft.cc]);
  // In a chat the key counts mails to the same people within a turn: the first ends in ":1", and
  // once that is used the next ends in ":2". In a project an unsure send to them lends its key, so
  // the new try meets the old one.
  const key = callKey(mail, context, draft);
  const sent = await mail.send(context.vorl.id, account.id, key, draft);
  // Noted after mail.send has returned. If that throws, the key stays unused and another try in
  // the same turn gets the same one, not the next number. It is noted for a repeat too.
  keysUsedIn(context).add(key);
  // A repeat ends here, before postCard, so the chat doesn't get a second card for one mail.
  if (sent.again) return `That email to ${people} had already been sent, so I didn't send it a second time.`;

  const { watch, rejected, unfiled } = sent;
  postCard(mail, context, sentCard(draft, sent, isReply, context.services.clock.now().toISOString()), watch);
  // The mail can have gone out to some and been turned down for others. The first sentence still
  // says it was sent, so the addresses that were refused are named at the end, to be passed on to
  // the owner.
  return [
    `${isReply ? 'Reply' : 'Email'} sent to ${toWhomAndWhat(draft)}.`,
    unfiled ? 'No copy could be put in their Sent folder.' : 'A copy is in their Sent folder.',
    "They can see exactly what went out, in the chat: say in a line what you sent and to whom, and don't repeat it.",
    watch
      ? `You are waiting for an answer and will tell them the moment one arrives (until ${shortDate(watch.expiresAt, ownerOf(context))}).`
      : 'You are not waiting for an answer to it.',
    ...(rejected.length > 0
      ? [
          `The server turned down ${rejected.join(', ')}, so ${rejected.length === 1 ? 'they' : 'those people'} did not get it. Tell the owner.`,
        ]
      : []),
  ].join(' ');
}
