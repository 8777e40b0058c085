/** Whether a value from outside is a JSON object: no list, no null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The object that a JSON text holds; an empty one for any other text. */
export function recordIn(text: string): Record<string, unknown> {
  const value = valueIn(text);
  return isRecord(value) ? value : {};
}

/** The list that a JSON text holds; an empty one for any other text. */
export function listIn(text: string): unknown[] {
  const value = valueIn(text);
  return Array.isArray(value) ? value : [];
}

function valueIn(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/**
 * The JSON value that a brain or an app wrote, also one with line breaks inside its strings; undefined for any other text. Of two fields
 * with one name, only the last would be left: then it is no more than a text.
 */
export const writtenJson = (text: string): unknown =>
  wholeValueIn(text) ?? wholeValueIn(text.replace(/"(?:[^"\\]|\\.)*"?/gs, inOneLine));

function wholeValueIn(text: string): unknown {
  let kept = -1;
  try {
    const value = JSON.parse(text, function (this: unknown, _, each) {
      if (!Array.isArray(this)) kept += 1;
      return each;
    });
    // Also the strings that are no names: one can hold a ":".
    const names = text.match(/"(?:[^"\\]|\\.)*"(?:\s*:)?/gs)?.filter((part) => part.endsWith(':')) ?? [];
    return names.length === kept ? value : undefined;
  } catch {
    return undefined;
  }
}

const inOneLine = (string: string) =>
  string.replaceAll('\r', '').replaceAll('\n', '\\n').replaceAll('\t', '\\t');
