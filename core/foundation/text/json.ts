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

/** The JSON value that a brain wrote, also one with line breaks inside its strings; undefined for any other text. */
export function writtenJson(text: string): unknown {
  return valueIn(text) ?? valueIn(text.replace(/"(?:[^"\\]|\\.)*"?/gs, inOneLine));
}

const inOneLine = (string: string) =>
  string.replaceAll('\r', '').replaceAll('\n', '\\n').replaceAll('\t', '\\t');
