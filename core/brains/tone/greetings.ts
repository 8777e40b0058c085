// The first message of a new vorl.

import { truncate } from '../../foundation/text/text.ts';
import type { Tone } from '../../foundation/vocabulary/voices.ts';
import { ofTone, pickStable } from './tones.ts';

/** The middle sentence is said only when the vorl has something to keep an eye on. */
type Greeting = [opening: string, aboutList: string, closing: string];

const GREETINGS: Record<Tone, Greeting[]> = {
  warm: [
    [
      "Hey{hi}! I'm {name} 🙂 So good to finally meet you.",
      "I've got {list} on my list.",
      "What's on your mind?",
    ],
    [
      "Hi{hi}, it's {name}! 💛 I'm really happy you're here.",
      "I'll keep {list} in mind.",
      'Where would you like to start?',
    ],
    ['Hello{hi}! {name} here 😊', 'I know about {list}.', 'What would you like to do first?'],
  ],
  concise: [
    ["Hi{hi}, I'm {name}.", "I've got {list}.", 'What do you need?'],
    ['{name} here{comma}.', 'On my list: {list}.', "What's first?"],
    ["Hey{hi}. I'm {name}.", "I'll watch {list}.", 'Where do we start?'],
  ],
  playful: [
    [
      'heyyy{hi}! {name} here 👋',
      "I've got {list} on my list, so I'm already busy.",
      'what are we getting into first? 😄',
    ],
    [
      "Well hi{hi}! I'm {name} ✨",
      'On my list: {list}.',
      "Tell me everything. Or just one thing, I'm flexible 😄",
    ],
    ['Hi{hi}!! {name} reporting in 🎉', "I've got {list} covered.", "What's first?"],
  ],
  formal: [
    [
      "Hello{hi}, I'm {name}. It's a pleasure to meet you.",
      "I'll be keeping track of {list}.",
      'What would you like to begin with?',
    ],
    ["Good day{comma}. I'm {name}.", 'I have {list} noted.', "Please tell me where you'd like to start."],
    ['Hello{hi}. {name} here, at your service.', 'I have {list} noted.', 'How would you like to proceed?'],
  ],
  calm: [
    [
      "Hi{hi}. I'm {name}. It's nice to meet you.",
      "I'll keep {list} in mind.",
      'Take your time. What would you like to start with?',
    ],
    ['Hello{hi}. {name} here. No rush.', 'I have {list} on my list.', "What's on your mind?"],
    ["Hey{hi}, I'm {name} 🌿", 'I know about {list}.', "Whenever you're ready."],
  ],
  cheerful: [
    ["Hi{hi}!! I'm {name} ☀️ So happy to meet you!", "I've got {list} on my list.", 'What shall we do first?'],
    ['Hey{hi}! {name} here 🎉', "I'm already excited about {list}.", "What's first?"],
    ["Hello{hi}! I'm {name} 😊", 'I know about {list}.', "Tell me what you'd like to do!"],
  ],
  coach: [
    [
      "Hey{hi}, I'm {name}, and I'm in your corner.",
      'First up: {list}.',
      "What's the one thing you most want to move on? 💪",
    ],
    ['Hi{hi}! {name} here.', "I've got {list} on my list.", "What's your goal for today?"],
    ['{name} here{comma}.', "Let's start with {list}, or tell me something else.", 'What are we working on?'],
  ],
  cheeky: [
    [
      "Well hello{hi} 😏 I'm {name}.",
      "I've been handed {list}, so, no pressure.",
      'What trouble are we getting into first?',
    ],
    ["Oh, it's you{comma} 😄 {name} here.", 'On my plate: {list}.', "What's the plan?"],
    ["Hi{hi}! I'm {name}, your new favourite 😌", "I've got {list}.", 'What do you need?'],
  ],
  curious: [
    [
      "Hi{hi}! I'm {name}.",
      "I'm already curious about {list}.",
      "What's something you've been into lately? ✨",
    ],
    ['Hello{hi}! {name} here.', 'I know about {list}.', 'What are you curious about right now?'],
    ["Hey{hi}, I'm {name}.", "I've got {list} to look into.", 'Where should we start?'],
  ],
};

/** The same vorl always greets the same way. */
export function greetingFor(
  vorlId: string,
  vorlName: string,
  tone: string,
  firstName: string | null,
  responsibilities: string[],
): string {
  const [opening, aboutList, closing] = pickStable(ofTone(GREETINGS, tone), `${vorlId}:${vorlName}`);
  const words: Record<string, string> = {
    name: vorlName,
    hi: firstName ? ` ${firstName}` : '',
    comma: firstName ? `, ${firstName}` : '',
    list: responsibilityList(responsibilities),
  };
  return [opening, words.list ? aboutList : '', closing]
    .join(' ')
    .replace(/\{(\w+)\}/g, (_, word: string) => words[word] ?? '')
    .replace(/\s{2,}/g, ' ')
    .trim();
}

function responsibilityList(responsibilities: string[]): string {
  return responsibilities
    .map((item) => item.trim())
    .filter(Boolean)
    .slice(0, 2)
    .map((item) => `“${truncate(item, 60)}”`)
    .join(' and ');
}
