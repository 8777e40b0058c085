import { clipLine, stripInvisible } from './plain-lines.ts';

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

function normalizeAddress(address: string): string {
  return address.trim().toLowerCase();
}

/** Reads addresses as people write them: `Sam <sam@example.com>, "Rivers, Kim" <kim@example.com>`. */
export function parseAddressList(input: string | string[]): AddressList {
  const addresses = new Map<string, MailAddress>();
  const invalid: string[] = [];
  for (const entry of [input].flat().flatMap((text) => splitAddressList(stripInvisible(text)))) {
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

function cleanDisplayName(text: string): string {
  return clipLine(text.replace(/[<>"\\]+/g, ' '), 80);
}
