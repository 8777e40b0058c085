import type { Page } from 'playwright-core';
import { MINUTE_MS } from '../../foundation/clock.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { domainOf, fenced, truncate } from '../../foundation/text/text.ts';
import { within } from '../../foundation/time-limits.ts';
import { isWanted } from '../../tools/chosen-sites.ts';
import { siteShown } from '../../tools/great-sites.ts';
import { hasLogin } from '../../tools/made-up-addresses.ts';
import { leadsFrom, mayLookAround } from '../../tools/told-strangers.ts';
import { type DescribeContext, failed, type ToolContext, type ToolResult } from '../../tools/tool.ts';
import { WITH_LOGIN, WITHOUT_LOGIN } from '../../tools/what-was-read.ts';
import type { BrowserPool } from './browser-pool.ts';
import { firstLine, PageTrouble } from './browser-trouble.ts';
import { Dialogs } from './dialogs.ts';
import { readable, readOpenPage, settled } from './page-reading.ts';
import { reachFrom } from './reach.ts';
import { withoutSecrets } from './sign-in/saved-login.ts';
import { checkAddress, isWebPage, SignInError } from './sign-in/sign-in-address.ts';
import { askedAt, hasLogins, type Reach, type Tab } from './tab.ts';

const STEP_MS = 90_000;
const LOOK_MS = 10_000;
const LONGEST_NEWS = 1200;
const NO_PAGE = 'No page is open. Use browser_open first.';
const NO_ANSWER = "The page doesn't answer just now. Look at it again with browser_read.";
const OWNER_SIGNS_IN =
  'They are signing in to a site in your browser right now. Wait a few minutes, then try again.';
const BEHIND =
  'What this page says may be old: it came up long ago, or another project has done something there since. Open it ' +
  'again with browser_open, and go on from there.';
/** They may say yes to a card hours later, and a price can change every day. */
const LASTS_MS = 30 * MINUTE_MS;
const HELD_BACK =
  "Not done: you know things from their mail or files, and a stranger's site could learn something from what you choose there. Go " +
  'on with what you have read, hand what is to be found there to a helper (delegate), who may look anywhere, or open the page again ' +
  'with browser_open: they are asked then.';
const UNREACHABLE =
  "That page couldn't be loaded: its site can't be reached, or is one that your browser doesn't open.";

/** What counts of a step for where it may lead. */
type StepKind = 'payment' | 'link';

interface StepTaken {
  /** The project */
  by?: string;
  at: number;
}

const placeOf = (page: Page, { vorl }: DescribeContext): string => `${vorl.id} ${siteOf(page.url())}`;

/** Takes a project's steps on its tab, and answers each with the page as it is then. */
export class ProjectTabs {
  readonly #pool: BrowserPool;
  readonly #vault: Vault;
  /** By vorl and site, whose steps were the last there with its login: the newest, and the newest of another project. */
  readonly #steps = new Map<string, StepTaken[]>();
  /** Where the last step typed a saved password, which a careless site puts into its address. */
  readonly #gotPassword = new WeakSet<Page>();

  constructor(pool: BrowserPool, vault: Vault) {
    this.#pool = pool;
    this.#vault = vault;
  }

  /** Says where the step is taken. One that was approved for a page isn't taken on another. */
  async describe(context: DescribeContext, step: string): Promise<{ summary: string; pin: string }> {
    const { origin, pathname, href } = new URL(await this.#address(context));
    return { summary: `${step} on ${siteShown(href)}`, pin: origin + pathname };
  }

  /** Looks at the page before a step is taken. No step is taken on one that doesn't answer. */
  async look<Found>(context: DescribeContext, find: (page: Page) => Promise<Found>): Promise<Found> {
    await this.#address(context);
    const { vorl, task } = context;
    if (!(await this.mayLookAgain(context))) throw new Error(HELD_BACK);
    const found = await within(LOOK_MS, this.#pool.withPage(vorl.id, task?.id ?? '', find));
    if (found === undefined) throw new Error(NO_ANSWER);
    return found;
  }

  /** A page stands still while it is looked at, and so could feel each look. */
  async mayLookAgain(context: DescribeContext): Promise<boolean> {
    const address = await this.#address(context);
    return mayLookAround(context.services.store, address, { ownerMessage: null, ...context });
  }

  /**
   * All projects of a vorl share its logins: a basket can grow in one while another still shows what an order comes to, and
   * some sites cancel the appointment that was looked at last.
   */
  async refuseBehind(context: DescribeContext, isPayment: boolean): Promise<void> {
    const isBehind = await this.look(
      context,
      async (page) =>
        (isPayment && performance.now() - askedAt(page) > LASTS_MS) ||
        this.#stepsOfOthers(page, context).some(({ at }) => hasLogins(page) && at > askedAt(page)),
    );
    if (isBehind) throw new Error(BEHIND);
  }

  open(context: ToolContext, address: string): Promise<ToolResult> {
    return this.#answer(context, async () => {
      const { store, config } = context.services;
      const { href } = await checkAddress(address, config.allowPrivateNetwork);
      const open = async (page: Page) => {
        try {
          const answer = await page.goto(href, { waitUntil: 'commit', timeout: 30_000 });
          if (answer?.headers()['x-kelvo-proxy']) {
            // Closed at the very moment it arrives, a page never ends.
            await readable(page);
            throw new Error(UNREACHABLE);
          }
        } catch (error) {
          // It has led on to where the vorl isn't signed in.
          if ((await this.#pool.addressOf(context.vorl.id, context.task?.id ?? '')) !== page.url()) return;
          // The browser's own error page comes a moment later, and would cut off the next address.
          await page.close();
          throw error;
        }
      };
      return this.#step(context, open, reachFrom(href, store, context), undefined, href);
    });
  }

  read(context: ToolContext): Promise<ToolResult> {
    return this.#answer(context, async () => {
      await this.#address(context);
      return this.#step(context, null);
    });
  }

  /** A text that the step answers with comes before the page. */
  use(context: ToolContext, step: (page: Page) => Promise<unknown>, kind?: StepKind): Promise<ToolResult> {
    return this.#answer(context, async () => {
      await this.#address(context);
      return this.#step(context, step, undefined, kind);
    });
  }

  /** As `use`, where the vorl's sign-ins last. */
  signIn(
    context: ToolContext,
    step: (page: Page, isOpenedAnew: boolean) => Promise<unknown>,
  ): Promise<ToolResult> {
    const typePassword = (page: Page, isOpenedAnew: boolean) => {
      this.#gotPassword.add(page);
      return step(page, isOpenedAnew);
    };
    return this.#answer(context, async () => {
      const address = await this.#address(context);
      if (await this.look(context, async (page) => hasLogins(page)))
        return this.#step(context, (page) => typePassword(page, false));
      const reach = reachFrom(address, context.services.store, context);
      if (!reach) throw new Error("Open the site's front page, and sign in from there.");
      const signIn = async (page: Page) => {
        await page.goto(address, { waitUntil: 'commit' });
        await settled(page);
        return typePassword(page, true);
      };
      return this.#step(context, signIn, reach);
    });
  }

  #noteStep(page: Page, context: DescribeContext): void {
    if (!hasLogins(page)) return;
    const step = { by: context.task?.id, at: performance.now() };
    this.#steps.set(placeOf(page, context), [step, ...this.#stepsOfOthers(page, context).slice(0, 1)]);
  }

  #stepsOfOthers(page: Page, context: DescribeContext): StepTaken[] {
    const steps = this.#steps.get(placeOf(page, context)) ?? [];
    return steps.filter(({ by }) => by !== context.task?.id);
  }

  async #address({ vorl, task }: DescribeContext): Promise<string> {
    const address = await this.#pool.addressOf(vorl.id, task?.id ?? '');
    if (address && isWebPage(address)) return address;
    throw new Error(this.#pool.isSigningIn(vorl.id) ? OWNER_SIGNS_IN : NO_PAGE);
  }

  /** Without a step, it only reads. */
  async #step(
    context: ToolContext,
    step: ((page: Page) => Promise<unknown>) | null,
    reach?: Reach,
    kind?: StepKind,
    start?: string,
  ): Promise<string> {
    const { services, vorl, task, signal } = context;
    const onTab = <Result>(work: (page: Page, tab: Tab) => Promise<Result>, reach?: Reach) => {
      signal.throwIfAborted();
      const unlessStopped = (page: Page, tab: Tab) => {
        signal.throwIfAborted();
        return work(page, tab);
      };
      return this.#pool.withPage(vorl.id, task?.id ?? '', unlessStopped, reach);
    };
    let site: string | undefined;
    const take = async (page: Page, tab: Tab) => {
      if (!step) return;
      const from = start ?? page.url();
      site = siteOf(from);
      this.#gotPassword.delete(page);
      if (hasLogins(page)) tab.isPaying = kind === 'payment';
      // No card of a link tells where it leads on to.
      const mayLead =
        context.approved && kind !== 'link' ? () => true : leadsFrom(services.store, from, context);
      let isHeldBack = false;
      tab.mayLead = (next) => {
        isHeldBack = !mayLead(next);
        return !isHeldBack;
      };
      this.#noteStep(page, context);
      const answer = await step(page)
        .catch((error) => (isHeldBack ? undefined : Promise.reject(error)))
        .finally(() => this.#noteStep(page, context));
      if (isHeldBack) throw new Error(HELD_BACK);
      return answer;
    };
    const read = async (told: unknown): Promise<string> => {
      const settledOne = await onTab((page) => settled(page).then(() => page));
      const text = await onTab(async (page) => {
        if (page !== settledOne) return null;
        // A stranger could learn from what is said here which accounts there are, and lead there from a page of their own.
        const isOut =
          !hasLogins(page) &&
          siteOf(page.url()) === site &&
          hasLogin(services.store, vorl.id, page.url()) &&
          isWanted(services.store, context, domainOf(page.url()));
        const note = hasLogins(page) ? WITH_LOGIN : isOut && WITHOUT_LOGIN;
        const pages = await readSettled(page, told, this.#blankingOn(page, vorl.id));
        const text = pages.map((each) => fenced('page', each)).join('\n');
        return note ? `${note}\n${text}` : text;
      });
      // By then, another may have opened.
      return text ?? read(told);
    };
    // Closing the tab ends whatever waits in it.
    const giveUp = () => this.#pool.closeTab(vorl.id, task?.id ?? '');
    signal.addEventListener('abort', giveUp);
    try {
      const text = await within(STEP_MS, onTab(take, reach).then(read));
      if (text !== undefined) return text;
      await giveUp();
      throw new Error('The page stopped answering, so it was closed.');
    } finally {
      signal.removeEventListener('abort', giveUp);
    }
  }

  async #answer({ vorl, task }: ToolContext, work: () => Promise<string>): Promise<ToolResult> {
    try {
      return { content: await work() };
    } catch (error) {
      const page = await this.#pool.pageOf(vorl.id, task?.id ?? '');
      const blanked = this.#blankingOn(page, vorl.id);
      if (error instanceof SignInError && error.kind === 'in-use') return failed(OWNER_SIGNS_IN);
      if (error instanceof PageTrouble)
        return failed(`${error.message}\n${fenced('page', `${page?.url()}\n${blanked(error.words)}`)}`);
      const words = firstLine(error);
      return failed(
        words.includes('ERR_TUNNEL_CONNECTION_FAILED') ? UNREACHABLE : truncate(blanked(words), 400),
      );
    }
  }

  /** Others may list what people choose as passwords, also where the owner has an account, and a blank would tell which word is theirs. */
  #blankingOn(page: Page | undefined, vorlId: string): (text: string) => string {
    const repeats = page && this.#gotPassword.has(page) ? page.url() : null;
    return (text) => (text === repeats ? withoutSecrets(text, this.#vault.values(vorlId)) : text);
  }
}

async function readSettled(page: Page, told: unknown, blanked: (text: string) => string): Promise<string[]> {
  if (!isWebPage(page.url())) throw new Error(UNREACHABLE);
  const [text = '', ...frames] = await readOpenPage(page, blanked);
  const news = [...(typeof told === 'string' && told ? [told] : []), ...(Dialogs.of(page)?.take() ?? [])];
  return [[...news.map((each) => truncate(blanked(each), LONGEST_NEWS)), text].join('\n\n'), ...frames];
}
