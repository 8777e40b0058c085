// What the owner's own mail servers found out about who sent a mail: "mx.home.example; spf=pass smtp.mailfrom=post.example; dmarc=pass".
// Anybody can send one in another's name, whose site may not have said what is to become of such mails.

import { siteOfHost } from '../../../foundation/text/sites.ts';

/**
 * Whether they looked, and found nothing that shows that it is from there. Many servers write nothing down, and some say nothing of
 * mails within their own house, so no word of it means no harm.
 */
export function failsChecks(results: string[], address = ''): boolean {
  const checks = results.map(checksIn);
  if (checks.flat().some((check) => isCheck(check, 'dmarc', 'fail'))) return true;
  // Below those of the owner's server may stand what the sender wrote. It takes out only what has its own name.
  const [first = ''] = checks.map(([server = '']) => nameOf(server));
  const own = checks.filter(([server = ''], at) => at === 0 || (first && nameOf(server) === first)).flat();
  const said = (method: string) => own.filter((check) => isCheck(check, method));
  const site = siteOfHost(address.replace(/.*@/, ''));
  const [dmarc = ''] = said('dmarc');
  const [spf] = said('spf');
  if (!spf || isCheck(dmarc, 'dmarc', 'pass')) return false;
  return ![spf, ...said('dkim')].some((check) => /^\w+=pass\b/.test(check) && siteBehind(check) === site);
}

/** Without remarks, and with nothing in a sender's quotes that could begin another check. */
const checksIn = (result: string): string[] =>
  result
    .toLowerCase()
    .replace(/"(?:[^"\\]|\\.)*(?:"|$)/g, (quote) => quote.replace(/["\\;()\s]/g, ''))
    .replace(/\([^()]*\)/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/ ?= ?/g, '=')
    .split(';')
    .map((check) => check.trim());

const isCheck = (check: string, method: string, result = '\\w+'): boolean =>
  new RegExp(`^${method}=${result}\\b`).test(check);

/** "mx.home.example 1"; some servers leave their name out, and begin with a check. */
const nameOf = (server: string): string => (server.includes('=') ? '' : server.replace(/\s.*/s, ''));

/** For whom a check passed: "smtp.mailfrom=bounces@post.example", "header.d=post.example" */
const siteBehind = (check: string): string =>
  siteOfHost((/\b(?:smtp\.mail(?:from)?|header\.[di])=(\S+)/.exec(check)?.[1] ?? '').replace(/.*@/, ''));
