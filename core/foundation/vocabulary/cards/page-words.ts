// What a card shows of a step on a web page: what stands in its fields, and below that what the page says around the button.

export interface PageStep {
  filledIn: string;
  /** Line by line, and never empty ones. */
  says: string[];
}

/** What is filled in can hold these words, too. So they stand there even if the page says nothing, and the last ones count. */
const SAYS = '\n\nThe page says:';

export const writePageStep = ({ filledIn, says }: PageStep): string => [filledIn + SAYS, ...says].join('\n');

export function readPageStep(text: string): PageStep {
  const at = text.lastIndexOf(SAYS);
  if (at < 0) return { filledIn: text, says: [] };
  // What follows an empty line was said about the card.
  const [says = '', ...remarks] = text.slice(at + SAYS.length).split('\n\n');
  return {
    filledIn: [text.slice(0, at), ...remarks].join('\n\n').trim(),
    says: says.split('\n').filter(Boolean),
  };
}
