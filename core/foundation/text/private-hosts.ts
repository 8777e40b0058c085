// Which hosts belong to a private network, going by their name or number alone.

const LOCAL_ENDINGS = /(?:^|\.)(?:localhost|local|internal|lan|home|home\.arpa|fritz\.box)$/;

export function isPrivateHostname(host: string): boolean {
  const name = plainHost(host);
  if (!name) return true;
  if (name.includes(':')) return isPrivateIPv6(wordsOf(name));
  if (/^[\d.]+$/.test(name)) return isPrivateIPv4(name.split('.').map(Number));
  return !name.includes('.') || LOCAL_ENDINGS.test(name);
}

/** As a browser reads it, which knows many ways to write a number; "" for what is no host. */
function plainHost(host: string): string {
  const bare = host.trim().replace(/^\[|\]$/g, '');
  const read = URL.parse(
    bare.includes(':') ? `http://[${bare}]` : `http://${bare.replace(/(?<!\.)\.+$/, '')}`,
  );
  return read?.hostname.replace(/^\[|\]$/g, '') ?? '';
}

function isPrivateIPv4([a = 0, b = 0, c = 0]: number[]): boolean {
  return (
    [0, 10, 127].includes(a) ||
    a >= 224 ||
    (a === 100 && b >= 64 && b < 128) ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b < 32) ||
    (a === 192 && (b === 168 || (b === 0 && c === 0))) ||
    (a === 198 && (b === 18 || b === 19))
  );
}

/** Public are 2000::/3 and the ranges that stand for a public IPv4 address. */
function isPrivateIPv6(words: number[]): boolean {
  const [a = 0, b = 0, c = 0] = words;
  const prefix = words.slice(0, 6).join(':');
  if (prefix === MAPPED_IPV4 || prefix === TRANSLATED_IPV4) return isPrivateIPv4(bytesOf(words.slice(6)));
  if (a === 0x2002) return isPrivateIPv4(bytesOf([b, c]));
  const isTunnelOrExample = a === 0x2001 && (b === 0 || b === 0xdb8);
  return a < 0x2000 || a > 0x3fff || isTunnelOrExample;
}

const MAPPED_IPV4 = [0, 0, 0, 0, 0, 0xffff].join(':');
const TRANSLATED_IPV4 = [0x64, 0xff9b, 0, 0, 0, 0].join(':');

/** The eight words of an address, in which "::" stands for as many zeros as are missing. */
function wordsOf(address: string): number[] {
  const [start = [], end = []] = address
    .split('::')
    .map((part) => (part ? part.split(':').map((word) => Number.parseInt(word, 16)) : []));
  return [...start, ...Array(8 - start.length - end.length).fill(0), ...end];
}

function bytesOf(words: number[]): number[] {
  return words.flatMap((word) => [word >> 8, word & 0xff]);
}
