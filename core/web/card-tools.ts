// How a vorl shows what it found on the web: products, pages and pictures on cards in the chat.

import { z } from 'zod';
import { fenced } from '../foundation/text/text.ts';
import type { CardsData, PictureItem, ProductItem } from '../foundation/vocabulary/cards/found-cards.ts';
import type { Region } from '../foundation/vocabulary/region.ts';
import { knowsPrivate } from '../tools/knows-private.ts';
import { foundAddresses, isEverybodys, sitesShown } from '../tools/made-up-addresses.ts';
import { carriesPrivate } from '../tools/private-words.ts';
import { leadsOnFrom } from '../tools/told-strangers.ts';
import { answered, type ToolContext } from '../tools/tool.ts';
import { pictureSearch, readPictures } from './search/picture-search.ts';
import { formatPrice, productsIn } from './search/products.ts';
import { defineWebTool, type WebServices } from './web-services.ts';
import { resultsText, searchFor } from './web-tools.ts';

/**
 * Bounds both what show_products accepts and what find_products keeps of its finds; find_images
 * has its own bound in its input.
 */
const MOST_CARDS = 8;
/**
 * Counted for each opened page, not for each site. With three pages that have plenty to offer, the
 * eight cards are filled 3 + 3 + 2, in the order of the search results.
 */
const MOST_PER_SHOP = 3;
const SHOPS_ASKED = 10;
/** A shop that takes longer is left out. */
const SHOP_MS = 10_000;
const NOTHING_FITS =
  'None of these pages tells a price that fits. Show with show_products what is worth opening, or search again.';
const LOOKS_INSIDE =
  'The shops below were not opened, since you know private things. A new project (start_task, or delegate in a project) can ' +
  'look there, and shows them cards with prices and pictures.';

/**
 * The brain picks the pages here, so an item is never dropped: a page that can't be read still
 * gets a card with the given title and note. Each page is opened once more to read picture, price
 * and shop from it.
 */
export const showProducts = defineWebTool({
  name: 'show_products',
  description:
    'Show them pages that you found as cards, with picture, price and shop where the page tells them: products, or ' +
    'anything worth opening.',
  input: z.object({
    heading: z.string().trim().min(1).max(200).describe('A few words above the cards, said to them'),
    items: z
      .array(
        z.object({
          url: z.url({ protocol: /^https?$/ }),
          title: z.string().trim().min(1).max(140),
          note: z.string().trim().max(200).optional().describe('What you have to say about it'),
        }),
      )
      .min(1)
      .max(MOST_CARDS),
  }),
  app: 'web',
  effect: 'read',
  sessions: ['conversation', 'task'],
  summarize: ({ heading }) => `Show cards: ${heading}`,
  run: ({ heading, items: wanted }, context) =>
    answered(async () => {
      const { store } = context.services;
      const leadsTo = foundAddresses(store, context.task);
      const items = await Promise.all(
        wanted.map(async ({ url, title, note = null }) => {
          // An address that itself carries something private is not fetched, since the request
          // alone would hand it over. Its card is then built from the address, as for a page that
          // gave nothing.
          const tells = carriesPrivate(store, { url }, { ...context, isOpened: true });
          const found = tells ? [] : await productsAt(context, url);
          // A page of many products is a page to open, none of them in particular.
          const [item] = found.length === 1 ? found : productsIn('', url);
          // The page's own title wins over the brain's, unless it is missing or empty. The link
          // has to be set before withoutSigns, which derives the named site and its decisions from
          // it.
          const shown = { ...(item as ProductItem), url: leadsTo(url), title: item?.title || title, note };
          return withoutSigns(context, shown);
        }),
      );
      // Judged after withoutSigns, so a picture that was taken away no longer counts. One item
      // with a price or a picture is enough to lay out all of them as products.
      const layout = items.some(({ price, image }) => price !== null || image) ? 'products' : 'links';
      return show(context, heading, { layout, items });
    }, "Couldn't show them: "),
});

const productWish = z.object({
  query: z.string().trim().min(1).max(200),
  condition: z.enum(['any', 'new', 'used']).default('any').describe('used = second-hand'),
  max_price: z.number().positive().optional(),
  min_price: z.number().positive().optional(),
  near: z.string().trim().max(80).default('').describe('Their town, for things to collect'),
  must_have: z.array(z.string().trim().min(1).max(60)).max(5).default([]),
});
/**
 * The type after parsing: condition, near and must_have are filled by their defaults, while the
 * two prices may still be undefined.
 */
type ProductWish = z.output<typeof productWish>;

/**
 * Searches the web, opens the pages found, keeps the products that fit the wish and shows the
 * first of them. When none fits, no card is posted and the brain gets the search results as text
 * to go on with.
 */
export const findProducts = defineWebTool({
  name: 'find_products',
  description:
    'Find products to buy online, new or second-hand, and show them as cards. Give a short search, and their budget and ' +
    "town when they said them. You can't buy anything or write to sellers.",
  input: productWish,
  app: 'web',
  effect: 'read',
  sessions: ['conversation', 'task'],
  summarize: ({ query }) => `Find products: ${query}`,
  run: (wish, context) =>
    answered(async () => {
      const { query, condition, near, must_have: musts } = wish;
      // For "road bike" with must_have "carbon" near "Lisbon" this gives "road bike carbon
      // Lisbon". The must_have words only steer the search; fits doesn't hold them against the
      // products.
      const words = [query, ...musts, near].join(' ').trim();
      const wanted = `${words} ${condition === 'used' ? 'second hand' : 'buy'}`;
      const results = await searchFor(context.services, wanted, SHOPS_ASKED, context.signal);
      const found = results.map(({ url }) => url);
      // Which shops are opened, and when, would tell them of it.
      const isOpen = !knowsPrivate(context.services.store, context);
      const pages = isOpen ? found : found.filter(isEverybodys);
      // Pages load side by side but keep the order of the results. A shop that fails gives an
      // empty list, so it can't bring down the others.
      const shops = await Promise.all(pages.map((url) => productsAt(context, url)));

      const region = context.services.owners.region();
      // Filtering comes before the cut, so products that don't fit use up none of a shop's three
      // places.
      const fitting = shops.flatMap((found) =>
        found
          .filter((item) => fits(item, wish, region))
          .slice(0, MOST_PER_SHOP)
          .map((item) => withoutSigns(context, item)),
      );
      const unseen = condition === 'used' ? marketplaceNotes(context) : '';
      // Fewer pages than finds means that some were held back for privacy. Then the brain hears of
      // a way to look inside, rather than that nothing fits.
      const hint = pages.length < found.length ? LOOKS_INSIDE : NOTHING_FITS;
      if (fitting.length === 0) return `${hint}\n\n${resultsText(results, words, context)}${unseen}`;
      const items = fitting.slice(0, MOST_CARDS);
      const shown = show(context, `Found for “${query}”`, {
        layout: 'products',
        query,
        asked: inWords(wish, region),
        items,
      });
      return shown + unseen;
    }, "Couldn't look for products: "),
});

export const findImages = defineWebTool({
  name: 'find_images',
  description: 'Show free-to-use pictures from the web in the chat. Give a short search.',
  input: z.object({
    query: z.string().trim().min(1).max(200),
    count: z.int().min(1).max(12).default(6),
  }),
  app: 'web',
  effect: 'read',
  sessions: ['conversation', 'task'],
  summarize: ({ query }) => `Find pictures of “${query}”`,
  run: ({ query, count }, context) =>
    answered(async () => {
      const { services, signal } = context;
      const address = pictureSearch(services.config.webAddresses.pictures, query, count);
      const headers = { accept: 'application/json' };
      const { status, html } = await services.web.fetchHtml(address, signal, { headers });
      if (status !== 200) throw new Error(`The library answered ${status}.`);
      // Holds the number of cards to the count asked for, however many the answer contains.
      const items = readPictures(html).slice(0, count);
      if (items.length === 0) return 'No pictures found. Try other words.';
      return show(context, `Pictures of “${query}”`, { layout: 'images', query, items }) + NAMES_MAKER;
    }, "Couldn't look for pictures: "),
});

/**
 * Declared below its use in findImages, which works because run reads it only when called, after
 * the module has loaded.
 */
const NAMES_MAKER = '\nWhoever uses one names its maker and licence, but for CC0 and the public domain.';

/**
 * What a card loads by itself tells a stranger's site which one is shown: whoever knows private things shows no picture from
 * there. It names the site that its link leads to, which may have sent only the vorl on to a shop.
 */
function withoutSigns({ services, task }: ToolContext<WebServices>, item: ProductItem): ProductItem {
  const isOpen = !knowsPrivate(services.store, { task });
  const shown = (address: string | null) => (address && (isOpen || isEverybodys(address)) ? address : null);
  // Taken from the link, not from what the page says of itself.
  const source = sitesShown(item.url);
  // A stranger's shop would say that it is a known one, and that everybody likes it.
  const praise = isEverybodys(item.url) ? {} : { seller: null, rating: null, reviews: null };
  // The order matters: praise and what follows it overwrite the item's own values. For a site that
  // is everybody's, praise is empty and the seller and ratings stay.
  return { ...item, ...praise, source, image: shown(item.image), favicon: shown(item.favicon) };
}

/** Puts the cards into the chat, and tells the brain what is on them. */
function show(
  { services, vorl, task, ownerMessage }: ToolContext<WebServices>,
  heading: string,
  data: CardsData,
): string {
  services.writing.postMessage({
    vorlId: vorl.id,
    kind: 'cards',
    text: heading,
    data: { ...data },
    taskId: task?.id,
    channel: ownerMessage?.channel,
  });
  // The layout decides which kind of item the data holds, and so which line describes it.
  const lines = data.layout === 'images' ? data.items.map(pictureLine) : data.items.map(productLine);
  return `They see these cards now:\n${fenced('cards', lines.join('\n'))}`;
}

/** Tells the brain where else second-hand things are, out of a search's sight. Whether they are signed in there is nobody's business. */
const marketplaceNotes = ({ services }: ToolContext<WebServices>): string =>
  services.signIns
    .marketplaces()
    .map(
      ({ name, domain }) =>
        `\n\n${name} wasn't searched: a project can look there, if they sign in at ${domain}.`,
    )
    .join('');

/** None from a shop that doesn't answer, or not in time. */
async function productsAt(context: ToolContext<WebServices>, address: string): Promise<ProductItem[]> {
  const { services, signal } = context;
  try {
    // Ends at whichever comes first: the caller's cancelling or the shop's ten seconds.
    const soon = AbortSignal.any([signal, AbortSignal.timeout(SHOP_MS)]);
    const { url, status, html } = await services.web.fetchHtml(address, soon, {
      mayLead: leadsOnFrom(address, context),
    });
    // Read against the address that came back with the answer, which may differ from the one asked
    // for.
    return status < 400 ? productsIn(html, url, services.owners.region()?.locale) : [];
  } catch {
    // Only the caller's own signal is asked. Cancelling therefore ends the whole tool, while a
    // timeout or a failed request falls through to the empty list.
    signal.throwIfAborted();
    return [];
  }
}

/** A budget is in the owner's own money, so it can't be held against prices in another. */
function fits(
  { price, currency, condition, availability }: ProductItem,
  { condition: wanted, min_price: least = 0, max_price: most = Number.POSITIVE_INFINITY }: ProductWish,
  region: Region | null,
): boolean {
  // Applies without a budget, too: a product with no known price never gets a card from
  // find_products.
  if (price === null || availability === 'out_of_stock') return false;
  // An unknown condition passes here and below, as many pages don't tell it. Known ones are
  // strict: "new" takes only new, "used" takes everything but new.
  if (wanted === 'new' && condition !== null && condition !== 'new') return false;
  if (wanted === 'used' && condition === 'new') return false;
  const hasBudget = least > 0 || most < Number.POSITIVE_INFINITY;
  // Counts as other money only when both currencies are known; a price without a currency is taken
  // to be in the owner's.
  const isOtherMoney = currency !== null && region !== null && currency !== region.currency;
  // Both ends are included: with 100 to 500, a price of 500 fits and 501 doesn't. A price of 300
  // in other money fails as well, but would pass if no budget were given.
  return !hasBudget || (!isOtherMoney && price >= least && price <= most);
}

/** "Second-hand road bike, up to €500, near Lisbon" */
function inWords(wish: ProductWish, region: Region | null): string {
  // Falls back to the bare number when formatPrice gives nothing.
  const money = (amount: number) =>
    formatPrice(amount, region?.currency ?? null, region?.locale) ?? String(amount);
  const kind = { any: '', new: 'New ', used: 'Second-hand ' }[wish.condition];
  // Parts that weren't given are undefined or empty and drop out before joining, so no stray
  // commas remain.
  return [
    kind + wish.query,
    ...wish.must_have,
    wish.min_price && `from ${money(wish.min_price)}`,
    wish.max_price && `up to ${money(wish.max_price)}`,
    wish.near && `near ${wish.near}`,
  ]
    .filter(Boolean)
    .join(', ');
}

/**
 * Prefers the price as text over the bare number, and turns "out_of_stock" into "out of stock".
 * Unknown facts are left out instead of being shown as null.
 */
function productLine({ title, priceText, price, condition, availability, source, url }: ProductItem): string {
  const facts = [title, priceText ?? price, condition, availability?.replaceAll('_', ' '), source, url];
  return `- ${facts.filter(Boolean).join(' · ')}`;
}

function pictureLine({ title, creator, license, source, url }: PictureItem): string {
  return `- ${[title, creator && `by ${creator}`, license, source, url].filter(Boolean).join(' · ')}`;
}
