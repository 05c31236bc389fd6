import { vi } from 'vitest';

/** For tests without a browser: each picture is as many pixels wide and high as this says. */
export const imagesInTest = { side: 100 };

class ImageInTest {
  onload = () => {};
  readonly naturalWidth = imagesInTest.side;
  readonly naturalHeight = imagesInTest.side;

  set src(_address: string) {
    queueMicrotask(() => this.onload());
  }
}

vi.stubGlobal('Image', ImageInTest);

/** Each drawing is empty. `drawsTooMuch.test.ts` has real ones. */
class DrawingsInTest {
  parseFromString = () => ({ nodeValue: null, childNodes: [], querySelectorAll: () => [] });
}

if (!('DOMParser' in globalThis)) {
  vi.stubGlobal('DOMParser', DrawingsInTest);
  vi.stubGlobal('Element', class {});
}
