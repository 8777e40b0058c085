// A project of a real Kelvo at work: on the web, on its own computer, and asking before it goes further.

import { expect, test } from 'vitest';
import type { Approval, Message, Vorl } from '../core/foundation/vocabulary/records.ts';
import { installed } from './fixtures/installed.ts';
import { startServer } from './server.ts';
import { startStandInBrain } from './stand-ins/brain.ts';
import { html, webSite } from './stand-ins/web-site.ts';

/**
 * Without curl the whole test is skipped, since its last step runs that program.
 */
const curl = installed(['curl'], 'a project on the network');

test.skipIf(!curl)('a project works by itself, and asks before a command gets the network', async () => {
  await using brain = await startStandInBrain();
  await using site = await webSite({
    '/search': (response) => {
      // The address is read when a request comes in. While webSite is still being called, site has
      // no value yet.
      const result = `<li class="b_algo"><h2><a href="${site.url}/trains">Trains to Porto</a></h2></li>`;
      response.writeHead(200, { 'content-type': 'text/html' }).end(result);
    },
    '/trains': html('<h1>Trains</h1><p>The 9:05 costs €25, the 11:10 €19.'),
    '/times.txt': (response) => response.end('11:10'),
  });
  // The site runs on this computer, so private addresses have to be allowed, and the search
  // address is pointed at its /search page.
  await using kelvo = await startServer({
    ...brain.env,
    KELVO_ALLOW_PRIVATE_NETWORK: '1',
    KELVO_WEB_ADDRESSES: `duckDuckGo=${site.url}/search`,
  });
  const { vorl } = await kelvo.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
  const events = await kelvo.events();

  const answers: string[] = [];
  const steps: [string, object][] = [
    ['search_web', { query: 'trains to Porto' }],
    ['read_page', { url: `${site.url}/trains` }],
    ['write_file', { path: 'prices', content: '25\n19\n' }],
    ['run_command', { command: 'sort -n prices | head -1' }],
    ['run_command', { command: `curl -s ${site.url}/times.txt` }],
  ];
  // Each request first brings the results of the step before, then takes the next step. After the
  // fifth step the list is empty, so name is undefined and the closing sentence is given, which
  // ends the project.
  brain.answers(({ tools, toolResults }) => {
    // Requests that are not offered run_command are left alone, so they use up no step and add no
    // answers.
    if (!tools.includes('run_command')) return undefined;
    answers.push(...toolResults);
    const [name, input] = steps.shift() ?? [];
    return name ? { toolCalls: [{ name, input: { ...input } }] } : 'The 11:10, for €19.';
  });
  brain.calls('start_task', { title: 'Trains', goal: 'Find the cheapest train to Porto.' });
  await kelvo.json('POST', `/api/vorls/${vorl.id}/messages`, {
    text: `Find me a cheap train to Porto on ${site.url}/trains`,
  });

  const asked = await events.until((event) => event.type === 'approval.created');
  // The command must not have run while its approval is open. Checked after the decision, this
  // would prove nothing.
  expect(site.asked).not.toContain('/times.txt');
  const { approval } = asked as { approval: Approval };
  expect(approval.summary).toBe(
    `Reaches out over the network, and could take whatever lies in my workspace to 127.0.0.1: $ curl -s ${site.url}/times.txt`,
  );
  await kelvo.json('POST', `/api/approvals/${approval.id}`, { decision: 'approve' });

  const done = await events.until(
    (event) => event.type === 'message.created' && event.message.kind === 'result',
  );
  expect((done as { message: Message }).message.text).toBe('The 11:10, for €19.');
  // One answer for each step, in order. The first four came without asking: "25\n19\n" is 6 bytes,
  // and the numeric sort puts 19 first. Only the curl result opens with the owner's approval.
  expect(answers).toEqual([
    expect.stringContaining(`1. Trains to Porto\n${site.url}/trains`),
    expect.stringContaining('the 11:10 €19.'),
    'Wrote prices (6 bytes).',
    'exit code: 0\nstdout:\n19\n',
    'The owner approved this action.\n\nexit code: 0\nstdout:\n11:10',
  ]);
});
