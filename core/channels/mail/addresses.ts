import { plainDomain } from '../../foundation/text/sites.ts';
import { truncate } from '../../foundation/text/text.ts';
import { seenText } from '../../foundation/text/unseen.ts';
import { clipLine } from './plain-lines.ts';

export interface MailAddress {
  /** "" when none was given. */
  name: string;
  /** In lower case. */
  address: string;
}

export interface AddressList {
  /** Each address once. */
  addresses: MailAddress[];
  /** The start of each entry that holds no address. */
  invalid: string[];
}

const ATOM = "[A-Za-z0-9`!#$%&'*+/=?^_{|}~-]+";
const LOCAL_PART = new RegExp(`^${ATOM}(?:\\.${ATOM})*$`);
const LABEL = /^(?!-)[\p{L}\p{M}\p{N}-]{1,63}(?<!-)$/u;

export function isEmailAddress(text: string): boolean {
  const at = text.lastIndexOf('@');
  const labels = text.slice(at + 1).split('.');
  const last = labels.at(-1) ?? '';
  return (
    text.length <= 254 &&
    at <= 64 &&
    LOCAL_PART.test(text.slice(0, Math.max(0, at))) &&
    labels.length >= 2 &&
    labels.every((label) => LABEL.test(label)) &&
    last.length >= 2 &&
    /\P{N}/u.test(last)
  );
}

export function normalizeAddress(address: string): string {
  const plain = address.trim().toLowerCase();
  return plain.replace(/(?<=@)[^@]*$/, plainDomain);
}

export function addressDomain(address: string): string {
  return address.includes('@') ? address.slice(address.lastIndexOf('@') + 1).toLowerCase() : '';
}

const MACHINE =
  /^(?:no[-_.]?reply|do[-_.]?not[-_.]?reply|mailer-daemon|postmaster|bounces?|notifications?|alerts?|newsletter)(?:[-_.+]|$)/i;

/** Whether it is one of the addresses that machines send from. */
export function isAutomatedAddress(address: string): boolean {
  return MACHINE.test(address.slice(0, address.lastIndexOf('@')));
}

/** What a card says of those to whom the owner hasn't written, or not from that account. */
export const notesOnStrangers = (recipients: string[], known: MailAddress[], from = ''): string[] =>
  recipients
    .filter((address) => !known.some((one) => one.address === address))
    .map((address) =>
      from
        ? `You have never started an email to ${address} from ${from}.`
        : `${address} is a new address: you have never started an email to it.`,
    );

/** `Sam <sam@example.com>`, or the address alone. */
export function formatAddress({ name, address }: MailAddress): string {
  const shown = cleanDisplayName(name);
  return shown && shown.toLowerCase() !== address ? `${shown} <${address}>` : address;
}

export function formatAddressList(list: MailAddress[]): string {
  return list.map(formatAddress).join(', ');
}

/** Each address once, with the first name that came with it. */
export function uniqueAddresses(list: MailAddress[]): MailAddress[] {
  const names = new Map<string, string>();
  for (const entry of list) {
    const address = normalizeAddress(entry.address);
    names.set(address, names.get(address) || entry.name);
  }
  return [...names].map(([address, name]) => ({ name, address }));
}

/** The usable ones among the addresses that a mail's headers name. */
export function cleanAddressList(list: { name?: string; address?: string }[]): MailAddress[] {
  return uniqueAddresses(
    list
      .map(({ name, address }) => ({
        name: cleanDisplayName(name ?? ''),
        address: normalizeAddress(address ?? ''),
      }))
      .filter(({ address }) => isEmailAddress(address)),
  );
}

/** Reads addresses as people write them: `Sam <sam@example.com>, "Rivers, Kim" <kim@example.com>`. */
export function parseAddressList(input: string | string[]): AddressList {
  const addresses = new Map<string, MailAddress>();
  const invalid: string[] = [];
  for (const entry of [input].flat().flatMap((text) => splitAddressList(seenText(text)))) {
    const { name, address } = parseEntry(entry);
    if (!isEmailAddress(address)) invalid.push(entry.slice(0, 80));
    else if (!addresses.has(address)) addresses.set(address, { name: cleanDisplayName(name), address });
  }
  return { addresses: [...addresses.values()], invalid };
}

function parseEntry(entry: string): MailAddress {
  const [, name = '', inBrackets] = /^(.*)<([^<>]*)>$/s.exec(entry) ?? [];
  const address = inBrackets ?? entry.replace(/\([^()]*\)$/, '');
  return {
    name: name.trim().replace(/^"(.*)"$/s, '$1'),
    address: normalizeAddress(address.trim().replace(/^mailto:/i, '')),
  };
}

/** Commas, semicolons and line breaks part the entries, but not inside quotes or angle brackets. */
function splitAddressList(text: string): string[] {
  const entries = [''];
  let isQuoted = false;
  let depth = 0;
  for (const character of text) {
    if (character === '"') isQuoted = !isQuoted;
    else if (!isQuoted && character === '<') depth += 1;
    else if (!isQuoted && character === '>') depth = Math.max(0, depth - 1);

    if (!isQuoted && depth === 0 && /[,;\n]/.test(character)) entries.push('');
    else entries[entries.length - 1] += character;
  }
  return entries.map((entry) => entry.trim()).filter(Boolean);
}

export function cleanDisplayName(text: string): string {
  return clipLine(text.replace(/[<>"\\]+/g, ' '), 80);
}

/** Anybody can call themselves "Mum", so their address stands with the name: its end, since that tells whose it is. */
export const namedWithAddress = (name: string, address: string | null): string =>
  !address || address === name
    ? name
    : `${truncate(name, 40)} (${address.length > 60 ? `…${address.slice(-59)}` : address})`;
