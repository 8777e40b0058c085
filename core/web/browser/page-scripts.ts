// What runs inside a page. Plain text, since nothing of Kelvo's or its bundler's exists there.

/** Every link, button and field that can be seen, with the name that a person would call it by. */
const SHOWN = `(() => {
  const tidy = (text) => (text ?? '').replace(/\\s+/g, ' ').trim().slice(0, 120);
  const all = (root) =>
    [...root.querySelectorAll('*')].flatMap((each) => (each.shadowRoot ? [each, ...all(each.shadowRoot)] : each));
  const saysAnything = (text) => /[\\p{L}\\p{N}]/u.test(text);
  const kindOf = (element) => {
    // Links that lead nowhere do something at once.
    if (element.matches('a[data-method], a[data-turbo-method], a[href=""], a[href$="#"], a[href$="#!"], a[href^="javascript:" i], [role=link]:not([href])'))
      return 'button';
    if (element.matches('a[href]')) return 'link';
    if (element.matches('input[type=password], input[autocomplete*=password]')) return 'password';
    if (element.matches('input[type=checkbox], input[type=radio], [role=checkbox], [role=radio], [role=switch]'))
      return 'choice';
    if (element.matches('button, summary, [role=button], [role=tab], [role=menuitem], [role=option], [role=row][tabindex], ' +
      'input[type=submit], input[type=button], input[type=reset], input[type=image]')) return 'button';
    if (element.matches('input:not([type=file]), textarea, select, [contenteditable=""], [contenteditable=true]'))
      return 'field';
    return null;
  };
  const wordsOf = (label, element) => label.innerText.replace(element.innerText, '');
  const namesOf = (element, kind) => {
    const said = (name) => element.getAttribute(name);
    const labelledBy = (said('aria-labelledby') ?? '').split(' ').map((id) => element.getRootNode().getElementById(id));
    const labels = [...labelledBy, ...(element.labels ?? [])].filter(Boolean).map((label) => wordsOf(label, element));
    const isPressed = kind === 'link' || kind === 'button';
    // Many icons are words in a font of pictures: "shopping_cart Buy now".
    const icons = [...element.querySelectorAll('[aria-hidden=true]')].map((each) => each.innerText ?? '');
    const pictures = [...element.querySelectorAll('[alt], svg title')];
    return [
      isPressed ? element.innerText || said('value') : '',
      isPressed ? icons.reduce((text, icon) => text.replace(icon, ''), element.innerText ?? '') : '',
      labels.join(' '),
      said('aria-label'),
      said('placeholder'),
      said('title'),
      said('alt') ?? pictures.map((each) => each.getAttribute('alt') ?? each.textContent).join(' '),
      kind === 'choice' ? element.innerText : '',
    ].map(tidy).filter(Boolean);
  };
  // What stands inside, also from outside a button that a site has made itself, or else what its site calls it: "sendButton"
  const hintsAt = (element) => {
    const read = (name) => element.getAttribute(name)?.replace(/([a-z])([A-Z])/g, '$1 $2');
    const slotted = [...element.querySelectorAll('slot')].flatMap((slot) => slot.assignedNodes({ flatten: true }));
    const words = slotted.map((each) => each.innerText ?? each.data).join(' ');
    const inside = [...element.querySelectorAll('[aria-label], [title]')].map((each) => each.ariaLabel ?? each.title);
    const marks = ['name', 'id', 'type'].map(read).filter(Boolean);
    const more = marks.length > 0 ? [read('data-testid'), read('class')] : [];
    return [words, ...inside, ...marks, ...more].map(tidy).filter(Boolean);
  };
  // A picture or a sign mostly sends its form. The cross of a window is a mere button.
  const sendsForm = ({ form, type }, isSign) =>
    Boolean(form) && !(isSign && type === 'button') && (form.method === 'post' || form.querySelector('textarea') !== null);
  const found = all(document).flatMap((element) => {
    const kind = kindOf(element);
    const isShown = kind && element.checkVisibility({ visibilityProperty: true });
    if (!isShown) return [];
    const said = namesOf(element, kind);
    if (said.some(saysAnything)) return { element, kind, name: said[0], names: said };
    const sends = kind === 'button' && sendsForm(element, said.length > 0);
    // Many fields have their name merely before them.
    const before = tidy(element.previousElementSibling?.innerText).slice(0, 40);
    const hints = [kind === 'field' && saysAnything(before) && before, ...hintsAt(element), kind === 'field' && 'Field'];
    const names = [...said, ...hints, sends && 'Send'].filter(Boolean);
    // What a link without a word does, nobody can tell: "✓"
    return names.length > 0 ? { element, kind: kind === 'link' ? 'button' : kind, name: names[0], names } : [];
  });
  const ways = new Set();
  const isNew = (way) => !ways.has(way) && ways.add(way);
  const controls = found.filter(({ kind, name, element }) => kind !== 'link' || isNew(name + ' ' + element.href));
  for (const control of controls.filter(({ kind }) => kind === 'field')) {
    const { selectedOptions, value, innerText } = control.element;
    const chosen = selectedOptions && [...selectedOptions].map(({ label }) => label).join(', ');
    // The value of a list's item is its number.
    control.held = (chosen ?? (typeof value === 'string' ? value : innerText)).trim().slice(0, 20000);
  }
  // Of things with one name, each is known by the words of its row: the largest box that holds no other of them.
  const boxesAround = (element) => {
    const boxes = [];
    for (let box = element.parentNode ?? element.host; box; box = box.parentNode ?? box.host) boxes.unshift(box);
    return boxes;
  };
  const isAge = (text) => /^(\\p{L}+ )*\\d+ ?([smhd]|sec|sek|min|hour|day)\\p{L}*\\.?( ago)?$/iu.test(text);
  // A picture may be all that tells who somebody is, and a long text that they wrote shouldn't hide it.
  const textAt = ({ data, alt, parentElement }, name) => {
    const isShown = parentElement?.checkVisibility({ visibilityProperty: true }) &&
      !parentElement.closest('button, [role=button], option, textarea, [contenteditable=true]');
    const text = isShown ? tidy(data ?? alt) : '';
    const short = text.length > 30 ? text.slice(0, 29) + '…' : text;
    return saysAnything(text) && text !== name && !isAge(text) ? short + ' ' : '';
  };
  const textsIn = (box) => document.createTreeWalker(box, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  const wordsIn = (box, name) => {
    let words = '';
    for (const texts = textsIn(box); words.length < 60 && texts.nextNode(); ) words += textAt(texts.currentNode, name);
    return words.slice(0, 60).trim();
  };
  const wordsBefore = ({ element, name }, previous) => {
    let words = '';
    const texts = textsIn(element.getRootNode());
    texts.currentNode = element;
    while (words.length < 50 && texts.previousNode() && !previous?.element.contains(texts.currentNode))
      words = textAt(texts.currentNode, name) + words;
    return words && 'after ' + words.slice(-50).trim();
  };
  const sameNames = Map.groupBy(controls, ({ kind, name }) =>
    (kind === 'field' || kind === 'password') + name.toLowerCase());
  for (const same of sameNames.values()) {
    if (same.length === 1) continue;
    const boxes = same.map(({ element }) => boxesAround(element));
    const held = new Map();
    for (const box of boxes.flat()) held.set(box, (held.get(box) ?? 0) + 1);
    const rows = same.map(({ name }, at) =>
      boxes[at].filter((box) => held.get(box) === 1).map((box) => wordsIn(box, name)).find(Boolean));
    same.forEach((control, at) => {
      const isOwn = rows[at] && rows.indexOf(rows[at]) === rows.lastIndexOf(rows[at]);
      control.row = isOwn ? rows[at] : wordsBefore(control, same[at - 1]) || rows[at];
    });
  }
  return controls;
})()`;

/** Those that can be used. */
export const CONTROLS = `${SHOWN}
  .filter(({ element }) => !element.disabled)
  .map((control) => ({ ...control, href: control.element.href, role: control.element.getAttribute('role') }))`;

/** How many things there are that a page may offer for what is typed. */
export const OFFERED = `${CONTROLS}.filter(({ kind, role }) => kind === 'link' || role === 'option').length`;

/**
 * Evaluates to one object in the shape that frameSchema expects; an answer that doesn't fit makes
 * the parse in readOpenPage throw, which leaves an inner frame out and gives the main one a second
 * try. Elements are dropped here, so only plain values remain. Fields for cards, one-time codes
 * and editable areas report an empty `held`, while passwords and buttons have none at all and get
 * the schema's default. `row` is undefined unless several things share a name. The limits keep a
 * huge page bounded: of a list with 45 options, the first 30 are told, each with at most 60
 * characters.
 */
export const READ_PAGE = `({
  title: document.title.slice(0, 300),
  text: (document.body?.innerText ?? '').slice(0, 40000),
  isLoading: document.readyState === 'loading',
  controls: ${CONTROLS}.slice(0, 1000).map(({ element, kind, name, row, held }) => ({
    kind,
    name,
    row,
    held: element.matches('[contenteditable], [autocomplete^=cc-], [autocomplete=one-time-code]') ? '' : held,
    chosen: element.checked === true || element.ariaChecked === 'true',
    options: [...(element.options ?? [])].slice(0, 30).map(({ label }) => label.slice(0, 60)),
  })),
})`;

/**
 * What stands in the fields, passwords aside, and what is chosen, each with its name, also where nobody can change it any more:
 * many banks show a transfer so before it goes out. All of it: the end could do harm. First come those of the form of `root`, or next
 * around it: two may have asked for the same sum.
 * Long texts come last, since a card cuts the middle out, and it should tell whom something goes to.
 */
export const FILLED_IN = `(() => {
  const all = ${SHOWN}.flatMap(({ element, kind, name, held }) => {
    const isChosen = kind === 'choice' && (element.checked || element.ariaChecked === 'true');
    return held || isChosen ? { element, line: name + ': ' + (held || 'ticked') } : [];
  });
  let box = root.form ?? root;
  while (box && !all.some(({ element }) => box.contains(element))) box = box.parentNode ?? box.host;
  const { own = [], others = [] } = Object.groupBy(all, ({ element }) => (!box || box.contains(element) ? 'own' : 'others'));
  return [own, others].map((some) =>
    some.map(({ line }) => line).slice(0, 200).sort((one, other) => (one.length > 500) - (other.length > 500)).join('\\n'));
})()`;

/**
 * Gives a sign-in form's fields and the buttons that may send it; one that asks for the name first has no password field yet. `fillIn` writes straight
 * into them: what is typed goes wherever the focus is, and another site's frame can snatch that.
 */
export const LOGIN_FIELDS = `(() => {
  const all = ${CONTROLS};
  const controls = all.map(({ element }) => element);
  const password = controls.find((each) => each.matches('input[type=password]:not([autocomplete=new-password])'))
    ?? controls.find((each) => each.matches('input[type=password]'));
  const texts = controls
    .slice(0, password ? controls.indexOf(password) : undefined)
    .filter((each) => each.matches('input') && ['text', 'email', 'tel'].includes(each.type) && !each.readOnly);
  const user = password
    ? texts.findLast((each) => each.form === password.form && !/search/i.test(each.name + each.placeholder))
    : texts.find((each) => /user|login|identifier/i.test(each.autocomplete + each.name + each.id))
      ?? texts.find((each) => each.type === 'email' && texts.length === 1);
  const fill = (field, text) => {
    field.focus();
    // Past the setter that a page's framework lays over it, which would take the change for its own.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(field, text);
    field.dispatchEvent(new InputEvent('input', { bubbles: true, composed: true, inputType: 'insertText' }));
    field.dispatchEvent(new Event('change', { bubbles: true }));
  };
  const fillIn = (login) => {
    if (user && login.username) fill(user, login.username);
    if (password) fill(password, login.password);
  };
  const field = password ?? user;
  const buttons = all.filter(({ kind, element }) => field && kind === 'button' && element.form === field.form);
  const [sent] = field?.form ? buttons.filter(({ element }) => element.type === 'submit' || element.type === 'image') : [];
  const after = buttons.filter(({ element }) => field.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING);
  return { user, password, fillIn, pressed: (sent ? [sent] : after.slice(0, 3)).map(({ name }) => name) };
})()`;

/**
 * Wraps the single answer of LOGIN_FIELDS in a list, so the result has the form of CONTROLS:
 * objects that each carry an `element`. There is one entry even where no sign-in field was found,
 * then with an undefined `element` and an empty `pressed`, so callers have to check for that. The
 * password field stands for the form where there is one, else the field for the name. `pressed`
 * holds names, not elements: just the first submit button of the form, or without one up to three
 * buttons that follow the field, so five of them would give the first three.
 */
export const LOGIN_BUTTONS = `[${LOGIN_FIELDS}].map(({ user, password, pressed }) => ({ element: password ?? user, pressed }))`;

/**
 * Keeps a page from being pressed within half a second after it came up: the second half of a double click would press
 * "Allow" there, which nobody has seen yet.
 */
export const UNNOTICED = `(() => {
  let shownAt = document.visibilityState === 'visible' ? 0 : Infinity;
  document.addEventListener('visibilitychange', () => {
    shownAt = document.visibilityState === 'visible' ? performance.now() : Infinity;
  });
  const hold = (event) => {
    if (event.type === 'keydown' && event.key !== 'Enter' && event.key !== ' ') return;
    const [painted] = performance.getEntriesByType('paint');
    if (painted && performance.now() - Math.max(shownAt, painted.startTime) > 500) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['pointerdown', 'mousedown', 'touchstart', 'pointerup', 'mouseup', 'touchend', 'click', 'keydown'])
    window.addEventListener(type, hold, { capture: true, passive: false });
})()`;
