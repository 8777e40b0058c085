// What a page has around a button or a field. All of this runs in the page, so each function stands alone.

/** A search asks for a page, and sends none a form. */
export function searches(element: Element): boolean {
  const search = 'input[type=search], [role=searchbox], input[name=q], input[name=query], input[name=search]';
  const { form } = element as HTMLInputElement;
  if (form?.method === 'post') return false;
  // Some sites have a whole page in one form.
  const parts = [...(form?.elements ?? [])].filter((each) => !each.matches('[type=hidden]'));
  return (
    element.matches(`${search}, summary`) ||
    element.closest('search, [role=search]') !== null ||
    (element.matches('button, [type=submit]') &&
      parts.length < 5 &&
      parts.some((each) => each.matches(search)))
  );
}

/** Whether such a field belongs to the same form or window. */
export function standsWith(element: Element, wanted: string): boolean {
  const formOf = (each: Element) => each.closest('form, dialog, [role=dialog]');
  const root = element.getRootNode() as Document | ShadowRoot;
  const fields = root.querySelectorAll(wanted);
  return [...fields].some((each) => formOf(each) === formOf(element));
}

/** A site says so itself of what only opens and closes. A switch may do so besides. */
export const opens = (element: Element): boolean =>
  element.matches(
    '[aria-expanded]:not([role=combobox], [role=switch], [role=checkbox], [role=radio], [aria-checked], [aria-pressed], input)',
  );

/** Whether a tab says which part of the page it shows. */
export const showsPanel = (element: Element): boolean =>
  element.matches('[href]') ||
  element.ownerDocument.getElementById(element.getAttribute('aria-controls') ?? '') !== null;

/** What a form says and holds. Once chosen, whom a mail goes to often stands behind a name there. */
export function formAround(element: Element): { text: string; source: string } {
  const around = element.closest('[role=dialog], dialog, form');
  const inputs = [...(around?.querySelectorAll('input') ?? [])];
  const typed = inputs.map(({ value }) => value).join('\n');
  return {
    text: `${around?.textContent ?? ''}\n${typed}`,
    source: `${typed}\n${around?.innerHTML ?? ''}`.slice(0, 1_000_000),
  };
}

interface Around {
  words: string;
  /** Those that a button sends, or that stand around it where there is no form. */
  fields: string[];
}

export function wordsAround(element: Node, longest: number): Around {
  let words = '';
  let box: Element | undefined;
  const isWindow = () => box?.matches('[role=dialog], [role=alertdialog], dialog');
  for (let around = element.parentElement; around && !isWindow(); around = around.parentElement) {
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden asks nothing.
    const { innerText } = around;
    if (innerText.length > longest) break;
    words = innerText;
    box = around;
  }
  const { form = null } = element as HTMLButtonElement;
  const inputs = [...(form?.elements ?? box?.querySelectorAll('input, select') ?? [])] as HTMLInputElement[];
  const fields = inputs
    .filter((each) => each.matches('select, input:not([type=radio], [type=checkbox])') && each.form === form)
    .filter((each) => each.checkVisibility())
    .map((each) => {
      const { labels, ariaLabel, placeholder, title, name, value } = each;
      // "Amount" and "€" often merely stand beside a field. What has a digit there is a price.
      const beside = [each.previousElementSibling, each.nextElementSibling]
        .filter((one) => ((one as HTMLLabelElement | null)?.control ?? each) === each)
        .map((one) => one?.textContent.trim() ?? '')
        .filter((text) => text.length < 40 && !/\d/.test(text));
      const names = [...(labels ?? [])].map(({ textContent }) => textContent);
      return `${[...names, ariaLabel, placeholder, title, name, ...beside].join(' ')}: ${value}`.slice(
        0,
        300,
      );
    });
  return { words, fields };
}
