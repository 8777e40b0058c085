// Makes the stand-in brain behave like a vorl, for trying Kelvo out by hand without a model:
// "find out …" or "write me …" starts a project, "find out which …" one that asks back, and "clean up …" one that
// needs an approval.

import type { Answer, BrainRequest, Reply } from './brain.ts';

export function believableAnswer(request: BrainRequest): Answer {
  if (request.kind !== 'talk' || request.tools.length === 0) return undefined;
  const isProject = request.tools.includes('ask_owner');
  return isProject ? workOn(request) : chat(request);
}

function chat({ system, words, tools, toolResults }: BrainRequest): Reply {
  if (toolResults.length > 0)
    return { text: "It's under way. You'll hear from me as soon as I have something." };

  const others = othersInGroup(system);
  const speaker = others.find((name) => words.startsWith(`${name}: `));
  if (speaker) return { text: `I'm with ${speaker} on this one.` };

  const errand = /\b(?:find out|look into|write me|clean up)\b.*/is.exec(words)?.[0];
  if (!errand || !tools.includes('start_task')) {
    const question = others[0] ? ` @${others[0]}, what do you think?` : '';
    return { text: smallTalk(words) + question };
  }
  const title = errand.charAt(0).toUpperCase() + errand.slice(1, 80);
  return { text: 'Ooh, let me see.', toolCalls: [{ name: 'start_task', input: { title, goal: errand } }] };
}

/** The other vorls of a group; none in a vorl's own chat. */
function othersInGroup(system: string): string[] {
  return /in a group chat.*? vorls(?: of theirs)?: (.+?)\. You/.exec(system)?.[1]?.split(/, | and /) ?? [];
}

function smallTalk(words: string): string {
  const quote = `“${words.trim().slice(0, 60)}”`;
  if (/^\s*(hi|hey|hello|good (morning|evening))\b/i.test(words)) return 'Hey! What are you up to today?';
  if (/\b(thanks|thank you)\b/i.test(words)) return 'Any time!';
  if (words.trim().endsWith('?'))
    return `${quote} Hmm. My gut says yes. Say “find out” and I'll really check.`;
  return `${quote} I like that. What happened next?`;
}

/** One step of a project: a question, a command or the finished work, each once, and then a closing word. */
function workOn({ messages, tools }: BrainRequest): Reply {
  const brief = String(messages[1]?.content);
  const goal = /Goal:\n(.*)/.exec(brief)?.[1] ?? '';
  const called = messages.flatMap((message) =>
    message.role === 'assistant' ? (message.tool_calls ?? []) : [],
  );
  const isNext = (tool: string) =>
    tools.includes(tool) && !called.some((call) => call.function.name === tool);

  if (/\bwhich\b/i.test(goal) && isNext('ask_owner')) {
    const input = { question: 'What matters most to you here?', options: ['The price', 'The quality'] };
    return { toolCalls: [{ name: 'ask_owner', input }] };
  }
  if (/\bclean up\b/i.test(goal) && isNext('run_command')) {
    const input = { command: 'rm -rf ../old-downloads' };
    return { text: 'These old downloads can go.', toolCalls: [{ name: 'run_command', input }] };
  }
  if (isNext('hand_in')) return { toolCalls: [{ name: 'hand_in', input: finishedWork(goal) }] };
  return { text: "I've written it up for you. In short: the second option looks best." };
}

function finishedWork(goal: string) {
  const body = `> **Recommendation:** go for the second option.

## What I compared

Both do what you asked for. The second costs a little more and keeps longer.

| Option | Price | Verdict |
|---|---|---|
| First | R 120 | Good |
| Second | R 150 | **Better** |

## What speaks against it

Nothing that I found. It comes in *one colour* only.

## What I left out

Everything over R 200.

## Next

- Sleep on it.
- Then go for the second.`;
  return { title: goal.slice(0, 120) || 'What I found', summary: 'The second option looks best.', body };
}
