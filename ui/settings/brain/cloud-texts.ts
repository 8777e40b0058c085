// Where what the owner says goes, and what that costs.

import type { CloudView } from '../../../api/views.ts';
import type { TokenPrice } from '../../../core/models/prices.ts';

/** Of one typical message. */
const MESSAGE_TOKENS = { input: 7000, output: 200 };

/** What follows "Chats". */
export function whereChatsGo(cloud?: CloudView): string {
  // Settings that haven't loaded read the same as a cloud brain that is off.
  if (!cloud?.enabled) return 'stay on this computer';
  // Whatever isn't 'own' gets the second wording, including an enabled cloud without a service.
  return cloud.service === 'own' ? 'go to your cloud brain (OpenAI)' : 'go to Vedid Iruze (OpenAI)';
}

/**
 * Prices are in US dollars per million tokens, hence the division. With inUsd 1 and outUsd 4 a
 * message weighs 7000 × 1 + 200 × 4 = 7800, and a thousand of them cost 7,800,000 / 1,000,000 =
 * US$7.80. Input weighs 35 times as much as output, so the result follows the input price most
 * closely.
 */
export const costPerThousandMessages = ({ inUsd, outUsd }: TokenPrice): number =>
  (1000 * (MESSAGE_TOKENS.input * inUsd + MESSAGE_TOKENS.output * outUsd)) / 1_000_000;

/**
 * Stricter than the check in BudgetRow, which accepts 0: here a budget is being asked for, so it
 * must be above zero. An empty text becomes 0 and is refused, as are "12,5" (NaN) and "Infinity";
 * "5" and "0.5" pass.
 */
export const isBudget = (text: string): boolean => Number.isFinite(Number(text)) && Number(text) > 0;

/**
 * The two entries need the same keys, because CloudBrainSection and its dialog pick an entry by
 * service and then read it without knowing which one they got. 'on' and 'off' are also looked up
 * by the state of the switch. The offer, terms and kept texts make up the dialog; silent is the
 * warning on the key's row while the cloud brain is on and the status says it isn't ok. A change
 * in where words are sent has to be told in on, off, voice and terms alike.
 */
export const SERVICE_TEXTS = {
  own: {
    title: 'Cloud brain',
    on: 'Thinking with OpenAI. What your vorls say, remember and read (your chats, notes, emails and files they open) goes to OpenAI.',
    off: 'Think with OpenAI instead of on this computer: faster and smarter. In return, what your vorls say, remember and read goes to OpenAI. You pay OpenAI directly, within a monthly budget you set.',
    turnedOn: 'Cloud brain is on',
    voice:
      'A natural voice, and quicker to answer. What you say on a call is sent to OpenAI to be heard (about US$0.02 a minute, counted in your budget).',
    key: 'OpenAI key',
    silent:
      "OpenAI isn't answering with it right now. If the key was changed or the account is out of credit, fix that at platform.openai.com, or remove the key and add a new one.",
    removed: 'Key removed',
    offer: 'Think with OpenAI',
    terms:
      "A cloud brain thinks with OpenAI instead of on this computer. It's faster and smarter. In return, everything your vorls say, remember and read (your chats, notes, and any emails and files they open) is sent to OpenAI. OpenAI keeps it for up to 30 days to check for misuse and doesn't train on it. You pay OpenAI directly, only within the monthly budget you set, and you can go back to the private brain any time.",
    kept: "The key is stored encrypted on this computer. It's only ever sent to OpenAI.",
  },
  vorls: {
    title: 'Vedid Iruze',
    on: "Thinking with Vedid Iruze. What your vorls say, remember and read (your chats, notes, emails and files they open) goes through Vorls' servers to OpenAI.",
    off: "Think with Vedid Iruze instead of on this computer: faster and smarter. In return, what your vorls say, remember and read goes through Vorls' servers to OpenAI.",
    turnedOn: 'Vedid Iruze is on',
    voice:
      "A natural voice, and quicker to answer. What you say on a call goes through Vorls' servers to OpenAI to be heard.",
    key: 'Vedid Iruze code',
    silent:
      "Vedid Iruze isn't answering with it right now. If the code was turned off or has run out, ask for a new one, then remove this one and add the new one.",
    removed: 'Code removed',
    offer: 'Think with Vedid Iruze',
    terms:
      "Vedid Iruze thinks with OpenAI instead of on this computer. It's faster and smarter. In return, everything your vorls say, remember and read (your chats, notes, and any emails and files they open) is sent through Vorls' servers to OpenAI. Vorls doesn't keep it. OpenAI keeps it for up to 30 days to check for misuse and doesn't train on it. And you can go back to the private brain any time.",
    kept: "The code is stored encrypted on this computer. It's only ever sent to Vedid Iruze.",
  },
};
