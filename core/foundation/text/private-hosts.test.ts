import { expect, test } from 'vitest';
import { isPrivateHostname } from './private-hosts.ts';

test.each([
  '',
  ' ',
  'localhost',
  'Sub.LocalHost.',
  'printer',
  'nas.local',
  'db.internal',
  'x.home.arpa',
  'fritz.box',
  '0.0.0.0',
  '10.1.2.3',
  '100.64.0.1',
  '127.1',
  '0x7f000001',
  '2130706433',
  '169.254.169.254',
  '172.31.0.1',
  '192.0.0.8',
  '192.168.1.1',
  '198.19.0.1',
  '255.255.255.255',
  '[::1]',
  '::',
  'fe80::1%eth0',
  'fd00::1',
  'ff02::1',
  '::ffff:192.168.0.1',
  '::ffff:7f00:1',
  '64:ff9b::10.0.0.1',
  '2002:7f00:1::',
])('%s is private', (host) => {
  expect(isPrivateHostname(host)).toBe(true);
});

test.each([
  'example.com',
  'Example.COM.',
  'local.example.com',
  'notlocalhost.net',
  '8.8.8.8',
  '100.128.0.1',
  '172.32.0.1',
  '192.0.2.1',
  '2606:4700::1111',
  '[2606:4700:4700:0:0:0:0:1111]',
  '::ffff:8.8.8.8',
  '64:ff9b::8.8.8.8',
])('%s is public', (host) => {
  expect(isPrivateHostname(host)).toBe(false);
});
