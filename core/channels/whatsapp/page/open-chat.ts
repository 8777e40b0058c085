// Finding the one chat that has a name, and making sure that it is the one that opened.

import { cleanLine, defang, named, normalName, sameLetters, sameName } from '../chat-text.ts';
import { changed, type OnName, WhatsAppError } from '../whatsapp-types.ts';
import type { ListRow } from './page-scripts.ts';
import { SELECTORS, STATUS_LINE } from './selectors.ts';
import type { WhatsAppPage } from './whatsapp-page.ts';

const SEARCH_KEYS = ['Control+Alt+/', 'Meta+Control+/'];

export async function listRows(page: WhatsAppPage, search = false) {
  const list = await page.run('rows', { search });
  if (!list) throw changed(SELECTORS.chatList.what);
  return { ...list, rows: list.rows.filter(({ inMessages }) => !inMessages) };
}

/** From the plain list. Answers the chat's name as the page shows it. Only one that no other has will do `toWrite`. */
export async function openChat(
  page: WhatsAppPage,
  chat: string,
  onName: OnName,
  toWrite = false,
): Promise<string> {
  const name = normalName(chat);
  const { matches, inSearch } = await findRows(page, name, toWrite);
  if (matches.length > 1) throw ambiguous(name, matches);

  // A message that arrives moves the rows, so they are read once more just before the click.
  const { rows } = await listRows(page, inSearch);
  const [row, another] = matching(rows, name);
  if (!row || another) {
    throw new WhatsAppError(
      'failed',
      "The chat list changed while I was choosing, so I didn't open anything.",
    );
  }
  onName(row.name);
  await page.clickRow(row.index);
  const title = await titleOf(page, row, rows);
  onName(title);
  return title;
}

function matching(rows: ListRow[], name: string): ListRow[] {
  const exact = rows.filter((row) => sameName(row.name, name));
  return exact.length > 0 ? exact : rows.filter((row) => sameLetters(row.name, name));
}

/**
 * "Ana ❤️" in the list will do for "Ana" only once the search has shown that nobody is called just that. And a stranger's
 * new group can have the name of a friend who is too far down for the list.
 */
async function findRows(
  page: WhatsAppPage,
  name: string,
  toWrite: boolean,
): Promise<{ matches: ListRow[]; inSearch: boolean }> {
  const { rows } = await page.until(
    page.timeouts.list,
    () => listRows(page),
    ({ candidates }) => candidates,
  );
  const listed = matching(rows, name);
  if (!toWrite && listed.some((row) => sameName(row.name, name))) return { matches: listed, inSearch: false };

  const results = await search(page, name);
  const found = matching(results, name);
  const isExact = found.some((row) => sameName(row.name, name));
  if (isExact || found.length > listed.length) return { matches: found, inSearch: true };
  if (listed.length === 0) throw notFound(name, results);

  await page.backToList();
  const unlisted = found.filter((row) => !listed.some((other) => sameName(other.name, row.name)));
  return { matches: [...listed, ...unlisted], inSearch: false };
}

export async function search(page: WhatsAppPage, name: string): Promise<ListRow[]> {
  await showSearchBox(page);
  await page.clear('searchBox');
  await page.type(name);

  let steady = { names: '', since: performance.now() };
  const look = async () => {
    const { rows } = await listRows(page, true);
    const names = JSON.stringify(rows.map((row) => row.name));
    const isTyped = sameName((await page.run('inputs')).search, name);
    if (!isTyped || names !== steady.names) steady = { names, since: performance.now() };
    return rows;
  };
  return page.until(
    page.timeouts.search,
    look,
    () => performance.now() - steady.since >= page.timeouts.settle,
  );
}

/** In a narrow window the box hides behind a button. Where no way brings it out, the click on it says so. */
async function showSearchBox(page: WhatsAppPage): Promise<void> {
  const isThere = () => page.run('mark', { name: 'searchBox' });
  if (await isThere()) return;
  const ways = [() => page.click('searchOpener'), ...SEARCH_KEYS.map((keys) => () => page.press(keys))];
  for (const way of ways) {
    await Promise.allSettled([way()]);
    if (await page.until(page.timeouts.step, isThere)) return;
  }
}

/** Fails unless the header shows that row's name. It may drop an emoji, but not show the name of another row. */
async function titleOf(page: WhatsAppPage, { name }: ListRow, rows: ListRow[]): Promise<string> {
  const { openChat, settle } = page.timeouts;
  const isAnotherRow = (line: string) => rows.some((row) => sameName(row.name, line));
  let otherSince = Number.POSITIVE_INFINITY;
  const look = async () => {
    const lines = await page.run('header');
    const other = lines.find((line) => !new RegExp(STATUS_LINE, 'i').test(line));
    otherSince = other ? Math.min(otherSince, performance.now()) : Number.POSITIVE_INFINITY;
    if (other && !sameName(other, name) && isAnotherRow(other)) return { other };
    const title = lines.find((line) => sameName(line, name)) ?? lines.find((line) => sameLetters(line, name));
    return { title, other };
  };
  const { title, other } = await page.until(
    openChat,
    look,
    ({ title }) => title || performance.now() - otherSince >= 3 * settle,
  );
  if (title) return title;
  throw new WhatsAppError(
    'failed',
    other
      ? `That opened a chat called ${named(other)} instead of ${named(name)}, so I stopped without reading or writing anything.`
      : `I clicked ${named(name)} but no chat opened, so I stopped.`,
  );
}

function ambiguous(name: string, rows: ListRow[]): WhatsAppError {
  const choices = rows.map(
    (row) => named(row.name) + (row.preview && ` (${defang(cleanLine(row.preview, 60))})`),
  );
  return new WhatsAppError(
    'ambiguous',
    `${rows.length} chats are called ${named(name)}: ${choices.join('; ')}. Ask your owner which one they mean; I can't tell them apart by name.`,
    rows.map((row) => cleanLine(row.name, 80)),
  );
}

function notFound(name: string, results: ListRow[]): WhatsAppError {
  const similar = results.filter((row) => row.name.toLowerCase().includes(name.toLowerCase()));
  const names = [...new Set(similar.map((row) => cleanLine(row.name, 80)))].slice(0, 8);
  const sentence =
    names.length > 0
      ? `No chat is called exactly ${named(name)}. Chats that matched the search: ${names.map((each) => named(each)).join(', ')}. Ask your owner which one they mean, then use its exact name.`
      : `I couldn't find a chat called ${named(name)}. Ask your owner for the name exactly as WhatsApp shows it.`;
  return new WhatsAppError('not_found', sentence, names);
}
