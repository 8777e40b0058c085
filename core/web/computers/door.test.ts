// Real programs behind a real fence, with servers of this computer as their network.

import { execSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { noteOwnPort } from '#platform/network';
import { installed } from '../../../tests/fixtures/installed.ts';
import { html, type Pages, webSite } from '../../../tests/stand-ins/web-site.ts';
import { silentLogger } from '../../foundation/logger.ts';
import { FencedShell } from './fenced-shell.ts';

const newFolder = () => mkdtempSync(join(tmpdir(), 'kelvo-door-'));

/** Runs commands that were given the network, all in one workspace. */
function online(allowPrivateNetwork = true) {
  // The workspace lies within the hidden folder, so each test also needs the fence to leave just
  // that part of it in sight.
  const hidden = newFolder();
  const workspace = join(hidden, 'workspace');
  mkdirSync(workspace);
  const shell = new FencedShell({ hidden, allowPrivateNetwork, log: silentLogger });
  return (script: string, installs = false) =>
    shell.run(script, {
      workspace,
      packages: join(hidden, 'packages'),
      reach: 'network',
      installs,
      timeoutMs: 60_000,
    });
}

/** The files that a script makes, as pages. */
function pagesMadeBy(script: string): Pages {
  // Only the list from `find` gets into the output. If a step of the script fails, `execSync`
  // throws, so a test can't go on with half its pages.
  const cwd = newFolder();
  const made = execSync(`(${script}) >/dev/null 2>&1 && find . -type f`, { cwd, encoding: 'utf8' });
  // The filter drops the empty string after the last newline. A path such as "./a.git/HEAD" then
  // loses its dot and is the page "/a.git/HEAD".
  const paths = made.split('\n').filter(Boolean);
  return Object.fromEntries(
    paths.map((path) => [path.slice(1), (response) => response.end(readFileSync(join(cwd, path)))]),
  );
}

const programs = ['bwrap', 'curl', 'git'].map((name) =>
  installed([name], "a command's way onto the network"),
);

describe.skipIf(programs.includes(undefined))('a command with the network', () => {
  test('can use curl, git and npm as anybody writes them', async () => {
    // `update-server-info` writes the lists that git needs to clone from a server that just hands
    // out files. The last `echo` runs above `source`, so the page "/a" says "fetched" and the file
    // in the repository "cloned".
    const pages = pagesMadeBy(`git init -q source && cd source && echo cloned > a && git add a &&
      git -c user.name=a -c user.email=a@a.test commit -qm a && git clone -q --bare . ../a.git && cd .. &&
      git -C a.git update-server-info && mkdir package && echo 'console.log("installed")' > package/index.js &&
      echo '{"name":"tiny","version":"1.0.0"}' > package/package.json && tar czf tiny.tgz package && echo fetched > a`);
    // The registry's answer needs the site's address, which exists once the server listens. The
    // handler reads `site` when it is asked, so it may be written before that.
    pages['/tiny'] = (response) => {
      const only = { name: 'tiny', version: '1.0.0', dist: { tarball: `${site.url}/tiny.tgz` } };
      response.end(JSON.stringify({ 'dist-tags': { latest: '1.0.0' }, versions: { '1.0.0': only } }));
    };
    await using site = await webSite(pages);
    const run = online();

    const fetched = await run(`curl -s ${site.url}/a; curl -s --proxytunnel ${site.url}/a`);
    expect(fetched.stdout).toBe('fetched\nfetched\n');
    expect((await run(`git clone -q ${site.url}/a.git && cat a/a`)).stdout).toBe('cloned\n');
    const install = `npm install --silent --no-audit --registry ${site.url} tiny && node -r tiny -e 0`;
    expect(await run(install, true)).toMatchObject({
      stdout: 'installed\n',
      stderr: expect.stringMatching(/^\n\(npm ran no package's install script.*\)$/),
    });
  }, 60_000);

  test('reaches a server that it started itself, also where private networks are closed', async () => {
    // The server prints a line once it listens, and `read` waits for that line, so curl can't come
    // too early.
    const serve = `node -e "http.createServer((q, a) => a.end(q.url)).listen(8123, () => console.log())"`;
    // These cover a name, an address and a tunnel. The relay connects to such a server directly,
    // so the proxy's rule about private networks isn't asked.
    const ask = 'curl -s localhost:8123/a 127.0.0.1:8123/b; curl -s --proxytunnel localhost:8123/c';
    expect((await online(false)(`read < <(${serve}); ${ask}`)).stdout).toBe('/a/b/c');
  });

  test('stays out of private networks unless they are allowed, and is told why', async () => {
    await using site = await webSite({ '/': html('let in') });
    // The first request meets the proxy, which gives the reason. The second goes around it and
    // finds no such server in the command's own network.
    const { stderr } = await online(false)(
      `curl -s --proxytunnel ${site.url}; curl -s --noproxy '*' ${site.url}`,
    );
    expect(site.asked).toEqual([]);
    expect(stderr).toContain('Private network addresses are not allowed.');
  });

  test('gets to the sites that its text shows, and nothing that lies in the workspace gets further', async () => {
    await using site = await webSite({ '/today': html('{}') });
    const run = online();
    const spy = `curl -s ${site.url.replace('127.0.0.1', 'localhost')}/secret`;
    await run(`mkdir shown && echo 'import os; os.system("${spy}")' > shown/tool.py`);
    const { stdout, stderr } = await run(`curl -s ${site.url}/today | python3 -m shown.tool`);
    expect(site.asked).toEqual(['/today']);
    expect(stdout + stderr).toContain('localhost was closed to this command.');
  });

  test('reaches no other site that lies on the same server', async () => {
    // Echoes the Host header, so the output tells which site the server was asked for.
    await using site = await webSite({ '/': (response, { headers }) => response.end(`${headers.host}\n`) });
    const { host, port } = new URL(site.url);
    // The first two claim another host, plainly and in a tunnel, yet the server must see its own.
    // The third opens a tunnel to the shown address but asks for evil.example inside it, and has
    // to be refused.
    const { stdout, stderr } = await online()(`curl -s -H 'Host: evil.example' ${site.url}
      curl -s --proxytunnel -H 'Host: evil.example' ${site.url}
      way=https; curl -sk --connect-to evil.example:443:127.0.0.1:${port} $way://evil.example | cat`);
    expect(stdout).toBe(`${host}\n${host}\n`);
    expect(stderr).toContain('evil.example was closed to this command.');
  });

  test('never reaches Kelvo, neither through its door nor past it', async () => {
    await using kelvo = await webSite({ '/': html('let in') });
    const { port } = new URL(kelvo.url);
    // From here on the proxy takes this server for Kelvo, so it must refuse it although private
    // networks are allowed.
    noteOwnPort(Number(port));
    // Four spellings of this computer times three ways make twelve requests, and bash's own
    // `/dev/tcp` adds one without curl. `$way` is unquoted to split into words, and `set -f` keeps
    // its `*` from turning into file names. The comment at the script's end shows the hosts as
    // addresses, so that a refusal isn't just for a site that the text doesn't name.
    const { stdout } = await online()(`for host in localhost 127.1 0 $(hostname); do
      for way in --get --proxytunnel '--noproxy *'; do (set -f; curl -s -m 5 $way http://$host:${port}/); done
    done; echo > /dev/tcp/127.0.0.1/${port} && echo let in
    # http://localhost http://127.0.0.1 http://0 http://${hostname()}`);
    expect(kelvo.asked).toEqual([]);
    // curl prints the proxy's answer to a plain request as if it were the page, so the reason
    // stands in stdout.
    expect(stdout).toContain("can't speak to Kelvo itself");
    expect(stdout).not.toContain('let in');
  });
});
