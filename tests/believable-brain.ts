// Makes the stand-in brain chat like a vorl, for trying Kelvo out by hand without a model.

import type { Answer, BrainRequest, Reply } from './stand-in-brain.ts';

/**
 * Gives undefined for other kinds of request and for talk that offers no tools. The offer of
 * start_task tells the two roles apart: with it the request is answered as chat, without it as
 * work on a project.
 */
export function believableAnswer(request: BrainRequest): Answer {
  if (request.kind !== 'talk' || request.tools.length === 0) return undefined;
  return request.tools.includes('start_task') ? chat(request) : workOn(request);
}

function chat({ words, tools, toolResults }: BrainRequest): Reply {
  // Must come before the words are matched: with a tool result at hand, the same words would
  // otherwise ask for start_task again.
  if (toolResults.length > 0)
    return { text: "I've started on it. You'll hear from me as soon as I have something." };
  if (tools.includes('start_task') && /\b(find out|look into|research|clean up)\b/i.test(words)) {
    // Cuts everything up to and including the first of these phrases: "Please look into ferry
    // times" becomes "ferry times". "Clean up" isn't among them, so such a message stays whole,
    // and so does a bare "Find out", which would leave an empty title.
    const title = words.replace(/^.*?\b(find out|look into|research)\b/i, '').trim() || words;
    const goal = `${words}\n\nDone when they have a clear answer.`;
    return {
      text: 'Ooh, let me see.',
      toolCalls: [{ name: 'start_task', input: { title: title.slice(0, 80), goal } }],
    };
  }
  return { text: smallTalk(words) };
}

function smallTalk(words: string): string {
  if (/^\s*(hi|hey|hello|good (morning|evening))\b/i.test(words)) return 'Hey! What are you up to today?';
  if (/\b(thanks|thank you)\b/i.test(words)) return 'Any time!';
  if (/\b(sad|tired|stressed|awful)\b/i.test(words))
    return "Oh no. That sounds heavy. Want to tell me what's going on?";
  if (words.trim().endsWith('?'))
    return `Hmm, “${shortened(words)}” I'd say yes, but ask me to find out and I'll check.`;
  return `“${shortened(words)}” I like that. What happened next?`;
}

/** One project: asks when there is a choice, runs a command that needs an approval when told to clean up, hands in. */
function workOn({ messages, tools }: BrainRequest): Reply {
  const brief = JSON.stringify(messages[1]?.content ?? '');
  const hasCalled = (tool: string) =>
    messages.some(
      (message) =>
        message.role === 'assistant' && message.tool_calls?.some((call) => call.function.name === tool),
    );
  // What was called is read from the messages, so nothing is remembered between requests. Each
  // tool is called at most once in a conversation, and repeated requests move on from step to step
  // until only the closing sentence is left.
  const shouldCall = (tool: string) => tools.includes(tool) && !hasCalled(tool);

  if (/\bwhich|choose|or\b/i.test(brief) && shouldCall('ask_owner')) {
    const input = { question: 'What matters most to you here?', options: ['The price', 'The quality'] };
    return { toolCalls: [{ name: 'ask_owner', input }] };
  }
  if (/\bclean up\b/i.test(brief) && shouldCall('run_command')) {
    const input = { command: 'rm -rf ~/Downloads/old' };
    return { text: 'These old downloads can go.', toolCalls: [{ name: 'run_command', input }] };
  }
  if (shouldCall('hand_in')) {
    const input = {
      title: 'What I found',
      summary: 'Short answer: it works out well.',
      body: '## In short\n\nIt works out well.\n\n| Option | Verdict |\n|---|---|\n| First | Good |\n| Second | Better |\n\n## Next\n\n- Sleep on it\n- Pick the second',
    };
    return { toolCalls: [{ name: 'hand_in', input }] };
  }
  return { text: "Done! I've written it up for you. The second option looks best." };
}

function shortened(words: string): string {
  return words.length > 60 ? `${words.slice(0, 60)}…` : words;
}
