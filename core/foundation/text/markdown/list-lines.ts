/** The first line of a list item. */
export interface ItemLine {
  indent: number;
  marker: string;
  ordered: boolean;
  /** Whether its box is ticked; null without one. */
  task: boolean | null;
  content: string;
}

export function itemOf(line = ''): ItemLine | null {
  const found = /^( *)([-*+•]|\d{1,9}[.)])(?: +(.*))?$/s.exec(line);
  if (!found) return null;
  const [, indent = '', marker = '', content = ''] = found;
  const [box = '', tick] = /^\[([ xX])\] +/.exec(content) ?? [];
  return {
    indent: indent.length,
    marker,
    ordered: /\d/.test(marker),
    task: tick === undefined ? null : tick !== ' ',
    content: content.slice(box.length),
  };
}
