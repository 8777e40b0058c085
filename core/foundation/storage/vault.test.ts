/*
 * Covers how secrets are sealed, stored and revealed, and where the key that seals them comes
 * from. The first group gives each test a new in-memory store and a random key, so nothing sealed
 * in one test can be opened in another. The second works on real files in a temporary folder,
 * because what is left on disk is part of what it checks.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { ManualClock } from '../clock.ts';
import { randomBytes, toBase64 } from '../crypto.ts';
import { openStore, type Store } from './store.ts';
import { loadVaultKey, Vault } from './vault.ts';

describe('the vault', () => {
  const login = { vorlId: 'vorl_1', name: 'shop', kind: 'login', value: 'pass', username: 'me' };
  let store: Store;
  let vault: Vault;

  beforeEach(() => {
    store = openStore(':memory:');
    vault = new Vault(store, randomBytes(32), new ManualClock());
  });
  afterEach(() => store.close());

  test('texts open with the key that sealed them, and only unchanged', () => {
    const sealed = vault.sealText('grüße');
    expect(vault.openText(sealed)).toBe('grüße');
    expect(vault.openText(vault.sealText(''))).toBe('');
    // The same text seals differently each time, so sealed texts can't be compared to find equal
    // secrets.
    expect(vault.sealText('grüße')).not.toBe(sealed);

    expect(() => new Vault(store, randomBytes(32), new ManualClock()).openText(sealed)).toThrow();
    // The parts are version, vector, tag and ciphertext. Joining the first three of one sealed
    // text to the ciphertext of another keeps the format valid, so only the check of the tag can
    // refuse it.
    const otherContent = vault.sealText('grüße').split(':').slice(3);
    expect(() => vault.openText([...sealed.split(':').slice(0, 3), ...otherContent].join(':'))).toThrow();
    for (const foreign of ['plain', sealed.replace('v1', 'v2'), sealed.slice(0, sealed.lastIndexOf(':'))])
      expect(() => vault.openText(foreign)).toThrow('Unsupported secret format.');
  });

  test('a secret is kept sealed, listed without its value, and replaced by name', () => {
    // Names are trimmed before they are looked up, so the next `put` finds this one and replaces
    // it under a new id.
    const first = vault.put({ ...login, name: ' shop ' });
    const second = vault.put({ ...login, value: 'new pass' });
    expect(second.id).not.toBe(first.id);
    expect(vault.list('vorl_1')).toEqual([second]);
    expect(JSON.stringify([second, store.listSecrets('vorl_1')])).not.toContain('pass');
    expect(vault.reveal('vorl_1', 'shop')).toEqual({ meta: second, value: 'new pass' });
    expect(vault.reveal('vorl_2', 'shop')).toBeNull();
  });

  test('the old secret stays when the new one can’t be stored', () => {
    vault.put(login);
    // `put` deletes the earlier secret before it inserts the new one. The failure falls between
    // the two, and only the rollback of their transaction brings the old value back.
    vi.spyOn(store, 'insertSecret').mockImplementation(() => {
      throw new Error('disk full');
    });
    expect(() => vault.put({ ...login, value: 'new' })).toThrow('disk full');
    expect(vault.reveal('vorl_1', 'shop')?.value).toBe('pass');
  });

  test('internal secrets are never listed, but their values are known', () => {
    expect(() => vault.put({ ...login, name: 'mail.1' })).toThrow('Names starting with “mail.” are kept');
    vault.put({ ...login, name: 'mail.1', value: 'inner', internal: true });
    // The inner `put` also stores the intact login, whose "pass" is expected below. The damaged
    // copy has the right number of parts, so it fails only when opened, and `values` skips it
    // instead of throwing.
    store.insertSecret({ ...vault.put(login), id: 'sec_damaged', name: 'damaged', ciphertext: 'v1:x:y:z' });
    expect(vault.list('vorl_1').map(({ name }) => name)).not.toContain('mail.1');
    expect(vault.values('vorl_1').sort()).toEqual(['inner', 'pass']);
  });

  // The limit is 64 characters, so 65 is the shortest name that is too long.
  test.each(['', 'a:b', 'a/b', 'a'.repeat(65)])('"%s" is no name for a secret', (name) => {
    expect(() => vault.put({ ...login, name })).toThrow('Secret names may use');
  });

  test('only a vorl’s own secret can be deleted for it', () => {
    const { id } = vault.put(login);
    // The wrong vorl has to come first: had it deleted anything, the next call would find no
    // secret and return false.
    expect(vault.delete('vorl_2', id)).toBe(false);
    expect(vault.delete('vorl_1', id)).toBe(true);
    expect(vault.list('vorl_1')).toEqual([]);
  });
});

describe('the vault key', () => {
  let folder: string;
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'kelvo-vault-'));
  });
  afterEach(() => rmSync(folder, { recursive: true }));

  test('is made once and then read', () => {
    const path = join(folder, 'data', 'vault.key');
    // The key text is passed in every call, because leaving it out would read the environment of
    // the machine that runs the tests. The `data` folder doesn't exist yet and has to be made
    // along with the file.
    const key = loadVaultKey(path, '');
    expect(key).toHaveLength(32);
    // An editor may leave a line break at the end; the text is trimmed before decoding.
    writeFileSync(path, `${readFileSync(path, 'utf8')}\n`);
    expect(loadVaultKey(path, '')).toEqual(key);
  });

  test.each([toBase64(new Uint8Array(31)), '§§§', ''])(
    'file holding "%s" is refused and left alone',
    (damaged) => {
      const path = join(folder, 'vault.key');
      writeFileSync(path, damaged);
      // Text that won't decode and a key of the wrong length give the same error. Replacing the
      // file would make all that was sealed with its key unreadable.
      expect(() => loadVaultKey(path, '')).toThrow(`Vault key file ${path} is invalid.`);
      expect(readFileSync(path, 'utf8')).toBe(damaged);
    },
  );

  test('from the environment leaves the disk alone', () => {
    const path = join(folder, 'vault.key');
    expect(loadVaultKey(path, toBase64(new Uint8Array(32)))).toEqual(new Uint8Array(32));
    // A bad key text throws at once and never falls back to the key file, so neither call creates
    // one.
    expect(() => loadVaultKey(path, 'short')).toThrow('KELVO_SECRET_KEY must be 32 bytes, base64-encoded.');
    expect(readdirSync(folder)).toEqual([]);
  });
});
