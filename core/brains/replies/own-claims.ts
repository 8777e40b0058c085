// What a reply claims in the vorl's own name, and not in a letter that it drafts or a text that it quotes.

/** A letter that it drafts begins so, on a line of its own, and goes on to the end. */
const DRAFT =
  /^(?:subject:.*|(?:hi|hey|hello|dear|good (?:morning|afternoon|evening))\b[^.!?\n]{0,60}[,:])[ \t]*$/im;

/** The reply with quotes, drafts and code made unreadable: what they claim isn't what the vorl claims. */
export function ownClaims(reply: string): string {
  const draft = DRAFT.exec(reply)?.index ?? reply.length;
  const quoted = reply
    .slice(0, draft)
    .replace(/```[^`]*(?:```|$)|^>.*$|"[^"\n]*"|“[^“”\n]{0,400}”|«[^«»\n]{0,400}»/gm, hidden);
  return quoted + hidden(reply.slice(draft));
}

const hidden = (text: string) => text.replace(/[\p{L}\p{N}?]/gu, '_');
