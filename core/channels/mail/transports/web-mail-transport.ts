// A mailbox that the vorl's browser is signed in to: it sends through the compose page and learns of new mail from
// the feed, but can't search or read.

import type { Page } from 'playwright-core';
import { DAY_MS } from '../../../foundation/clock.ts';
import type { Logger } from '../../../foundation/logger.ts';
import { errorMessage } from '../../../foundation/text/text.ts';
import { unlessAborted } from '../../../foundation/time-limits.ts';
import type { BrowserPool } from '../../../web/browser/browser-pool.ts';
import { SignInError } from '../../../web/browser/sign-in/sign-in-address.ts';
import type { MailAddress } from '../addresses.ts';
import type { MailAccount } from '../mail-accounts.ts';
import {
  checkStopped,
  type MailCursor,
  type MailLook,
  MailProblem,
  type MailTransport,
  nextPortion,
  type OutgoingMail,
} from '../transport.ts';
import { type Feed, feedHeader, parseFeed } from './web-mail-feed.ts';

const SIGN_IN_HOST = 'accounts.google.com';
/**
 * Finds the editor, and also tells its content apart from the page's own words when a confirmation
 * is looked for.
 */
const EDITOR = 'div[role="textbox"][contenteditable="true"]';
const LOAD_MS = 30_000;
const CLICK_MS = 5000;
const CONFIRM_MS = 15_000;

/** A longer text is typed into the editor. */
const LONGEST_IN_ADDRESS = 1200;

export interface WebMailOptions {
  pool: Pick<BrowserPool, 'script'>;
  log: Logger;
  /** The base address of each provider that can be used like this. */
  sites: Record<string, string>;
}

/**
 * Keeps no connection or session of its own. Each visit goes through `#inBrowser`, which lends a
 * page for one piece of work and turns what fails into a `MailProblem`; `send` then decides anew
 * what a failure means once Send was pressed.
 */
export class WebMailTransport implements MailTransport {
  readonly #account: MailAccount;
  readonly #needs: WebMailOptions;

  /**
   * These reject instead of throwing at once, since `refuseReading` is async, so a caller that
   * handles promises handles them too.
   */
  readonly search = refuseReading;
  readonly lastFrom = refuseReading;
  readonly header = refuseReading;
  readonly fetch = refuseReading;
  readonly setFlags = refuseReading;
  readonly move = refuseReading;

  constructor(account: MailAccount, options: WebMailOptions) {
    this.#account = account;
    this.#needs = options;
  }

  /**
   * Reading the feed proves both that the browser is signed in and that it isn't signed in as
   * somebody else.
   */
  async verify(): Promise<void> {
    await this.#feed();
  }

  /**
   * An empty list, not a refusal: the feed tells nothing about whom the owner wrote to.
   */
  async writtenTo(): Promise<MailAddress[]> {
    return [];
  }

  async fetchNew(folder: string, cursor: MailCursor | null, look: MailLook) {
    const { sinceDays, limit, wants = () => true, signal } = look;
    if (folder.toUpperCase() !== 'INBOX')
      throw new MailProblem('Of this account I only see the inbox.', 'missing');
    // Checked before the browser is asked for, so a look that was already stopped costs no visit.
    if (signal?.aborted) throw checkStopped();
    const { displayName: name, address } = this.#account;
    const { entries } = await (signal ? unlessAborted(signal, this.#feed(), checkStopped) : this.#feed());
    // Oldest first. The number stands in for a uid: a mail issued at second 1700000000 with the id
    // "1" gets 1700000000 * 1000 + 49, which is 1700000000049.
    const all = entries
      .map((entry) => feedHeader(entry, { name, address }))
      .sort((a, b) => a.ref.uid - b.ref.uid);
    const since = Date.now() - sinceDays * DAY_MS;
    // The limit of days counts only for the first look, when there is no cursor yet. A mail
    // without a readable date passes as well, as its age can't be told.
    const mails = all.filter(({ date }) => cursor || !date || Date.parse(date) >= since);
    // The same constant `uidValidity` stands in each header from `feedHeader`; the two have to
    // stay equal for a cursor to fit the mails.
    const { portion, next } = nextPortion(
      mails.map(({ ref }) => ref.uid),
      cursor,
      { uidValidity: 1, nextUid: 1, limit },
    );
    // `wants` comes after the portion is chosen, so the cursor doesn't depend on it, and a mail
    // that isn't wanted still uses up a place in the portion.
    return { headers: mails.filter((mail) => portion.includes(mail.ref.uid) && wants(mail)), cursor: next };
  }

  /**
   * `isPressed` divides the failures. Before the press they pass as they are and may say that
   * nothing was sent; after it each becomes "unsure", because a second try could send the mail
   * twice.
   */
  async send(draft: OutgoingMail) {
    const { id: accountId, address } = this.#account;
    let isPressed = false;
    const sending = this.#inBrowser(async (page, base) => {
      await compose(page, composeUrl(base, draft, address), draft.text);
      // Set before the press and not after it: a click can fail or time out although the page has
      // already taken it.
      isPressed = true;
      const sign = await pressSend(page);
      this.#needs.log.info('web mail sent', { accountId, sign, at: withoutQueries(page.url()) });
      // Made from the clock and the site's host, as no id is read from the page.
      return { messageId: `web-${Date.now().toString(36)}@${new URL(base).hostname}`, rejected: [] };
    });
    return sending.catch((problem) => {
      if (!isPressed) throw problem;
      throw new MailProblem(
        "I pressed Send in Gmail but it didn't say the message went, so I can't tell. Look in the Sent folder before sending it again.",
        'unsure',
      );
    });
  }

  /** Never that of another account, which Gmail would give in its place. */
  async #feed(): Promise<Feed> {
    const { address } = this.#account;
    const feed = await this.#inBrowser((page, base) => readFeed(page, base, address));
    if (!feed.address || feed.address === address) return feed;
    throw new MailProblem(`Gmail is signed in as ${feed.address} in my browser, not as ${address}.`, 'login');
  }

  /**
   * Lends the vorl's page to `work`, together with the provider's base address. A provider without
   * one fails before the browser is touched.
   */
  async #inBrowser<T>(work: (page: Page, base: string) => Promise<T>): Promise<T> {
    const { pool, log, sites } = this.#needs;
    const { id: accountId, vorlId, provider } = this.#account;
    const base = sites[provider];
    if (!base) throw new MailProblem(`I can't use ${provider} as a web mail yet, only Gmail.`);
    try {
      return await pool.script(vorlId, (page) => work(page, base));
    } catch (error) {
      // Comes first, so that a problem raised by the work itself keeps its kind, such as "login",
      // and isn't reported as a lost connection.
      if (error instanceof MailProblem) throw error;
      if (error instanceof SignInError) {
        throw new MailProblem(
          "You're signing in to a site in my browser right now. Once that window is closed, I can use Gmail.",
          'connect',
        );
      }
      log.warn('web mail failed', { accountId, base, error: reasonOf(error) });
      throw new MailProblem(
        "I couldn't reach Gmail in my browser, so nothing was sent. Try again in a moment.",
        'connect',
      );
    }
  }
}

/** The address whose mailbox the vorl's browser has open at this provider, if any. */
export async function whoIsSignedIn(
  { pool, log, sites }: WebMailOptions,
  vorlId: string,
  provider: string,
): Promise<string | null> {
  // No account is named to `readFeed` here, so the answer is the one that the browser has by
  // default. A sign-in page, a timeout and a busy browser all come out as null.
  const base = sites[provider];
  if (!base) return null;
  try {
    return (await pool.script(vorlId, (page) => readFeed(page, base))).address;
  } catch (error) {
    log.info('web mail not signed in', { vorlId, provider, reason: reasonOf(error) });
    return null;
  }
}

function composeUrl(base: string, { to, cc, subject, text }: OutgoingMail, address: string): string {
  // Only the addresses go in; the names of the people are dropped.
  const list = (people: MailAddress[]) => people.map((one) => one.address).join(',');
  const query = new URLSearchParams({
    view: 'cm',
    fs: '1',
    tf: '1',
    authuser: address,
    to: list(to),
    su: subject,
    ...(cc.length > 0 && { cc: list(cc) }),
    ...(text.length <= LONGEST_IN_ADDRESS && { body: text }),
  });
  // `URLSearchParams` writes a space as "+" and a real plus as "%2B", so each "+" left is a space:
  // "Soup & tea" goes from "Soup+%26+tea" to "Soup%20%26%20tea".
  return `${base}/mail/?${String(query).replaceAll('+', '%20')}`;
}

async function compose(page: Page, url: string, text: string): Promise<void> {
  await page.goto(url, { waitUntil: 'domcontentloaded', timeout: LOAD_MS });
  if (isAtSignIn(page.url())) throw signedOut();
  const editor = page.locator(EDITOR).first();
  // The page can still move to the sign-in after it has loaded, so the address is looked at again
  // before the compose page is blamed.
  await editor.waitFor({ timeout: LOAD_MS }).catch(() => {
    if (isAtSignIn(page.url())) throw signedOut();
    throw new MailProblem("Gmail's compose page didn't open in my browser, so nothing was sent.", 'connect');
  });
  // A text of 1200 characters came with the address; one of 1201 is put in here and replaces what
  // the editor held.
  if (text.length > LONGEST_IN_ADDRESS) await editor.fill(text);
}

/** Answers by what it saw that the mail went. */
async function pressSend(page: Page): Promise<'said' | 'closed'> {
  const editor = page.locator(EDITOR).first();
  try {
    // The name may go on after "Send", as with a shortcut in brackets, but "Send options" is
    // passed over.
    await page
      .getByRole('button', { name: /^send(?!.*option)/i })
      .first()
      .click({ timeout: CLICK_MS });
  } catch {
    // Reached when no such button could be clicked, for instance on a page in another language.
    // The click puts the focus into the editor, where the keys have to arrive.
    await editor.click({ timeout: CLICK_MS });
    await page.keyboard.press('ControlOrMeta+Enter');
  }
  // The mail's own words may say "message sent" too.
  const confirmation = page
    .getByText(/message sent|your message has been sent/i)
    .and(page.locator(`:not(${EDITOR}, ${EDITOR} *):visible`));
  // The first sign to be seen wins. It fails only when both have run out of time, which `send`
  // reports as "unsure".
  return Promise.any([
    confirmation
      .first()
      .waitFor({ timeout: CONFIRM_MS })
      .then(() => 'said' as const),
    editor.waitFor({ state: 'detached', timeout: CONFIRM_MS }).then(() => 'closed' as const),
  ]);
}

/**
 * Asks with the cookies of the browser's context but without opening a page. Being sent to the
 * sign-in, a bad status and an answer that is no feed all count as signed out.
 */
async function readFeed(page: Page, base: string, address?: string): Promise<Feed> {
  const query = address ? `?authuser=${encodeURIComponent(address)}` : '';
  const response = await page.request.get(`${base}/mail/feed/atom${query}`, { timeout: LOAD_MS });
  // The text has to be read here, since it is gone once the response is disposed of.
  const feed = response.ok() && !isAtSignIn(response.url()) && parseFeed(await response.text());
  // The browser would keep each answer until it closes.
  await response.dispose();
  if (!feed) throw signedOut();
  return feed;
}

function isAtSignIn(address: string): boolean {
  const url = URL.parse(address);
  // The dot in front lets the host itself and its subdomains match, but not a longer name that
  // merely ends in the same letters. An address that can't be parsed counts as no sign-in.
  return (
    url !== null &&
    (`.${url.hostname}`.endsWith(`.${SIGN_IN_HOST}`) || /\/signin|\/ServiceLogin/.test(url.pathname))
  );
}

function signedOut(): MailProblem {
  return new MailProblem(
    "Gmail has signed out in my browser. Sign in again (I'll put the window in the chat), and then I can send it.",
    'login',
  );
}

async function refuseReading(): Promise<never> {
  throw new MailProblem(
    "I can send mail and wait for answers from this account, but I can't search or read it yet. To read it, I'd have to look through Gmail's pages in a project.",
  );
}

function reasonOf(error: unknown): string {
  // Playwright puts its log of the call on the lines after the first, so these are left off.
  return withoutQueries(errorMessage(error).split('\n')[0] ?? '');
}

/** The compose page's query holds the whole mail, which belongs in no log. */
function withoutQueries(text: string): string {
  // Keeps scheme, host and path, and drops everything from the first "?" or "#" to the next space.
  return text.replace(/(https?:\/\/[^\s?#]*)\S*/g, '$1');
}
