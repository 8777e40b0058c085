/*
 * Gives the assistant two tools around one shared list of waits in `mail.watches`: the first adds
 * a wait for mail from an address or a whole domain, the second ends one. Both read what the owner
 * wrote through `writtenFor`: the first to decide whether to ask about a similar name and whether
 * to keep the note, the second to decide whether the wait may end at all. What can't be done comes
 * back as a `failed` answer that says how to go on. A new wait gets a card, which is updated when
 * the wait is stopped.
 */
import { z } from 'zod';
import { withoutPasted } from '../../../foundation/text/pasted.ts';
import { truncate } from '../../../foundation/text/text.ts';
import { around } from '../../../tools/policy/alarm-names.ts';
import { alsoCalled } from '../../../tools/policy/known-people.ts';
import { writtenFor } from '../../../tools/policy/owner-order.ts';
import { mayEnd } from '../../../tools/policy/routine-orders.ts';
import { defineTool, failed, type Tool } from '../../../tools/tool.ts';
import { isEmailAddress, normalizeAddress } from '../addresses.ts';
import { type CardWriter, updateCard, waitingCard } from '../mail-cards.ts';
import type { MailService } from '../mail-service.ts';
import { describeMailWait, MAX_WATCHES, type MailWatch, WATCH_DAYS } from '../mail-watches.ts';
import { shortDate } from '../reading/email-as-text.ts';
import { accountField, IN_CHATS_AND_PROJECTS, mailAnswer, ownerOf, postCard } from './mail-tool.ts';

/**
 * Stems, so that "waiting" or "wartet" match, too. The lookbehind wants them at the start of a
 * word: "await" doesn't count.
 */
const WAITS = /(?<!\p{L})(?:wait|watch|look|wart|attend|esper|aspett|wacht)/iu;

export function waitingTools(mail: MailService, cards: CardWriter): Tool[] {
  const watch = defineTool({
    name: 'mail_watch',
    description:
      'Tell them the moment an email arrives from an address, or @example.com for anyone there. Answers to emails you send are already waited for.',
    input: z.object({
      from: z
        .string()
        .min(3)
        .max(254)
        .describe('An email address like name@example.com, or @example.com for anyone at that company'),
      note: z.string().max(300).optional().describe('What they want it for, in their words'),
      days: z.int().min(1).max(WATCH_DAYS.max).optional(),
      account: accountField,
    }),
    app: 'mail',
    effect: 'owner',
    sessions: IN_CHATS_AND_PROJECTS,
    summarize: ({ from }) => `Waiting for an email from ${truncate(from, 80)}`,
    describe: async ({ from }, context) => {
      // Anybody can call themselves like somebody whom the owner knows.
      const { services, vorl } = context;
      // A second person who fits makes the tool ask each time, with that person named in the
      // details.
      const other = await alsoCalled(services, vorl, writtenFor(context), normalizeAddress(from));
      const details = other && `You may also mean ${other}.`;
      return { touches: { from }, asksEachTime: other !== undefined, ...(details && { details }) };
    },
    run: ({ from, note = '', days, account: name }, context) =>
      mailAnswer(async () => {
        const vorlId = context.vorl.id;
        const address = normalizeAddress(from);
        if (!isEmailAddress(address) && !/^@[a-z0-9.-]+\.[a-z]{2,}$/.test(address)) {
          return failed(
            `“${truncate(from, 60)}” isn't an email address. Use a full one like name@example.com, or @example.com for a company.`,
          );
        }
        const account = mail.accounts.choose(vorlId, name);
        // Counted before anything is added, so the number of waits can reach MAX_WATCHES but not
        // pass it.
        if (mail.watches.count(vorlId) >= MAX_WATCHES)
          return failed(
            `They are already waiting on ${MAX_WATCHES} things. Stop one with mail_unwatch first.`,
          );

        // The note comes from the model. It is kept only if `around` finds it in the owner's own
        // words, with pasted text taken out; otherwise the wait is stored without one.
        const why = around(note, withoutPasted(writtenFor(context))) === null ? '' : note;
        const wait = mail.watches.add({
          vorlId,
          accountId: account.id,
          kind: 'from',
          address,
          note: why,
          days,
        });
        // For a whole domain the `&&` stops here: no mail is looked up, and the card never calls
        // it new.
        const isNew = !address.startsWith('@') && (await mail.writtenTo(account, [address])).length === 0;
        postCard(mail, context, waitingCard(wait, isNew), wait);
        return `Now waiting for an email from ${address} in ${account.address}, until ${shortDate(wait.expiresAt, ownerOf(context))}. You will tell them the moment it arrives. Nothing is read or changed in the meantime.`;
      }),
  });

  const unwatch = defineTool({
    name: 'mail_unwatch',
    description:
      "Stop waiting for an answer or an email. Give the wait's id (listed under what you are waiting for), or some words from it.",
    input: z.object({ id: z.string().max(80).optional(), about: z.string().max(200).optional() }),
    app: 'mail',
    effect: 'owner',
    sessions: IN_CHATS_AND_PROJECTS,
    summarize: () => 'Not waiting for an email any more',
    run: async ({ id = '', about = '' }, context) => {
      const { services, vorl } = context;
      const waits = mail.watches.watching(vorl.id);
      if (waits.length === 0) return failed("They aren't waiting for anything.");
      // An id beats `about`, which counts only when the id is blank. With neither, nothing
      // matches, even if there is just one wait, and the answer lists what there is.
      const meant = waits.filter((wait) => (id.trim() ? wait.id === id.trim() : isAbout(wait, about)));
      const [wait] = meant;
      if (!wait) return failed(`I couldn't tell which wait that is. They are: ${listOf(waits)}.`);
      if (meant.length > 1)
        return failed(`That fits more than one: ${listOf(meant)}. Say which with its id.`);
      // Finding the wait isn't enough: the owner's words must also bear out that it is to end.
      // `mayEnd` gets the wait's address, subject and note to compare with, and whether it is the
      // only one.
      if (
        !mayEnd(
          services.store,
          context,
          `${wait.address} ${wait.subject} ${wait.note}`,
          // "Skip that mail" is about no wait.
          WAITS.test(writtenFor(context)) ? 'wait watch look mail message' : 'wait watch look',
          waits.length === 1,
        )
      )
        return failed(
          "They didn't ask you to stop waiting for it. If you think that they want that, ask them.",
        );

      // `stop` runs first, and what it returns goes onto the card. In one transaction, the wait
      // and its card can't come to disagree.
      cards.store.transaction(() => updateCard(cards, mail.watches.stop(wait)));
      return { content: `Stopped: ${describeMailWait(wait)}. Nothing more will be said about it.` };
    },
  });

  return [watch, unwatch];
}

/**
 * Ignores case and takes any part of a text: "invoice" finds the subject "Your Invoice 12". Blank
 * words must be turned away first, as every text includes the empty string.
 */
function isAbout({ address, subject, note }: MailWatch, about: string): boolean {
  const words = about.trim().toLowerCase();
  return words !== '' && [address, subject, note].some((text) => text.toLowerCase().includes(words));
}

function listOf(waits: MailWatch[]): string {
  return waits.map(describeMailWait).join('; ');
}
