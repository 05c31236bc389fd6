import type { CDPSession, Page } from 'playwright-core';

/**
 * What a person's hands do and Playwright's don't: a finger rests, slides or comes second, and a phone's keyboard
 * composes each word.
 */

export type Place = readonly [x: number, y: number];

/** Longer than the browser takes from a finger that goes up to its click. */
const clickComesWithin = 300;

/**
 * A finger that may stay long enough for a long press, slide, and go up. Only a mouse that plays one makes a long press,
 * so nothing else can be pressed meanwhile: `restAFinger` is for that.
 */
export async function putAFinger(page: Page, [x, y]: Place) {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setEmitTouchEventsForMouse', { enabled: true, configuration: 'mobile' });
  let at = { x, y };
  const move = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased') => {
    const buttons = type === 'mouseReleased' ? 0 : 1;
    // As long as it plays a finger, the browser never answers.
    devTools
      .send('Input.dispatchMouseEvent', { type, ...at, button: 'left', buttons, clickCount: 1 })
      .catch(() => {});
  };
  move('mousePressed');
  return {
    slideBy(right: number, down: number): void {
      at = { x: at.x + right, y: at.y + down };
      move('mouseMoved');
    },
    /** Over once the click has come, if there is one. Then it is a mouse again, which Playwright moves. */
    async lift(): Promise<void> {
      const goesUp = await page.evaluateHandle((within) => {
        const clicked = new Promise<void>((resolve) => {
          const done = () => resolve();
          addEventListener('click', done, { capture: true, once: true });
          for (const end of ['pointerup', 'touchend'])
            addEventListener(end, () => setTimeout(done, within), { capture: true, once: true });
        });
        return { clicked };
      }, clickComesWithin);
      move('mouseReleased');
      await goesUp.evaluate(({ clicked }) => clicked);
      await devTools.send('Emulation.setEmitTouchEventsForMouse', { enabled: false });
      await devTools.detach();
    },
  };
}

/** One for each page: the browser takes the fingers of two sessions for those of two hands that know nothing of each other. */
const screens = new WeakMap<Page, Promise<CDPSession>>();
let fingers = 0;

/** A finger beside which others tap. It makes no long press, however long it rests. Gives what lifts it. */
export async function restAFinger(page: Page, [x, y]: Place): Promise<() => Promise<unknown>> {
  const screen = screens.get(page) ?? page.context().newCDPSession(page);
  screens.set(page, screen);
  const devTools = await screen;
  const touchPoints = [{ x, y, id: ++fingers }];
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  return () => devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints });
}

/** Also beside a finger that rests. `lasts`, in milliseconds: a hand takes its time. */
export async function tapAt(page: Page, place: Place, lasts = 60): Promise<void> {
  const lift = await restAFinger(page, place);
  await page.waitForTimeout(lasts);
  await lift();
}

/** Into what has the focus, as a phone's keyboard does: a suggestion is taken for each word, and the last is underlined. */
export async function type(page: Page, text: string): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  const words = text.split(' ');
  for (const [place, word] of words.entries()) {
    const end = word.length;
    await devTools.send('Input.imeSetComposition', { text: word, selectionStart: end, selectionEnd: end });
    if (place < words.length - 1) await devTools.send('Input.insertText', { text: `${word} ` });
  }
  await devTools.detach();
}
