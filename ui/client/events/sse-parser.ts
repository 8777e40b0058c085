export interface ServerEvent {
  event: string;
  data: string;
}

/** Reads server-sent events from a text that arrives in pieces. */
export class SseParser {
  #unread = '';
  #endedOnReturn = false;

  /** Answers the events that are complete now. */
  push(chunk: string): ServerEvent[] {
    // A line's end of two characters can be cut in the middle.
    const text = this.#endedOnReturn ? chunk.replace(/^\n/, '') : chunk;
    if (chunk) this.#endedOnReturn = chunk.endsWith('\r');
    const blocks = (this.#unread + text.replace(/\r\n?/g, '\n')).split('\n\n');
    this.#unread = blocks.pop() ?? '';
    return blocks.flatMap(eventsOf);
  }
}

function eventsOf(block: string): ServerEvent[] {
  let event = 'message';
  const data: string[] = [];
  for (const line of block.split('\n')) {
    const [, field, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line) ?? [];
    if (field === 'event') event = value;
    if (field === 'data') data.push(value);
  }
  return data.length > 0 || event !== 'message' ? [{ event, data: data.join('\n') }] : [];
}
