/*
 * Lets a vorl post an idea to its owner as a message with status open. `run` checks the wording,
 * then the pace, then the grounds, and the first check that fails returns a text that tells the
 * brain how to go on, with nothing posted.
 */
import { z } from 'zod';
import { failed } from '../../tools/tool.ts';
import { isGrounded, suggestionGrounds, suggestionPace, suggestionsOf } from '../people/suggestions.ts';
import { projectTitle } from './project-tools.ts';
import { defineBuiltInTool } from './runtime-services.ts';

/**
 * Keyed by what `suggestionPace` returns, so a further reason there needs a line here.
 */
const WHY_NOT_NOW = {
  waiting: 'One of your ideas is still waiting for their answer.',
  today: "You've already made a suggestion today.",
  paused: 'They turned down your last two ideas, so give it a rest.',
};

export const suggest = defineBuiltInTool({
  name: 'suggest',
  description:
    'Offer them one thing you could do: they accept, which starts it as a project, or dismiss it. For an idea that you ' +
    'find during background research, instead of acting alone. It must follow from something they actually told you ' +
    '(your instructions, what you keep an eye on, your notes or your chat), quoted in because. Write it as you would ' +
    'say it to them.',
  input: z.object({
    title: projectTitle.describe("What you'd do, in a few words, starting with a verb"),
    why: z
      .string()
      .min(1)
      .max(500)
      .describe('One or two sentences to them, in your own voice: what you noticed and why it helps'),
    because: z
      .string()
      .min(3)
      .max(400)
      .describe(
        'The words from their instructions, your notes or your chat that this follows from, copied as they are',
      ),
    goal: z.string().min(1).describe('The project goal if they accept'),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  summarize: ({ title }) => `Suggest: ${title}`,
  async run({ title, why, because, goal }, { services, vorl, task }) {
    const { store, clock } = services;
    // Only what speaks to the owner is tested, not `goal` or `because`. Whole words count in
    // either case: "your Owner's mail" fails, "ownership" passes.
    if (/\bowner\b/i.test(`${title}\n${why}`)) {
      return failed(
        'Talk to them directly: say "you" or "I", never "the owner" or "your owner". Write it again.',
      );
    }
    // Pace comes before grounds, so a brain that may not suggest now isn't sent to look for better
    // words to quote.
    const pace = suggestionPace(suggestionsOf(store, vorl.id), clock.now());
    if (pace) return failed(`${WHY_NOT_NOW[pace]} Finish with "Nothing to suggest right now."`);
    if (!isGrounded(because, suggestionGrounds(store, vorl))) {
      return failed(
        "That doesn't follow from anything they've told you. Copy the words from their instructions, what you keep an eye on, your notes or your chat that it comes from. If you can't, don't suggest it: finish with \"Nothing to suggest right now.\"",
      );
    }
    // The text is `why` alone. Title, goal and quote travel in `data`, and without a task `taskId`
    // stays undefined.
    services.writing.postMessage({
      vorlId: vorl.id,
      kind: 'suggestion',
      text: why,
      taskId: task?.id,
      data: { title, goal, because, status: 'open' },
    });
    return { content: 'Suggestion posted.' };
  },
});
