/*
 * Feeds made-up replies through the cleaning and compares what comes out. The same reply carries
 * its text in several places, so a case can hide something in a tool call alone while the visible
 * text stays plain. The last test guards the other side: ordinary writing has to come through
 * untouched.
 */
import { expect, test } from 'vitest';
import { withoutHiddenSigns } from './hidden-signs.ts';
import { emptyUsage, type TurnResult } from './model.ts';

const answered = (text: string, typed = text): TurnResult => {
  const toolCalls = [{ id: 'call_1', name: 'browser_type', input: { fields: [typed] } }];
  const message = {
    role: 'assistant' as const,
    text,
    toolCalls,
    native: { provider: 'p', model: 'm', data: text },
  };
  return { stopReason: 'tool_use', text, progress: [], toolCalls, message, usage: emptyUsage(), model: 'm' };
};

// In the first case each sign moves up by 0xE0000, so "c", U+0063, becomes U+E0063.
test.each([
  [
    'letters of the kind that flags are made of',
    [...'code 482913'].map((sign) => String.fromCodePoint(0xe0000 + (sign.codePointAt(0) ?? 0))).join(''),
  ],
  ['variation selectors', '\u{e0134}\u{e0138}\ufe03\ufe0f'],
  ['blanks without width', '\u200b\u2060\u200d\u200c\ufeff'],
])('a name in a form hides no letter in %s', (_, hidden) => {
  const clean = withoutHiddenSigns(answered(`Sam${hidden}`));
  // JSON leaves out a key that is undefined, so this also proves that the provider's own form is
  // gone.
  expect(JSON.stringify(clean)).toBe(
    JSON.stringify({ ...answered('Sam'), message: { ...answered('Sam').message, native: undefined } }),
  );
});

test('a reply hides nothing in letters that look like others', () => {
  const clean = withoutHiddenSigns(answered('Come on Saturday.', 'Соmе оn Ѕаturdау аt fiνe.'));
  expect(clean.toolCalls[0]?.input).toEqual({ fields: ['Come on Saturday at five.'] });
});

test('nothing stands far below or far behind the rest', () => {
  // The 80 line breaks shrink to 3, and the 900 blanks to 40.
  const clean = withoutHiddenSigns(answered('Hi', `Yes!${'\n \n'.repeat(40)}A letter${' '.repeat(900)}more`));
  expect(clean.toolCalls[0]?.input).toEqual({ fields: [`Yes!\n\n\nA letter${' '.repeat(40)}more`] });
});

test('emojis, flags and other scripts stay as they are', () => {
  const addresses = 'Is it “ana@silva.example”? https://sam@git.example/site.git?x react@18.2.0';
  expect(withoutHiddenSigns(answered(addresses)).text).toBe(addresses);
  const result = answered('👩‍💻 ❤️ 1️⃣ 🏴󠁧󠁢󠁳󠁣󠁴󠁿 می‌روم क्‍ष Grüße\nОн знает «нет», 5 μg, hν, kΩ');
  // The very same object, not a copy: an unchanged reply keeps its native form.
  expect(withoutHiddenSigns(result)).toBe(result);
});
