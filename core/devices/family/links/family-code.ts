// What a guardian's screen shows and a child's device reads.

import { z } from 'zod';
import { utf8ToBytes } from '../../../foundation/crypto.ts';
import { FAMILY_CODE_PREFIX } from '../../../foundation/text/key-forms.ts';
import { fromBase64url, toBase64url } from '../../sealed-box.ts';
import { FamilyError, instantSchema, nameSchema } from '../policy.ts';
import { checkRelayUrl } from '../relay/client.ts';
import { secretSchema } from '../relay/messages.ts';

/** The names are short, since each letter makes the QR code finer. */
const codeSchema = z.object({
  v: z.literal(1),
  r: z.string().max(200),
  l: z.string().regex(/^[a-z0-9_]{8,40}$/),
  s: secretSchema,
  g: nameSchema,
  c: nameSchema,
  e: instantSchema,
});

export interface FamilyCode {
  relay: string;
  linkId: string;
  /** The invitation's, in base64url. */
  secret: string;
  guardianName: string;
  childName: string;
  expiresAt: string;
}

export function encodeFamilyCode(code: FamilyCode): string {
  const { relay: r, linkId: l, secret: s, guardianName: g, childName: c, expiresAt: e } = code;
  return FAMILY_CODE_PREFIX + toBase64url(utf8ToBytes(JSON.stringify({ v: 1, r, l, s, g, c, e })));
}

/** Also reads one that a chat or a mail has broken into lines, and one that has run out. */
export function parseFamilyCode(text: string): FamilyCode {
  const code = text.replace(/\s/g, '');
  if (!code.startsWith(FAMILY_CODE_PREFIX))
    throw new FamilyError("That isn't a family code from Vorls. Ask your parent to show it again.");
  const { r, l, s, g, c, e } = decode(code.slice(FAMILY_CODE_PREFIX.length));
  const relay = checkRelayUrl(r);
  if (!relay) throw new FamilyError("That family code points somewhere Vorls won't connect to.");
  if (Number.isNaN(Date.parse(e))) throw damaged();
  return { relay, linkId: l, secret: s, guardianName: g, childName: c, expiresAt: e };
}

function decode(text: string): z.infer<typeof codeSchema> {
  try {
    return codeSchema.parse(JSON.parse(new TextDecoder().decode(fromBase64url(text))));
  } catch {
    throw damaged();
  }
}

const damaged = () => new FamilyError('That family code is damaged. Ask your parent to show it again.');
