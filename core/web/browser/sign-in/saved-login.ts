// Signs in with a saved login: on its own site alone, and without the brain ever reading it.

import type { ElementHandle, Frame, JSHandle, Page } from 'playwright-core';
import { z } from 'zod';
import type { Store } from '../../../foundation/storage/store.ts';
import type { Vault } from '../../../foundation/storage/vault.ts';
import { quoted } from '../../../foundation/text/quoted.ts';
import { siteOf, siteOfHost } from '../../../foundation/text/sites.ts';
import { domainOf, escapeRegExp } from '../../../foundation/text/text.ts';
import { type Effect, strictestEffect } from '../../../foundation/vocabulary/effects.ts';
import type { ToolName } from '../../../tools/tool-names.ts';
import { effectOfClick } from '../click-effects.ts';
import { listed } from '../looks.ts';
import {
  act,
  addressesOfForm,
  filledIn,
  inInnerFrames,
  placesAround,
  saidAround,
  settled,
} from '../page-reading.ts';
import { LOGIN_BUTTONS, LOGIN_FIELDS } from '../page-scripts.ts';
import { onlySignsIn } from '../usual-presses.ts';
import { NotedSites } from './noted-sites.ts';
import { isWebPage } from './sign-in-address.ts';

export interface SavedLogin {
  name: string;
  origin: string | null;
  username: string | null;
  password: string;
}

interface LoginForm {
  frame: Frame;
  fields: JSHandle<{ fillIn(login: { username: string | null; password: string | null }): void }>;
  user: ElementHandle | null;
  password: ElementHandle | null;
}

/** Null for a name that isn't saved, or is no website's login. */
function savedLogin(vault: Vault, vorlId: string, name: string): SavedLogin | null {
  const secret = vault.reveal(vorlId, name);
  if (secret?.meta.kind !== 'login') return null;
  return { name, origin: secret.meta.origin, username: secret.meta.username, password: secret.value };
}

/**
 * The login of that name, or without a name the one of the page's site. Any page may ask for the name of a bank, and must not learn
 * whether there is one for it.
 */
export function loginFor(vault: Vault, vorlId: string, address: string, wanted?: string): SavedLogin {
  const site = siteOf(address);
  const names = vault
    .list(vorlId)
    .filter(({ kind, origin }) => kind === 'login' && siteOf(origin ?? '') === site)
    .map(({ name }) => name);
  if (!wanted && names.length > 1) {
    throw new Error(`Several logins are saved for ${site}: ${names.join(', ')}. Say which one.`);
  }
  const login = savedLogin(vault, vorlId, names.find((name) => !wanted || name === wanted) ?? '');
  if (!login) {
    const missing = `No login${wanted ? ` named “${wanted}”` : ''} is saved for ${site}.`;
    const help = names.length > 0 ? `For this site: ${names.join(', ')}.` : 'Use browser_handoff.';
    throw new Error(`${missing} ${help}`);
  }
  refuseElsewhere(login, address, 'page');
  return login;
}

function refuseElsewhere({ name, origin }: SavedLogin, address: string, what: string): void {
  const site = siteOf(origin ?? '');
  if (!isWebPage(address) || siteOf(address) !== site) {
    throw new Error(`The login “${name}” is for ${site}, and this ${what} is from another site.`);
  }
  if (origin?.startsWith('https:') && !address.startsWith('https:')) {
    throw new Error(
      `The login “${name}” is for an encrypted site (https), and this ${what} isn't encrypted.`,
    );
  }
}

const buttonNames = z.object({ pressed: z.array(z.string()) });

interface WeighedLogin {
  card: { details: string; effect: Effect; pageSays: string[]; pageAlsoSays: string[] };
  asks: boolean;
  /** The button of a form that does more. */
  presses: string;
  isSignedIn: boolean;
  elsewhere: string[];
}

/**
 * What a card says of a login on this page, whether there has to be one, and to which other sites the page would send it. On
 * many sites anybody can have an "eve.blogs.example" or a "uni.example/people/eve": only the page that it was saved for, the
 * front pages of where the owner signed in themselves, and what they have allowed are surely right. Where one step `ledOn` to
 * the next, its host counts alone.
 */
export async function weighLogin(
  page: Page,
  { name, origin }: SavedLogin,
  store: Store,
  vorlId: string,
  ledOn = false,
): Promise<WeighedLogin> {
  const about = `${quoted(name)} was saved for ${domainOf(origin ?? '')}. If you allow it, it goes here, now and later:\n`;
  const visited = new NotedSites(store).of(vorlId).flatMap(({ signedInAt }) => signedInAt);
  const allowed = store
    .listApprovals(vorlId, 'approved')
    .filter(({ tool, details }) => tool === ('browser_login' satisfies ToolName) && details.startsWith(about))
    .flatMap(({ details }) => (details.split('\n\n')[0] ?? '').split('\n').filter(isWebPage));
  const known = [origin ?? '', ...visited, ...allowed];
  const isUnknown = (place: (address: string) => string) => (address: string) =>
    !known.map(place).includes(place(address));

  const form = await formOn(page);
  const shown = [page.url(), form?.frame.url() ?? page.url()];
  const hosts = shown.map(domainOf);
  const sentTo = ((await form?.password?.evaluate(addressesOfForm)) ?? []).filter(
    (address) => isWebPage(address) && !hosts.includes(domainOf(address)),
  );
  const [field] = form ? await listed(form.frame, LOGIN_BUTTONS) : [];
  const names = buttonNames.parse(field?.told ?? { pressed: [] }).pressed;
  const places = field ? await placesAround(page, field.element) : [];
  const isSignedIn = places.some(({ signsOut }) => signsOut);
  // A password alone confirms something, unless the step before asked for the name.
  const asksWho = ledOn || !form?.password || form.user;
  const doesMore = isSignedIn || !asksWho || (names.length > 0 && !names.some(onlySignsIn));
  const { says, alsoSays } = field ? await saidAround(page, field.element, true) : { says: [], alsoSays: [] };
  const isNew = shown.some(isUnknown(ledOn ? domainOf : pageOf)) || sentTo.some(isUnknown(domainOf));
  const addresses = [...new Set([...shown, ...sentTo])];
  const filled = doesMore && field ? await filledIn(page, field.element) : '';
  return {
    card: {
      details: about + addresses.join('\n') + (filled && `\n\n${filled}`),
      effect: strictestEffect('modify', ...(doesMore ? names : []).map((name) => effectOfClick(name, true))),
      pageSays: says,
      pageAlsoSays: alsoSays,
    },
    presses: doesMore ? names.slice(0, 1).join() : '',
    isSignedIn,
    asks: isNew || doesMore,
    elsewhere: sentTo.map(domainOf).filter((host) => siteOfHost(host) !== siteOf(page.url())),
  };
}

/** Fills in the page's form and submits it; a form that asks for the name first takes two steps. `mayGo` is asked at each. */
export async function submitLogin(
  page: Page,
  login: SavedLogin,
  mayGo: (ledOn: boolean) => Promise<boolean>,
): Promise<void> {
  for (let step = 1; step <= 2; step++) {
    const form = await formOn(page);
    if (!form || (!form.password && (step === 2 || !login.username))) break;
    // Only now: the fields belong to one document, and fail if another has taken its place since.
    refuseElsewhere(login, page.url(), 'page');
    refuseElsewhere(login, form.frame.url(), 'form');
    if (!(await mayGo(step === 2)))
      throw new Error(`${domainOf(page.url())} asks for the login now. Use browser_login again.`);

    const { username } = login;
    const password = form.password && login.password;
    await form.fields.evaluate((fields, entry) => fields.fillIn(entry), { username, password });
    await act(page, async () => (form.password ?? form.user)?.press('Enter', { timeout: 20_000 }));
    if (form.password) return;
    await settled(page);
  }
  throw new Error('This page asks for no password. Open its sign-in page, or use browser_handoff.');
}

/** A query is another at each sign-in, but after a front page it names the page: "uni.example/?user=eve" */
function pageOf(address: string): string {
  const { host = '', pathname = '', search = '' } = URL.parse(address) ?? {};
  return host.replace(/^www\./, '') + pathname + (pathname === '/' ? search : '');
}

async function formOn(page: Page): Promise<LoginForm | undefined> {
  const forms = [await formIn(page.mainFrame()), ...(await inInnerFrames(page, formIn))];
  return forms.find(({ password }) => password) ?? forms.find(({ user }) => user);
}

async function formIn(frame: Frame): Promise<LoginForm> {
  const fields: LoginForm['fields'] = await frame.evaluateHandle(LOGIN_FIELDS);
  const field = async (name: string) => (await fields.getProperty(name)).asElement();
  return { frame, fields, user: await field('user'), password: await field('password') };
}

/** Blanks secrets however an address spells them: a form sent by GET puts its password there. */
export function withoutSecrets(text: string, secrets: string[]): string {
  return secrets.filter(Boolean).reduce((blanked, secret) => {
    const spelled = [...secret].map(spellingsOf).join('');
    // A short one would be found in any text, so it counts only as a whole value of a query.
    const pattern = secret.length < 6 ? `(?<==)${spelled}(?=[&#\\s]|$)` : spelled;
    return blanked.replace(new RegExp(pattern, 'gi'), '[saved secret]');
  }, text);
}

/** As it is, or percent-encoded: twice where one address is handed on inside another, and in old pages as one byte. */
function spellingsOf(letter: string): string {
  const encode = (bytes: number[]) =>
    bytes.map((byte) => `%(?:25)?${byte.toString(16).padStart(2, '0')}`).join('');
  const encoded = [[...new TextEncoder().encode(letter)], [letter.charCodeAt(0)]].map(encode);
  return `(?:${[...encoded, escapeRegExp(letter), ...(letter === ' ' ? ['\\+', '%2b'] : [])].join('|')})`;
}
