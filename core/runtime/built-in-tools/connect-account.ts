/*
 * Posts a card into the chat through which the owner signs in to their email or to a website, and
 * returns text that tells the model what to say next. Both branches have the address judged by
 * `websiteAccounts.target` and post nothing while a matching card is still open. The stored
 * messages of kind `connect` are the state that calls share: `postCard` writes them and
 * `openCards` reads them back. No call waits for the sign-in; the result comes as soon as the card
 * is posted.
 */
import { z } from 'zod';
import { HOUR_MS, isRecent } from '../../foundation/clock.ts';
import { domainOf } from '../../foundation/text/text.ts';
import type { ConnectCardData } from '../../foundation/vocabulary/cards/connect-card.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { WEBMAIL_IDS, WEBMAIL_PROVIDERS } from '../../foundation/vocabulary/webmail-providers.ts';
import { failed, type ToolContext, type ToolResult } from '../../tools/tool.ts';
import type { SignInTarget } from '../../web/browser/sign-in/sign-in-address.ts';
import { suggestedPlace } from '../../web/browser/sign-in/suggested-site.ts';
import type { RuntimeServices } from './runtime-services.ts';
import { defineBuiltInTool } from './runtime-services.ts';

/** How long the owner is taken to still have the card in view. */
const CARD_OPEN_MS = 6 * HOUR_MS;

/** What the owner reads on the cards. */
const CONNECT_TEXTS = {
  email:
    "Connect your email. Type your details in the window that opens, not in the chat: they go straight into Vorls' encrypted vault, and I never see them.",
  // Both branches use this: `connectWebsite` passes a site, with its host where that differs, and
  // `connectEmail` the name of a provider.
  signIn: (where: string) =>
    `Sign in to ${where} in the window below. You type your details there, not in the chat: I never see them, and you stay signed in afterwards.`,
  chooseMail:
    'Which email do you use? Pick it below, then sign in in the window that opens. You type your details there, not in the chat: I never see them, and you stay signed in afterwards.',
};

export const connectAccount = defineBuiltInTool({
  name: 'connect_account',
  description:
    'Open a window in the chat where they sign in to an account, so that you can use it. For email use service "email", ' +
    'with the provider when they said which; otherwise they pick it on the card. For any other site with a login (a ' +
    'bank, WhatsApp Web, a shop, another mail service) use service "website" with url set to its front page. ' +
    "The window shows your own browser on that site; they sign in there and stay signed in for your projects' " +
    "browser. They type into the window, never to you. Use it when they ask you to use an account that isn't connected: " +
    'say one short sentence, then wait. Never ask for a password, a code or an app password in the chat.',
  input: z.object({
    service: z.enum(['email', 'website']),
    provider: z.enum(WEBMAIL_IDS).optional().describe('For email: which one they use, if they said'),
    url: z
      .string()
      .trim()
      .min(1)
      .max(2000)
      // It is judged as it will be opened.
      .transform((url) => (/^[a-z][a-z\d+.-]*:\/\//i.test(url) ? url : `https://${url}`))
      .optional()
      .describe('For a website: its front page, e.g. https://web.whatsapp.com'),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation'],
  summarize: ({ service, url }) =>
    service === 'email' ? 'Offer to connect their email' : `Offer to sign in to ${hostOf(url)}`,
  // From its card the vorl's browser opens that address, which then learns what stands in it.
  describe: ({ service }) => (service === 'website' ? { app: 'browser', effect: 'read' } : {}),
  // Each branch gets only its own field: a `url` that comes with “email” and a `provider` that
  // comes with “website” are dropped without an error.
  run: ({ service, provider, url }, context) =>
    service === 'email' ? connectEmail(context, provider) : connectWebsite(context, url),
});

/**
 * A missing or refused address ends this before anything is posted, so a failed call leaves the
 * chat as it was.
 */
async function connectWebsite(context: ToolContext<RuntimeServices>, url?: string): Promise<ToolResult> {
  if (!url) {
    return failed('Say which website: give url, its front page (e.g. https://web.whatsapp.com).');
  }
  // This has to come before the look for open cards, which compares the `site` that is worked out
  // here. The reason for a refusal goes to the model word for word.
  const target = await context.services.websiteAccounts.target(context.vorl.id, url);
  if (!target.ok) return failed(target.reason);

  const { host, site, signedIn } = target;
  // Cards are compared by site, not by host, so an open card for one host of a site also holds
  // back a card for another host of it.
  if (openCards(context).some(({ data }) => data.service === 'website' && data.site === site)) {
    return {
      content: `The sign-in card for ${host} is already in the chat, waiting for them. Don't post another one.`,
    };
  }
  // Only the address and the warning come from here. The host and the site on the card remain
  // those of `target`.
  const place = suggestedPlace(target.url, context.services.store, context.vorl.id);
  // In a long host alone, whose site it is would be overlooked.
  const where = host === site || host === `www.${site}` ? site : `${site} (${host})`;
  // The later `url` replaces that of `target`, and `placeOf` then picks three fields, so `ok` and
  // `signedIn` don't end up in the stored card.
  const account = { service: 'website', ...placeOf({ ...target, url: place.url }) } as const;
  postCard(context, CONNECT_TEXTS.signIn(where), { ...account, warning: place.warning });
  // An earlier sign-in doesn't stop the card, as the session may have ended. It only adds this
  // remark for the model.
  const again = signedIn ? ' (they already seemed to be signed in there: this is for signing in again)' : '';
  return {
    content: `The sign-in card for ${host} is in the chat now, with a window for that page. Tell them in one short sentence to sign in there. You'll never see what they type${again}. When they're done the card says so, and your projects' browser has the session.`,
  };
}

/**
 * The order of the checks matters: a connected address ends it first, then an open card. After
 * that come the card without a browser window, the card for choosing, and the card for a known
 * provider.
 */
async function connectEmail(context: ToolContext<RuntimeServices>, providerId?: string): Promise<ToolResult> {
  const { services, vorl } = context;
  const connected = services.mail.accounts.addresses(vorl.id);
  if (connected.length > 0) {
    return {
      content: `Their email is already connected (${connected.join(', ')}). Use your mail tools in a project.`,
    };
  }
  // Here the provider isn't compared, so an open card for one provider also holds back a card for
  // another.
  if (openCards(context).some(({ data }) => data.service === 'email')) {
    return {
      content:
        "The window for connecting their email is already in the chat, waiting for them. Don't open another one.",
    };
  }
  const provider = WEBMAIL_PROVIDERS.find(({ id }) => id === providerId);
  // Without a provider, the first of the list is used just to learn whether such a page can be
  // opened at all. Its address doesn't get onto the card for choosing.
  const target = await services.websiteAccounts.target(vorl.id, (provider ?? WEBMAIL_PROVIDERS[0]).url);
  if (!target.ok) {
    // A refusal is no failure here, unlike for a website: the card goes out without `via` and
    // without an address.
    postCard(context, CONNECT_TEXTS.email, { service: 'email' });
    return {
      content:
        "The window is in the chat now. Tell them in one short sentence to use it. You'll never see what they type; when they've connected, your mail tools appear.",
    };
  }

  const signedInTo = services.signIns.webmail(vorl.id);
  if (!provider) {
    postCard(context, CONNECT_TEXTS.chooseMail, { service: 'email', via: 'window', choose: true });
    // With no sign-ins the joined text is empty, which counts as false, so the remark is left out.
    const names = signedInTo.map(({ name }) => name).join(', ');
    const again = names
      ? ` (they already seemed to be signed in to ${names}: this is for another, or for signing in again)`
      : '';
    return {
      content: `A card asking which email they use is in the chat now. Tell them in one short sentence to pick theirs and sign in in the window that opens. You'll never see what they type${again}.`,
    };
  }
  postCard(context, CONNECT_TEXTS.signIn(provider.name), {
    service: 'email',
    via: 'window',
    provider: provider.id,
    ...placeOf(target),
  });
  // Only a sign-in to this same provider counts; one to another provider adds no remark.
  const again = signedInTo.some(({ id }) => id === provider.id)
    ? ' (they already seemed to be signed in: this is for signing in again)'
    : '';
  return {
    content: `The sign-in window for ${provider.name} is in the chat now, with your browser open on it. Tell them in one short sentence to sign in there. You'll never see what they type${again}. When they're done the card says so; to read or send their email after that, start a project that uses your browser at ${hostOf(provider.url)}.`,
  };
}

/**
 * A card that is still stored as open stops counting after six hours, so that one the owner has
 * lost sight of doesn't hold back a new one.
 */
function openCards({ services: { store, clock }, vorl }: ToolContext<RuntimeServices>): Message<'connect'>[] {
  return store
    .findMessages(vorl.id, { kind: 'connect', status: 'open' })
    .filter(({ createdAt }) => isRecent(CARD_OPEN_MS, createdAt, clock.now()));
}

function postCard(
  { services, vorl }: ToolContext<RuntimeServices>,
  text: string,
  account: Omit<ConnectCardData, 'status'>,
): void {
  // The status comes last and its type keeps callers from passing one, so each card starts as
  // open, which is what `openCards` looks for.
  const data: ConnectCardData = { ...account, status: 'open' };
  services.writing.postMessage({ vorlId: vorl.id, kind: 'connect', text, data });
}

/**
 * The type takes only a target that was accepted, so callers have to check `ok` first.
 */
function placeOf({ url, host, site }: SignInTarget & { ok: true }): Partial<ConnectCardData> {
  return { url, host, site };
}

/**
 * Tries the address as it stands, then with a scheme in front, and ends with words that still fit
 * into a sentence when there is no address.
 */
function hostOf(url = ''): string {
  return domainOf(url) || domainOf(`https://${url}`) || 'a website';
}
