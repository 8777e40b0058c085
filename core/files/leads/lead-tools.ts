// How a project builds a list of businesses and hands it over as a spreadsheet.

import { z } from 'zod';
import { writeWorkbook } from '#platform/file-formats';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { knowsPrivate } from '../../tools/knows-private.ts';
import { isEverybodys } from '../../tools/made-up-addresses.ts';
import { leadsOnFrom } from '../../tools/told-strangers.ts';
import { answered, failed, type Tool, type ToolContext, type ToolProvider } from '../../tools/tool.ts';
import { SitePace } from '../../web/fetching/pace.ts';
import { defineWebTool, type WebServices } from '../../web/web-services.ts';
import { giveFile } from '../attachment-tools.ts';
import type { AttachmentStore } from '../attachments.ts';
import { contactOfSite, listingsIn, placesIn } from './lead-sources.ts';
import { fillGaps, hasGaps, LEAD_COLUMNS, LEAD_FIELDS, type Lead, LeadLists, leadOf } from './leads.ts';

/** OpenStreetMap asks for at most one search a second, from a program that says its name. */
const MAP = {
  gapMs: 1100,
  headers: { 'user-agent': 'Kelvo (a personal assistant)', accept: 'application/json' },
};
/**
 * How many sites are read at the same time, and how many one call of enrich_businesses takes on
 * before it has to be called again.
 */
const SITES = { atOnce: 6, perCall: 60 };

type Context = ToolContext<WebServices>;

export class LeadToolProvider implements ToolProvider, Service {
  readonly sessions: Tool['sessions'] = ['task'];
  readonly #attachments: AttachmentStore;
  readonly #lists: LeadLists;
  /**
   * Built before the constructor's body has set the lists and attachments. That works because the
   * tools reach for them only when they run; sessions is read at once, so it must stay declared
   * above.
   */
  readonly #tools = this.#makeTools();
  /**
   * One pace for the whole provider, so searches of different projects wait for each other, too.
   */
  readonly #mapPace = new SitePace(MAP.gapMs);

  constructor({ store, attachments }: { store: Store; attachments: AttachmentStore }) {
    this.#attachments = attachments;
    this.#lists = new LeadLists(store);
  }

  async toolsFor(): Promise<Tool[]> {
    return this.#tools;
  }

  projectEnded(task: Task): void {
    this.#lists.forget(task);
  }

  clearOutVorl(vorlId: string): void {
    this.#lists.forgetVorl(vorlId);
  }

  #makeTools(): Tool[] {
    const { sessions } = this;
    const searching = { app: 'web', effect: 'read', sessions, activeOnly: true } as const;
    return [
      defineWebTool({
        ...searching,
        name: 'find_businesses',
        description:
          "Find businesses or places on OpenStreetMap and keep them as this project's list. Call it once, with all the kinds.",
        input: z.object({
          kinds: z
            .array(z.string().trim().min(1).max(60))
            .min(1)
            .max(12)
            .describe('Such as ["bakery", "cafe"]'),
          place: z.string().trim().min(1).max(200).describe('A town or district, with its country'),
        }),
        summarize: ({ kinds, place }) => `Find ${kinds.join(', ')} in ${place}`,
        run: ({ kinds, place }, context) => answered(() => this.#find(kinds, place, context)),
      }),
      defineWebTool({
        ...searching,
        name: 'enrich_businesses',
        description:
          "Look on each business's own website for the phone number and email that the list lacks.",
        input: z.object({}),
        summarize: () => 'Look up phone numbers and emails',
        run: (_, context) => answered(() => this.#enrich(context)),
      }),
      defineWebTool({
        ...searching,
        name: 'add_listings',
        description:
          "Add the businesses of a directory page, whose address you already know, to this project's list.",
        input: z.object({ url: z.url() }),
        summarize: ({ url }) => `Add the listings of ${url}`,
        run: ({ url }, context) =>
          answered(() => this.#addListings(url, context), "Couldn't read that page: "),
      }),
      defineWebTool({
        name: 'make_spreadsheet',
        description: "Put this project's list of businesses into the chat as a spreadsheet.",
        input: z.object({ name: z.string().trim().min(1).max(100).describe('Such as "Bakeries in Porto"') }),
        app: 'attachments',
        effect: 'owner',
        sessions,
        activeOnly: true,
        summarize: ({ name }) => `Make the spreadsheet ${name}`,
        run: ({ name }, context) => answered(() => this.#makeSpreadsheet(name, context)),
      }),
    ];
  }

  /**
   * Searches for one kind after another and saves after each, so what was found stays when a later
   * kind fails. A failure becomes a line of the answer instead of ending the call.
   */
  async #find(kinds: string[], place: string, context: Context) {
    if (!context.services.web.searchEnabled()) return failed('Web search is switched off in the settings.');
    const lines: string[] = [];
    // Stays true only if no kind succeeds: when bakery fails and cafe works, the answer tells of
    // both but is no error.
    let isError = true;
    for (const kind of new Set(kinds)) {
      try {
        const found = placesIn(await this.#searchMap(`${kind} in ${place}`, context), kind);
        lines.push(`${kind}: ${found.length} found, ${this.#lists.add(projectOf(context), found)} new.`);
        isError = false;
      } catch (error) {
        // A stopped project must end here, or the loop would report the stop as a failed search
        // and go on to the next kind.
        context.signal.throwIfAborted();
        lines.push(`${kind}: the search failed. ${errorMessage(error)}`);
      }
    }
    return { content: [...lines, this.#standing(context)].join('\n'), isError };
  }

  async #searchMap(q: string, { services, signal }: Context): Promise<unknown[]> {
    await this.#mapPace.takeTurn(signal);
    const query = new URLSearchParams({
      q,
      format: 'jsonv2',
      extratags: '1',
      addressdetails: '1',
      limit: '40',
    });
    const address = `${services.config.webAddresses.places}?${query}`;
    const { status, html } = await services.web.fetchHtml(address, signal, { headers: MAP.headers });
    // Some answers are no list even with a good status, such as a page of HTML or an object with
    // an error. An empty list "[]" passes and counts as nothing found.
    if (status >= 400 || !html.trimStart().startsWith('['))
      throw new Error(`The map gave no places (${status}).`);
    return JSON.parse(html);
  }

  /**
   * Visits the sites of rows that still lack something or hold contacts from elsewhere. The visits
   * change the rows of `leads` in place, so one save at the end keeps them all.
   */
  async #enrich(context: Context): Promise<string> {
    const leads = this.#lists.of(projectOf(context));
    const open = leads.filter((lead) => lead.website && !lead.visited && hasGaps(lead));
    const { store } = context.services;
    const waiting = open.slice(0, SITES.perCall);
    const isOpen = !knowsPrivate(store, context);
    // Counted now, because the visitors empty `waiting` as they go.
    const looked = waiting.length;
    let unread = 0;
    // Several visitors take from one queue. Taking a row has no wait in it, so no two of them get
    // the same one.
    const visitor = async () => {
      for (let lead = waiting.shift(); lead && !context.signal.aborted; lead = waiting.shift()) {
        // Once the project knows something private, only sites that isEverybodys accepts are
        // asked. The others count as unread.
        if (isOpen || isEverybodys(siteOfLead(lead))) await visit(lead, context).catch(() => unread++);
        else unread++;
        // Also set after a failure, so the next call goes on to other sites instead of trying this
        // one again.
        lead.visited = true;
      }
    };
    await Promise.all(Array.from({ length: SITES.atOnce }, visitor));
    // If the project was stopped meanwhile, projectOf throws before anything is saved, marks
    // included.
    this.#lists.save(projectOf(context), leads);
    // With 75 open sites, the first call looks at 60 and says that 15 are left.
    const more = open.length > looked ? ` ${open.length - looked} sites are left: call it again.` : '';
    return `Looked at ${looked} sites; ${unread} couldn't be read.${more} ${this.#standing(context)}`;
  }

  async #addListings(address: string, context: Context) {
    const { html, url } = await readSite(address, context);
    const found = listingsIn(html, url);
    if (found.length === 0) return failed('That page lists no businesses that can be read.');
    // The add comes before #standing in the sentence and so runs first, which lets the totals
    // include the new rows.
    return `${found.length} found, ${this.#lists.add(projectOf(context), found)} new. ${this.#standing(context)}`;
  }

  async #makeSpreadsheet(title: string, context: Context) {
    const leads = this.#lists.of(projectOf(context));
    if (leads.length === 0) return failed('The list is empty. Fill it with find_businesses first.');
    // Cells follow LEAD_FIELDS and titles follow LEAD_COLUMNS, from which the fields are taken, so
    // both keep the same order.
    const rows = leads.map((lead) => LEAD_FIELDS.map((field) => lead[field] || 'Not listed'));
    const bytes = await writeWorkbook(Object.values(LEAD_COLUMNS), rows);
    // "Porto/Gaia.xlsx" loses its ending, then its slash, and becomes "Porto-Gaia.xlsx", with the
    // ending there just once.
    const name = `${title.replace(/\.(?:xlsx?|csv)$/i, '').replace(/[/\\]/g, '-')}.xlsx`;
    return `${await giveFile(this.#attachments, context, { name, bytes })} ${this.#standing(context)}`;
  }

  /**
   * Reads the list from the store again, so call it after saving.
   */
  #standing(context: Context): string {
    const leads = this.#lists.of(projectOf(context));
    const having = (field: keyof Lead) => leads.filter((lead) => lead[field]).length;
    return `The list has ${leads.length}: ${having('phone')} with a phone, ${having('email')} with an email.`;
  }
}

const siteOfLead = ({ website }: Lead): string => (website.includes('://') ? website : `https://${website}`);

/** Looks at the front page of its site, then at its contact page. */
async function visit(lead: Lead, context: Context): Promise<void> {
  // A site that another source named may belong to somebody else. It may fill empty fields, but
  // not replace what is there.
  const isOwnSite = !lead.filled?.includes('website');
  const takeFrom = async (address: string) => {
    const { html, url } = await readSite(address, context);
    const { contactPage, ...contact } = contactOfSite(html, url);
    fillGaps(lead, leadOf({ ...contact, source: url }), isOwnSite);
    return contactPage;
  };
  const contactPage = await takeFrom(siteOfLead(lead));
  // Skipped when the front page settled both phone and email. If this page fails, the site counts
  // as unread, though the row keeps what the front page gave.
  if (contactPage && hasGaps(lead)) await takeFrom(contactPage);
}

async function readSite(address: string, context: Context) {
  const { services, signal } = context;
  const page = await services.web.fetchHtml(address, signal, { mayLead: leadsOnFrom(address, context) });
  // Without this, the text of an error page would be searched for contacts as if it were the
  // business's own.
  if (page.status >= 400) throw new Error(`The site answered ${page.status}.`);
  return page;
}

/** A project that was stopped keeps no more rows. */
function projectOf({ task, signal }: Context): Task {
  // Checked at each use of the list, since the project may have been stopped during the wait
  // before it.
  signal.throwIfAborted();
  if (!task) throw new Error('A list of businesses is made in a project.');
  return task;
}
