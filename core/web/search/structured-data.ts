// The facts that a page gives to machines.

import { attributesOf, type HtmlToken } from '../../foundation/text/html/html-tokens.ts';
import { isRecord } from '../../foundation/text/json.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';

const MOST_LEVELS = 8;

/** The wanted things among those that the page states. They stand in lists, and lists in other things. */
export function statedThings(tokens: HtmlToken[], isWanted: (thing: JsonObject) => boolean): JsonObject[] {
  const thingsIn = (data: unknown, levels: number): JsonObject[] => {
    if (levels === 0) return [];
    if (Array.isArray(data)) return data.flatMap((each) => thingsIn(each, levels - 1));
    if (!isRecord(data)) return [];
    if (isWanted(data)) return [data];
    const inside = [data['@graph'], data.mainEntity, data.itemListElement, data.item];
    return inside.flatMap((each) => thingsIn(each, levels - 1));
  };
  return statementsOf(tokens).flatMap((data) => thingsIn(data, MOST_LEVELS));
}

function statementsOf(tokens: HtmlToken[]): unknown[] {
  return tokens.flatMap((token, at) => {
    const tag = tokens[at - 1];
    if (token.type !== 'raw' || tag?.type !== 'open') return [];
    if (attributesOf(tag).get('type') !== 'application/ld+json') return [];
    try {
      return [JSON.parse(token.text)];
    } catch {
      return [];
    }
  });
}
