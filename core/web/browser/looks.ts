// Scripts that only look at a page run in a world of their own. Where its own scripts run, a page can replace all that they use, and
// so hear each look: by how many there are, and when, a brain could tell it anything.

import type { Frame, Locator } from 'playwright-core';
import { newId } from '../../foundation/identifiers.ts';

/** So many lists of elements a document keeps at a time. */
const MOST_KEPT = 10;

/** Answers with what a script tells of a document or an element, which has to fit into JSON. */
export async function look<Answer, Arg = undefined>(
  at: Frame | Locator,
  script: string | ((root: never, arg: Arg) => Answer),
  arg?: Arg,
): Promise<Answer> {
  const answer = typeof script === 'string' ? script : `(${script})(root, ${JSON.stringify(arg)})`;
  const told = found(
    at,
    `Object.assign(document.createElement('p'), { textContent: JSON.stringify(${answer}) ?? 'null' })`,
  );
  return JSON.parse((await told.textContent({ timeout: 0 })) ?? 'null');
}

/** An element on a page. */
export class PageElement {
  readonly #frame: Frame;
  /** To do something with it, which the page hears. */
  readonly locator: Locator;

  constructor(frame: Frame, locator: Locator) {
    this.#frame = frame;
    this.locator = locator;
  }

  ownerFrame(): Frame {
    return this.#frame;
  }

  evaluate<Answer, Arg = undefined>(
    script: string | ((element: Element, arg: Arg) => Answer),
    arg?: Arg,
  ): Promise<Answer> {
    return look(this.locator, script, arg);
  }
}

/** The elements that a script lists, each with what it tells of them. */
export async function listed(
  frame: Frame,
  script: string,
): Promise<{ told: unknown; element: PageElement }[]> {
  const key = newId('list');
  const all = await look<unknown[]>(
    frame,
    `(() => {
      const list = ${script};
      kept.set('${key}', list.map(({ element }) => element));
      if (kept.size > ${MOST_KEPT}) kept.delete(kept.keys().next().value);
      return list.map(({ element, ...told }) => told);
    })()`,
  );
  const elementAt = (at: number) =>
    found(
      frame,
      `{
        const element = kept.get('${key}')?.[${at}];
        if (!element?.isConnected) throw new Error('That is gone from the page.');
        return element;
      }`,
    );
  return all.map((told, at) => ({ told, element: new PageElement(frame, elementAt(at)) }));
}

/** `launchBrowser` has taught the browser to find things so. */
const found = (at: Frame | Locator, script: string): Locator =>
  at.locator(`unheard=${encodeURIComponent(script).replaceAll("'", '%27')}`);
