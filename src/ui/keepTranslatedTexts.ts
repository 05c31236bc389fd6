const isTranslation = (node: Node | null) => node instanceof HTMLFontElement;

/**
 * A browser that translates the page puts a `<font>` in the place of each text, while React goes on with the text. So
 * before React changes an element, its own texts come back, and the browser translates them anew. All of them do, for a
 * translation moves words from one part of a sentence to another.
 */
export function keepTranslatedTexts(page: Document): void {
  /** The translations in an element, each with the texts that went for it. Such a text leads to them, too. */
  const translations = new WeakMap<Node, Map<HTMLFontElement, Text[]>>();
  let isTranslated = false;

  function note(changes: MutationRecord[]): void {
    for (const { type, target, addedNodes, removedNodes, previousSibling, nextSibling } of changes) {
      if (type === 'characterData') bringBack(target);
      for (const node of addedNodes) if (isTranslation(node)) comes(node, target);
      const here = translations.get(target);
      if (!here) continue;
      for (const node of removedNodes) {
        // Where a text stands alone, React puts the next one in the place of its translation.
        if (isTranslation(node)) here.delete(node);
        const font = [...addedNodes, previousSibling, nextSibling, ...here.keys()].find(isTranslation);
        if (font && node instanceof Text) goes(node, font, here);
      }
    }
  }

  function comes(font: HTMLFontElement, element: Node): void {
    if (!isTranslated) changeTheBrowsersFunctions();
    isTranslated = true;
    const here = translations.get(element) ?? new Map();
    translations.set(element, here.set(font, []));
  }

  function goes(text: Text, font: HTMLFontElement, here: Map<HTMLFontElement, Text[]>): void {
    here.get(font)?.push(text);
    translations.set(text, here);
    // React may give it new words.
    observer.observe(text, { characterData: true });
  }

  function bringBack(node: Node): void {
    note(observer.takeRecords());
    const here = translations.get(node);
    if (!here) return;
    for (const [font, texts] of here) font.replaceWith(...texts);
    here.clear();
  }

  /** Whoever doesn't translate keeps them. */
  function changeTheBrowsersFunctions(): void {
    for (const name of ['appendChild', 'insertBefore', 'removeChild'] as const) {
      const own = Node.prototype[name];
      const value = function (this: Node, ...nodes: Node[]) {
        bringBack(this);
        return Reflect.apply(own, this, nodes);
      };
      Object.defineProperty(Node.prototype, name, { value });
    }
  }

  const observer = new MutationObserver(note);
  observer.observe(page, { subtree: true, childList: true });
}
