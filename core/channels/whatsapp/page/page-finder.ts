/**
 * What every script in WhatsApp's page begins with: how it finds the elements of `map`, and reads them. Plain text,
 * since a compiled function may call helpers that the page doesn't have.
 */
export const FINDER = String.raw`
  const clean = (text) => (text ?? '').replace(/\s+/g, ' ').trim();
  const plain = (text) => text.replaceAll('\u00A0', ' ').trim();
  const attribute = (element, name) => clean(element?.getAttribute(name));
  const fits = (pattern, text) => new RegExp(pattern, 'i').test(text);

  function shown(element) {
    const { width, height } = element.getBoundingClientRect();
    const { visibility, display } = getComputedStyle(element);
    return width > 0 && height > 0 && visibility !== 'hidden' && display !== 'none';
  }

  // Emoji are drawn as pictures, and the message box makes a paragraph of each line.
  function words(node) {
    if (!node || node.nodeName === 'SCRIPT' || node.nodeName === 'STYLE') return '';
    if (node.nodeType === Node.TEXT_NODE) return node.data;
    if (node.nodeName === 'IMG') return node.alt;
    if (node.nodeName === 'BR') return '\n';
    const lineBreak = node.nodeName === 'P' && node.previousSibling ? '\n' : '';
    const inside = [...node.childNodes].map(words).join('');
    return lineBreak + (node.nodeName === 'DEL' ? '[struck out: ' + inside + ']' : inside);
  }

  const nameOf = (element) => attribute(element, 'title') || clean(words(element));
  const typedIn = (box) => clean(words(box)) + clean(box?.value);

  function accepts({ label, text, not }, element) {
    const labels = ['aria-label', 'title', 'placeholder', 'aria-placeholder', 'data-placeholder'];
    const ownText = () => clean(element.innerText || element.textContent);
    if (label && !fits(label, clean(labels.map((name) => attribute(element, name)).join(' ')))) return false;
    if (text && !fits(text, ownText())) return false;
    return !not || !(fits(not, attribute(element, 'title')) || fits(not, ownText()));
  }

  function matching(css, root) {
    try {
      return [...(root.matches?.(css) ? [root] : []), ...root.querySelectorAll(css)];
    } catch {
      // An older browser doesn't know every selector: the next strategy has its turn.
      return [];
    }
  }

  function attempt(key, strategy, root) {
    const found = matching(strategy.css, root).filter(
      (element) => accepts(strategy, element) && (map[key].visible === false || shown(element)),
    );
    return strategy.nth === undefined ? found : found.slice(strategy.nth, strategy.nth + 1);
  }

  function find(key, root) {
    for (const strategy of map[key].strategies) {
      const found = attempt(key, strategy, root);
      if (found.length > 0) return found;
    }
    return [];
  }

  const rootsOf = (key, most = 1) => (map[key].within ? all(map[key].within).slice(0, most) : [document]);
  const all = (key) => rootsOf(key).flatMap((root) => find(key, root));
  const first = (key, root) => (root ? find(key, root) : all(key))[0];

  function unmark(name) {
    for (const element of document.querySelectorAll('[' + name + ']')) element.removeAttribute(name);
  }
`;
