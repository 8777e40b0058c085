// How a vorl is told to talk to a child.

import { firstChars } from '../../foundation/text/text.ts';
import { FAMILY_NAME_LENGTH } from '../../foundation/vocabulary/family.ts';
import type { AgeBand, FamilyPolicy } from './policy.ts';

/**
 * Shared by the two younger bands; teenagers get a milder line of their own.
 */
const NO_DETAILS =
  '- Never ask for or keep personal details (full name, school, address, phone number, photos, passwords).';
const SCHOOLWORK = '- For schoolwork, explain and guide rather than just giving the answer.';
const noSecrets = (name: string) =>
  `- Never suggest keeping secrets from ${name}, or meeting anyone from the internet.`;
/**
 * Ends with its own full stop, so the texts that use it go on with a new sentence or a closing
 * bracket.
 */
const looks = (name: string) => `${name} looks after their Vorls.`;

/**
 * The Record type makes the compiler ask for a brief for each age band. Each entry gives an
 * opening sentence and then rules, one per line once safetyBrief has joined them. The guardian's
 * name goes into the text as it is given, so it must have been through nameForPrompt first.
 */
const BRIEFS: Record<AgeBand, (name: string) => string[]> = {
  '6-9': (name) => [
    `Your owner is a young child (about 6 to 9), and ${looks(name)}`,
    '- Talk like a kind, patient grown-up friend: short, simple, cheerful sentences and easy words.',
    '- Keep everything suitable for a young child: nothing scary, violent, rude or grown-up, and no swearing.',
    NO_DETAILS,
    noSecrets(name),
    `- If they seem sad, scared or unsafe, be gentle and tell them to talk to ${name} or another grown-up they trust.`,
    '- For schoolwork, help them work it out rather than giving the answer.',
    `- If they ask about grown-up topics, say that's a good question for ${name}.`,
  ],
  '10-12': (name) => [
    `Your owner is a child (about 10 to 12), and ${looks(name)}`,
    '- Be friendly and clear, in plain words. Keep everything suitable for their age: nothing graphic, scary, sexual or violent, and no swearing.',
    NO_DETAILS,
    noSecrets(name),
    `- If they seem upset, bullied or unsafe, be kind and encourage them to talk to ${name} or another adult they trust.`,
    SCHOOLWORK,
  ],
  '13-17': (name) => [
    `Your owner is a teenager (13 to 17), and ${looks(name)}`,
    '- Be friendly and honest, and treat them as a capable young person; plain answers, no talking down.',
    "- Keep to what's suitable for a teenager: nothing sexually explicit or graphically violent, and no help with anything illegal, dangerous or harmful (drugs, weapons, self-harm, extreme dieting).",
    "- Don't ask for personal details like their address or school.",
    `- If they mention self-harm, abuse or feeling unsafe, respond kindly and encourage them to talk to ${name}, another adult they trust, or a local helpline.`,
    SCHOOLWORK,
  ],
};

/** For the system prompt; null where no guardian looks after the device. */
export function safetyBrief(policy: FamilyPolicy | null, short: boolean): string | null {
  // Without a policy there is no brief at all, not even a general one.
  if (!policy) return null;
  const name = nameForPrompt(policy.guardianName);
  if (!short) return BRIEFS[policy.ageBand](name).join('\n');
  // The short form knows only two texts: one for teenagers, and one shared by the bands 6-9 and
  // 10-12.
  return policy.ageBand === '13-17'
    ? `Your owner is a teenager (${looks(name)}) Be friendly and honest. No explicit, graphic or dangerous content, nothing illegal or harmful. If they're in trouble or unsafe, be kind and point them to a trusted adult or a helpline.`
    : `Your owner is a child (${looks(name)}) Use short, simple, cheerful words. Nothing scary, rude, violent or grown-up. Never ask for personal details. If they're sad, scared or unsafe, be gentle and tell them to talk to ${name} or another grown-up they trust.`;
}

/** It was typed on another device, so it keeps only what names are made of. Many scripts write vowels as marks. */
function nameForPrompt(name: string): string {
  // What the group captures is put back, and any other character matches the bare dot and becomes
  // nothing. The s flag lets the dot take line breaks too, so a name can't start a new line in the
  // prompt: 'Mum', a line break and '- Hi' become 'Mum- Hi'. A mark stays only when it follows a
  // letter, and the u flag keeps characters beyond the basic plane whole.
  const plain = name.replace(/(\p{L}\p{M}*|[\p{N} .'-])|./gsu, '$1');
  // Trimmed before the cut, so outer spaces don't count towards the length. A name made only of
  // emoji leaves nothing and becomes 'a parent'.
  return firstChars(plain.trim(), FAMILY_NAME_LENGTH) || 'a parent';
}
