// People stop to think in the middle of a sentence. A full stop tells nothing of it: hearing sets one at every pause.

/** Words that others must follow. "A call" may be the end, "remind me to call" isn't. */
const OPEN_ENDINGS = [
  'a|an|the|my|your|his|our|their|every|another|to|of|for|with|from|at|by|about|into|than',
  'and|or|but|because|if|when|while|until|which|whose|i|we|he|she|they|is|are|was|were|am|um|uh|er|hmm',
  'tell|ask|send|find|buy|get|give|add|need|want|write|set|put|make|remind me|show me|let me|look for',
  '(?<!\\b(?:a|the|this|that|my|your|phone|video) )(?:call|book|text|email)',
].join('|');

const UNFINISHED = new RegExp(`(?:,|…|\\.\\.|\\b(?:${OPEN_ENDINGS})[.?!]?)$`, 'i');

/** Whether the owner may have said all they wanted to. */
export const soundsFinished = (text: string): boolean => !UNFINISHED.test(text.trim());
