/*
 * Runs the mail service against the fake mailboxes that `mailingKelvo` sets up anew in each test.
 * The tests follow an account from being added to being removed, then searching, looking for new
 * mail, finding people, sending, and reading ids back. Where hours or days matter, they advance
 * the fixture's clock instead of waiting.
 */
import { expect, test } from 'vitest';
import { DAY_MS } from '../../foundation/clock.ts';
import { mailingKelvo, SAM } from './mail.fixture.ts';
import { MailProblem, mailId, parseMailId } from './transport.ts';

const draft = {
  from: { name: 'Sam', address: SAM },
  to: [{ name: '', address: 'kim@friends.test' }],
  cc: [],
  subject: 'Lunch',
  text: 'Soup?',
};

// Each row spoils one part of a login that would otherwise work. The first four are turned down by
// `checkedLogin`; the last two have a well-formed login, with a password the mailbox doesn't take
// or an address that is there already, only in capitals.
test.each([
  [{ address: 'sam' }, "That doesn't look like an email address."],
  [{ address: 'sam@own.test' }, 'Tell me the names and ports'],
  [{ imap: { host: 'a b', port: 993, secure: true } }, "“a b” isn't a server name"],
  [{ password: ' ' }, 'Enter the app password.'],
  [{ password: 'wrong' }, 'Gmail needs an app password'],
  [{ address: SAM.toUpperCase() }, 'is already added'],
])('refuses the account %j and stores nothing', async (wrong, why) => {
  const { mail, fake, vorl, store } = await mailingKelvo();
  fake.box('sam@gmail.com').password = 'abcdefgh';
  await expect(
    mail.accounts.add(vorl.id, { address: 'sam@gmail.com', password: 'abcd efgh', ...wrong }),
  ).rejects.toThrow(why);
  // One account and one secret were there from the start, so [1, 1] means that nothing was added.
  expect([mail.accounts.list(vorl.id).length, store.listSecrets(vorl.id).length]).toEqual([1, 1]);
});

test('an account with a password replaces the web mail, once, and takes its password along when it goes', async () => {
  const { mail, fake, vorl, runtime } = await mailingKelvo();
  const login = { address: 'sam@gmail.com', password: 'abcd efgh' };
  fake.box(login.address).password = 'abcdefgh';
  mail.accounts.addWeb(vorl.id, { ...login, provider: 'gmail' });
  // Both start before either has finished, so the second must be refused even though the first
  // isn't done yet.
  const tries = await Promise.allSettled([
    mail.accounts.add(vorl.id, login),
    mail.accounts.add(vorl.id, login),
  ]);
  expect(tries.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  const added = mail.accounts.choose(vorl.id, login.address);
  expect(added).toMatchObject({ auth: 'password', displayName: 'Sam Rivers' });

  // Another vorl can't remove the account: the answer is false, and the owner's own call below
  // still finds it.
  expect(mail.accounts.remove('vorl_other', added.id)).toBe(false);
  mail.accounts.remove(vorl.id, added.id);
  expect(runtime.vault.values(vorl.id)).toEqual(['secret-1']);
});

test('an account that fails leaves a note beside the results of the others, and recovers', async () => {
  const { mail, fake, vorl, account } = await mailingKelvo();
  await mail.accounts.add(vorl.id, { address: 'sam@me.com', password: 'other-1' });
  fake.box('sam@me.com').deliver({ subject: 'Here' });
  fake.refused.add(SAM);
  expect(await mail.search(vorl.id, { limit: 5 })).toMatchObject({
    items: [{ header: { subject: 'Here' } }],
    notes: [expect.stringContaining(`I couldn't search ${SAM}: Fastmail needs`)],
  });
  // The failed search also marks the account itself, not just the result.
  expect(mail.accounts.get(vorl.id, account.id)?.status).toBe('error');
  fake.refused.clear();
  expect(await mail.accounts.test(vorl.id, account.id)).toMatchObject({ status: 'ok', error: null });
});

test('new mail is given again until its place was kept', async () => {
  const { mail, box, account } = await mailingKelvo();
  box.deliver({ subject: 'A' });
  await mail.newSince(account.id);
  // `keepPlace` of the first look was never called, so A comes once more.
  const look = await mail.newSince(account.id);
  expect(look.mails).toMatchObject([{ subject: 'A' }]);
  // B arrives between the look and the keeping of its place. The place kept is where the look
  // ended, not where the inbox ends now, so B isn't skipped.
  box.deliver({ subject: 'B' });
  look.keepPlace();
  expect((await mail.newSince(account.id)).mails).toMatchObject([{ subject: 'B' }]);
});

test("after a holiday, today's mail comes first and the backlog after it", async () => {
  const { mail, box, account } = await mailingKelvo();
  const next = async () => {
    const { mails, keepPlace } = await mail.newSince(account.id);
    keepPlace();
    return mails.map(({ subject }) => Number(subject));
  };
  // Leaves a cursor behind, so the looks below take up to 50 mails each and not the 25 of a first
  // look.
  await next();
  for (let subject = 1; subject <= 120; subject += 1) box.deliver({ subject: String(subject) });
  // Of 120 mails, the first look takes the newest 50, which are 71 to 120. The next goes back to
  // 21 to 70, the third gets the remaining 20, and the fourth finds nothing. Within a look the
  // order is oldest first.
  const looks = [await next(), await next(), await next(), await next()];
  expect(looks.map((mails) => [mails[0], mails.at(-1)])).toEqual([
    [71, 120],
    [21, 70],
    [1, 20],
    [undefined, undefined],
  ]);
});

test('a friend of long ago is found by name, below all that was sent since', async () => {
  const { mail, box, vorl, clock } = await mailingKelvo();
  const sendTo = (to: string) => box.deliver({ folder: 'Sent', to, subject: 'Hello' });
  sendTo('João <joao@friends.test>');
  clock.advance(20 * DAY_MS);
  // These 300 fill the limit of heads that are read without a name, which pushes the older mail to
  // João out.
  for (let at = 0; at < 300; at += 1) sendTo(`client${at}@work.test`);
  const isFound = async (name?: string) =>
    (await mail.peopleOf(vorl.id, name)).some(({ address }) => address === 'joao@friends.test');
  expect([await isFound(), await isFound('joão')]).toEqual([false, true]);
  // The mail to João is now 320 days old: past the 180 days that are looked through without a
  // name, but within the 730 for a name.
  clock.advance(300 * DAY_MS);
  expect([await isFound(), await isFound('joão')]).toEqual([false, true]);
});

test('a key sends again only after a sure failure', async () => {
  const { mail, fake, box, vorl, account } = await mailingKelvo();
  // A failure is turned into its kind, so that it can be compared beside the results.
  const send = (key: string) => mail.send(vorl.id, account.id, key, draft).catch(({ kind }) => kind);
  // After 'connect' the key is given free again, while 'unsure' leaves it on record as being sent.
  for (const kind of ['connect', 'unsure'] as const) {
    fake.failSendsFrom(SAM, new MailProblem('No.', kind));
    await send(kind);
  }
  fake.failSendsFrom(SAM);
  // The first call may try again and succeeds. The second finds the key already on record, because
  // `send` writes it down before it first waits. The third is still held by its earlier unsure
  // try.
  expect(await Promise.all([send('connect'), send('connect'), send('unsure')])).toMatchObject([
    { again: false },
    'unsure',
    'unsure',
  ]);
  // Once a mail is sent, its key gives back `again: true` without sending, so the box below holds
  // one mail.
  expect(await send('connect')).toMatchObject({ again: true });
  expect(box.sent).toHaveLength(1);
});

test('an account sends twenty mails an hour', async () => {
  const { mail, clock, vorl, account } = await mailingKelvo();
  const send = (key: number) => mail.send(vorl.id, account.id, String(key), draft);
  for (let key = 0; key < 20; key += 1) {
    await send(key);
    clock.advance(60_000);
  }
  // The sends lie at minutes 0 to 19 and the clock stands at 20. The first leaves the hour at
  // minute 60, hence the 40 minutes. The refusal comes before the key is put on record, so the
  // same key works later.
  await expect(send(20)).rejects.toThrow(/limit of 20 an hour.* in about 40 minutes\.$/);
  clock.advance(40 * 60_000);
  await send(20);
});

test("an id is read back out of a brain's quotes, but never for another vorl", async () => {
  // The folder's name has Cyrillic letters, a slash, a colon and a blank, all of which the id has
  // to carry through unchanged.
  const ref = { folder: 'Почта/A: b', uidValidity: 7, uid: 9 };
  expect(parseMailId(`id: “${mailId('mail_1', ref)}”.`)).toEqual({ accountId: 'mail_1', ref });
  const { mail, box, idOf } = await mailingKelvo();
  // The id is valid, but its account belongs to another vorl, so the read is refused.
  await expect(mail.read('vorl_other', idOf(box.deliver({ subject: 'Mine' })))).rejects.toThrow(
    "I don't have that",
  );
});
