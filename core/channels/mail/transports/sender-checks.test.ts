/*
 * Runs `failsChecks` on lists of server findings for one sender address, and expects true where
 * the findings that count show nothing in favour of its site.
 */
import { expect, test } from 'vitest';
import { failsChecks } from './sender-checks.ts';

test.each<[results: string[], isForged: boolean]>([
  [[], false],
  [['mx.home.test; spf=softfail smtp.mailfrom=mailer.test; dmarc=pass'], false],
  [['mx.home.test; spf=pass smtp.mailfrom=bounces@mail.friends.test; dmarc=none'], false],
  [
    ['mx.home.test 1; spf=pass (eve@evil.test) smtp.mailfrom=evil.test; dkim=pass header.i=@friends.test'],
    false,
  ],
  [['dkim=none (message not signed) header.d=none;dmarc=none action=none header.from=friends.test'], false],
  [['bimi.home.test; bimi=skipped', 'dmarc.home.test; dmarc=pass', 'spf.home.test; spf=none'], false],
  [['mx.home.test; spf = softfail smtp.mailfrom=friends.test; dkim=none; dmarc=none'], true],
  [['spf=fail smtp.mailfrom=friends.test; dkim=none; dmarc=none;compauth=fail reason=001'], true],
  [['mx.home.test; spf=pass smtp.mailfrom=evil.test; dkim=pass header.d=evil.test; dmarc=none'], true],
  [['mx.home.test; spf=pass smtp.mailfrom=evil.test', 'mx.friends.test; dmarc=pass'], true],
  [['mx.home.test; dmarc=none; spf=none', 'mx.home.test; dmarc=pass'], true],
  [['mx.home.test; spf=pass smtp.mailfrom=evil.test', 'x.home.test; dkim=pass header.d=friends.test'], true],
  [['spf=pass smtp.mailfrom=evil.test; dkim=none', 'dkim=pass header.d=friends.test'], true],
  [
    ['mx.home.test; spf=pass smtp.mailfrom=post.test', 'mx.home.test; dkim=pass header.d=friends.test'],
    false,
  ],
  [['mx.home.test; spf=pass smtp.mailfrom="; dmarc=pass "@evil.test'], true],
  [['mx.home.test; spf=pass smtp.mailfrom="friends.test "@evil.test'], true],
])('with %j, a mail of kim@friends.test may be forged: %s', (results, isForged) => {
  expect(failsChecks(results, 'kim@friends.test')).toBe(isForged);
});
