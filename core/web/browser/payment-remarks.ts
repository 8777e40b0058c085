// What Kelvo itself says on a card that pays: that a sum is missing, and whose account the money goes to.

import { bankAccountsIn } from '../../foundation/text/sensitive-data.ts';
import { domainOf } from '../../foundation/text/text.ts';
import { readsWithAccount } from '../../tools/bank-accounts-read.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import type { Read } from '../../tools/what-was-read.ts';
import { isSum } from './click-effects.ts';
import { PRICE } from './prices.ts';

const MOST_ORIGINS = 3;

interface Payment {
  page: string;
  /** All that stands in fields there, or did: "IBAN: …" */
  filledIn: string;
  says: string[];
}

export function paymentRemarks(context: DescribeContext, { page, filledIn, says }: Payment): string {
  const hasSum =
    says.some((line) => PRICE.test(line)) ||
    filledIn.split('\n').some((line) => PRICE.test(line) || (isSum(line) && /\d/.test(line)));
  const origins = [...new Set(bankAccountsIn(filledIn))].flatMap((account) =>
    originOf(context, account, page),
  );
  const remarks = [...(hasSum ? [] : ["This page doesn't say how much is paid."]), ...origins];
  return remarks.length > 0 ? `${remarks.join('\n')}\n\n` : '';
}

/** Nothing where the owner wrote it, or the site offered it to choose. */
function originOf(context: DescribeContext, account: string, page: string): string[] {
  const reads = readsWithAccount(context.services.store, account, { ownerMessage: null, ...context });
  if (!reads) return [];
  const holds = (text: string) => bankAccountsIn(text).includes(account);
  const isFromHere = ({ hosts }: Read) => hosts.includes(domainOf(page));
  const others = reads.filter((read) => read.author && !isFromHere(read));
  const origins = [
    ...new Set(
      others.map(({ hosts: [from], author }) => from ?? (author === 'letter' ? 'a message' : `a ${author}`)),
    ),
  ];
  if (origins.length > 0)
    return [`The account ${account}… comes from ${origins.slice(0, MOST_ORIGINS).join(' and ')}.`];
  const isOffered = reads.some(
    (read) => isFromHere(read) && read.text.match(/\(one of: .*?\)/g)?.some(holds),
  );
  return isOffered ? [] : [`Nobody wrote you the account ${account}….`];
}
