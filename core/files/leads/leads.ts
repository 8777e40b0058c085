// The businesses that a project has found so far. They are kept outside the brain, which would mistype them.

import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, domainOf, truncate, wordsOf } from '../../foundation/text/text.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';

/** The fields of a row under their titles, in the order of the spreadsheet. */
export const LEAD_COLUMNS = {
  name: 'Name',
  kind: 'Kind',
  address: 'Address',
  phone: 'Phone',
  email: 'Email',
  website: 'Website',
  source: 'Source',
} as const;

export type LeadField = keyof typeof LEAD_COLUMNS;
export const LEAD_FIELDS = Object.keys(LEAD_COLUMNS) as LeadField[];

/** "" for what no source shows. What is `filled` is from elsewhere than the row itself. */
export type Lead = Record<LeadField, string> & { visited?: boolean; filled?: LeadField[] };

export const MOST_LEADS = 500;

/** A row from whatever a source gave. */
export function leadOf(facts: Partial<Record<LeadField, unknown>>): Lead {
  const clean = (value: unknown) =>
    typeof value === 'string'
      ? truncate(collapseSpaces(value.toWellFormed()).replace(/\p{Cc}/gu, ''), 300)
      : '';
  return Object.fromEntries(LEAD_FIELDS.map((field) => [field, clean(facts[field])])) as Record<
    LeadField,
    string
  >;
}

export class LeadLists {
  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  of(task: Task): Lead[] {
    return this.#store.getKvList(keyOf(task));
  }

  save(task: Task, leads: Lead[]): void {
    this.#store.setKvJson(keyOf(task), leads);
  }

  /** Each place once: what is found again only fills the gaps of its row. Answers how many are new. */
  add(task: Task, found: Lead[]): number {
    const leads = this.of(task);
    const before = leads.length;
    for (const lead of found.filter(({ name }) => name)) {
      const known = leads.find((other) => isSamePlace(lead, other));
      if (known) fillGaps(known, lead);
      else if (leads.length < MOST_LEADS) leads.push(lead);
    }
    this.save(task, leads);
    return leads.length - before;
  }

  forget(task: Task): void {
    this.#store.deleteKv(keyOf(task));
  }

  forgetVorl(vorlId: string): void {
    for (const { key } of this.#store.listKv(`leads.${vorlId}.`)) this.#store.deleteKv(key);
  }
}

/** Whether its site could tell more. */
export const hasGaps = ({ phone, email, filled = [] }: Lead): boolean =>
  !phone || !email || filled.length > 0;

/**
 * A stranger's page may give the same clinic another number, or name another site as theirs. So it only fills gaps, which the clinic's
 * own site may fill better, and stands there as a source, too.
 */
export function fillGaps(known: Lead, lead: Lead, isOwnSite = false): void {
  const { filled = [] } = known;
  const isOpen = (field: LeadField) => !known[field] || (isOwnSite && filled.includes(field));
  const gaps = LEAD_FIELDS.filter((field) => lead[field] && isOpen(field));
  for (const field of gaps) known[field] = lead[field];
  known.filled = isOwnSite ? filled.filter((field) => !gaps.includes(field)) : [...filled, ...gaps];
  if (gaps.length > 0 && !known.source.includes(lead.source)) known.source += ` ${lead.source}`;
}

const keyOf = ({ vorlId, id }: Task) => `leads.${vorlId}.${id}`;

/** Two branches of a chain share their name and site, but not their street. */
function isSamePlace(a: Lead, b: Lead): boolean {
  if (a.name.toLowerCase() !== b.name.toLowerCase()) return false;
  const street = ({ address }: Lead) =>
    wordsOf(address.split(',')[0] ?? '')
      .sort()
      .join(' ');
  const number = ({ phone }: Lead) => phone.replace(/\D/g, '').slice(-8);
  if (a.address && b.address) return street(a) === street(b);
  if (a.phone && b.phone) return number(a) === number(b);
  return !a.website || !b.website || domainOf(a.website) === domainOf(b.website);
}
