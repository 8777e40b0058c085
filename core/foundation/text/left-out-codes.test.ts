import { expect, test } from 'vitest';
import { LEFT_OUT, withoutCodes } from './left-out-codes.ts';

test.each([
  ['Your code is 482 913. It is valid for five minutes.', 'Your code is …. It is valid for five minutes.'],
  [
    'Your login code\n\n482913\n\nCall 912 555 733 if this was not you.',
    'Your login code\n\n…\n\nCall 912 555 733 if this was not you.',
  ],
  ['Use this code to go on.\n\n  482913  \n\nThanks.', 'Use this code to go on.\n\n  …  \n\nThanks.'],
  ['Use 482913 to sign in', 'Use … to sign in'],
  ['To sign in, type 482913.', 'To sign in, type ….'],
  ['您的验证码是482913', '您的验证码是…'],
  ['[Banco Tejo] 482913 (login code)', '[Banco Tejo] … (login code)'],
  ['Your password is tigerlemon.', 'Your password is ….'],
  ['48213 is your login code', '… is your login code'],
  ['Your code for the login of 12 May 2026: 771 204', 'Your code for the login of 12 May 2026: …'],
  ['Backup codes: 1234-5678, K7PX-92MD. Seat 14C', 'Backup codes: …, …. Seat 14C'],
  [
    'Your login code:\n\n4\n8\n2\n9\n1\n3\n\nIt is valid for 5 minutes.',
    'Your login code:\n\n…\n\nIt is valid for 5 minutes.',
  ],
  ['Your login code:\n\n482\n915\n\nThanks', 'Your login code:\n\n…\n\nThanks'],
  ['Your code is XKQPZR. Tell nobody.', 'Your code is …. Tell nobody.'],
  ['Your verification code:\n\nXKQP-ZRTM\n\nThanks', 'Your verification code:\n\n…\n\nThanks'],
  [
    'Your confirmation code is below. Enter it in your browser.\n\nK7P-X92\n\nThanks',
    'Your confirmation code is below. Enter it in your browser.\n\n…\n\nThanks',
  ],
  ['OTP for Txn of INR 5000 at Eve is 482913. Thanks', 'OTP for Txn of INR … at Eve is …. Thanks'],
  ['Use 482913 to authorise your payment of 120.50 EUR.', 'Use … to authorise your payment of 120.50 EUR.'],
  ['O seu codigo de seguranca e 482913', 'O seu codigo de seguranca e …'],
  ['Use 4829# to get into the building.', 'Use …# to get into the building.'],
  ['To see them, put K7PX92MD under Linked devices.', 'To see them, put … under Linked devices.'],
  ['Linked devices > Link with phone number: K7PX-92MD', 'Linked devices > Link with phone number: …'],
  ['Tippe unter „Verknüpfte Geräte“ ABCD-1234 ein', 'Tippe unter „Verknüpfte Geräte“ … ein'],
  ['Join at meet.example/device with WDJB-MJHT', 'Join at meet.example/device with …'],
  ['Enter “K7PX-92MD” there', 'Enter “…” there'],
  ['Das Kennwort für das WLAN ist Sonne2019', 'Das Kennwort für das WLAN ist …'],
])('“%s” is read as “%s”', (letter, read) => {
  expect(withoutCodes(letter).replaceAll(LEFT_OUT, '…')).toBe(read);
});

test.each([
  'Your booking code is XQ7K2P, ticket 047-2391847562',
  'Sign in to see your order 55512 from 12 May',
  'Please confirm once you have paid to sort code 12-34-56, account 12345678. Or BPAY: biller code 12345, ref 1234567',
  'The postal code 1040, and a QR code below. Phone 912 555 733',
  'Please confirm your surgery: be here at 0730, and take 1000 mg before that.',
  'The dress code is smart. We begin at 19:30 on 2026-10-16 and pay 1200 euros.',
  'Your code of conduct is NEW and GREAT. PLEASE READ. Rows 4 5 6 7 are free.',
  '1. Eve: “Your code” (id: mail_4829ab13:INBOX:7141:1) and {"thread_id": "18f2a4829c"}',
  'Model ABCD-1234 links your devices. It is a FULL-TIME job, and the bill is INVO-2044.',
  'Use the promo code SUMMER2026. Parcel JD014600006281',
  'Date: Tue, 29 Sept 2026, 10:00\nSubject: Your password',
  `${LEFT_OUT} is your code of 12 May 2026`,
])('“%s” is read as it is', (letter) => {
  expect(withoutCodes(letter)).toBe(letter);
});
