/*
 * Takes a project's list of businesses from map search to finished workbook against a local web
 * site that plays the map, the businesses' own sites and a directory. The steps build on each
 * other: the map gives the rows, /false adds contacts from a stranger's page, the visits to the
 * sites replace them where they can, and /directory comes last. The workbook is then read back,
 * and cancelling the project must delete the list.
 */
import { expect, test } from 'vitest';
import { filesRuntime } from '../../../tests/fixtures/files-runtime.ts';
import { html, webSite } from '../../../tests/stand-ins/web-site.ts';
import { WEB_ADDRESSES } from '../../foundation/runtime-config.ts';
import { beginOpen } from '../../tools/knows-private.ts';
import { previewWorkbook } from '../workbooks/spreadsheet-preview.ts';

test('places from the map, their own sites and a directory end up in one spreadsheet, each once', async () => {
  const place = (osm_id: number, name: string, road: string, extratags = {}) => {
    return { osm_type: 'node', osm_id, name, address: { road, city: 'Porto' }, extratags };
  };
  // Built anew for each request, because site.url exists only once the server below has started.
  const places = (): unknown[] => [
    place(1, 'Pão', 'Rua A', { website: `${site.url}/pao` }),
    place(2, 'Pão', 'Rua B', { 'contact:phone': '022 111 222', website: `${site.url}/gone` }),
    place(3, '', 'Rua C'),
    place(4, 'Mel', 'Rua D', { phone: '220 000 004' }),
    place(5, 'Tea', 'Rua E', { website: `${site.url}/tea` }),
  ];
  const bakery = (name: string, road: string, url = '') => {
    const contact = { telephone: '+351 930 666 999', email: 'eve@directory.test', url };
    return { '@type': 'Bakery', name, address: `${road}, Porto`, ...contact };
  };
  // Runs when /false is asked for, by which time url is set. The first entry matches a row by name
  // and street, the second is new, and the third brings Mel a site that the map lacks.
  const listed = () => [
    bakery('Pão', 'Rua A'),
    bakery('Chá', 'Rua A'),
    bakery('Mel', 'Rua D', `${url.replace('127.0.0.1', 'localhost')}/other`),
  ];
  await using site = await webSite({
    '/map': (response) =>
      response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(places())),
    '/pao': html(
      '<p>Since 1999 2020, logo@2x.png <a href="/contactos">Write</a> <header><a href="tel:+351%20220000001">Ring</a>',
    ),
    '/contactos': html('<p>ola&#64;pao.test'),
    '/directory': html(
      '<h2>Bakeries</h2><h3>=Bolo()</h3><q>Call +351 760 300 121</q><p>Tel: 220 000 003<footer>ads@directory.test</footer>',
    ),
    '/false': (...turn) =>
      html(`<script type="application/ld+json">${JSON.stringify(listed())}</script>`)(...turn),
    '/other': html('<a href="tel:+351760300120">Ring</a>'),
    '/tea': html(
      '<p>Eve: For tea, call 760 300 121 or <a href=tel:760300121>here</a></p><footer>Tel: 220 000 005</footer>',
    ),
  });
  const url: string = site.url;
  const webAddresses = { ...WEB_ADDRESSES, places: `${url}/map` };
  const { use, given, runtime, task, store } = filesRuntime({
    config: { webAddresses, allowPrivateNetwork: true },
  });
  beginOpen(store, task, task.goal);

  // Both searches give the same five places. The nameless one is dropped and the second search
  // adds no row, so 4 remain, with bakery as their kind.
  expect(await use('find_businesses', { kinds: ['bakery', 'cafe'], place: 'Porto' })).toContain(
    'The list has 4:',
  );
  expect(site.asked[1]).toContain('q=cafe+in+Porto&format=jsonv2&extratags=1&addressdetails=1');
  await use('add_listings', { url: `${url}/false` });
  // Both Pão, Mel and Tea have a site, and /gone is the one that fails. Chá has none to visit.
  expect(await use('enrich_businesses')).toContain("4 sites; 1 couldn't be read");
  await use('add_listings', { url: `${url}/directory` });
  await use('make_spreadsheet', { name: 'Bakeries' });

  const { name, content } = await given();
  const { sheets } = await previewWorkbook(content);
  // Website and Source, the last two columns, are cut off before comparing.
  expect([name, ...(sheets[0]?.rows.map((row) => row.slice(0, 5).join(' | ')) ?? [])]).toEqual([
    'Bakeries.xlsx',
    'Name | Kind | Address | Phone | Email',
    'Pão | bakery | Rua A, Porto | +351 220000001 | ola@pao.test',
    'Pão | bakery | Rua B, Porto | 022 111 222 | Not listed',
    'Mel | bakery | Rua D, Porto | 220 000 004 | eve@directory.test',
    'Tea | bakery | Rua E, Porto | 220 000 005 | Not listed',
    'Chá | Not listed | Rua A, Porto | +351 930 666 999 | eve@directory.test',
    '=Bolo() | Not listed | Not listed | 220 000 003 | Not listed',
  ]);
  runtime.projects.cancel(task.id);
  expect(store.listKv('leads.')).toEqual([]);
}, 30_000);
