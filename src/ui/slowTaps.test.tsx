// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Button } from './controls/Button.tsx';
import { OutsideLink } from './elements/OutsideLink.tsx';
import { useRowPresses } from './elements/useRowPresses.ts';
import { pressByEar } from './pressByEar.fixture.ts';
import { slowTaps } from './slowTaps.ts';
import { AppNotifications } from './toasts/AppNotifications.ts';
import { ToastHost } from './toasts/ToastHost.tsx';

// Once for the whole file, as the listeners on the window are never taken away. The fingers it
// remembers therefore outlive a test, which is why each new touch below gets a number of its own.
slowTaps(window);

/** What was pressed, in its order. */
const pressed: string[] = [];
/**
 * Spread into a button, it adds the button's name to `pressed` on every click, whether the click
 * came from the browser or from `slowTaps`.
 */
const presses = (name: string) => ({ type: 'button', onClick: () => pressed.push(name) }) as const;

/** Each control says where it begins, and is 100 pixels wide and high. */
beforeEach(() => {
  // Emptied rather than replaced, because the click handlers push to this very array.
  pressed.length = 0;
  // jsdom lays nothing out and would give only zeros. Without `data-left` the number is 0, so a
  // control reaches from 0 to 100 and a finger at 50 is in its middle. It has to be a `function`,
  // as an arrow would not get the element as `this`.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return new DOMRect(Number(this.getAttribute('data-left')), 0, 100, 100);
  });
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Raised before use, so the first touch is number 2 and none shares number 1 with the mouse.
 */
let fingers = 1;

/** A finger or a mouse as Chromium tells of it. It comes down on `on`, 50 pixels from the left, and may go up elsewhere. */
function putAFinger(on: Element, pointerType = 'touch', button = 0) {
  // One object for the whole gesture. `slidesBy` changes `clientX` in it, so lifting and clicking
  // afterwards tell of the new place.
  const finger = {
    pointerId: pointerType === 'mouse' ? 1 : ++fingers,
    pointerType,
    button,
    pressure: 0.5,
    clientX: 50,
    clientY: 50,
    detail: 1,
  };
  fireEvent.pointerDown(on, finger);
  return {
    rests: () =>
      fireEvent(on, new PointerEvent('contextmenu', { ...finger, bubbles: true, cancelable: true })),
    slidesBy(by: number) {
      finger.clientX += by;
      fireEvent.pointerMove(on, finger);
    },
    // An event on an element that has left the document would not reach the window, where
    // `slowTaps` listens, so the body stands in for it.
    lift: () => fireEvent.pointerUp(on.isConnected ? on : document.body, finger),
    /** The browser's own, on whatever lies there by now. */
    clicks: (there: Element = on) =>
      fireEvent(there, new PointerEvent('click', { ...finger, bubbles: true, cancelable: true })),
  };
}

const button = (name: string) => screen.getByRole('button', { name });

// The button hears its own pointerup before the window does, so “let go” comes ahead of the three
// mouse events that `slowTaps` sends. The browser's click that follows is dropped, or a second
// click would stand at the end.
it('presses as a mouse does what a finger has rested on', () => {
  const heard: unknown[] = [];
  const hear = ({ type, detail, buttons }: React.MouseEvent) => heard.push([type, detail, buttons]);
  const letGo = () => heard.push('let go');
  render(<button type="button" onPointerUp={letGo} onMouseDown={hear} onMouseUp={hear} onClick={hear} />);
  const finger = putAFinger(screen.getByRole('button'));
  finger.rests();
  expect(heard).toEqual([]);
  finger.lift();
  finger.clicks();
  expect(heard).toEqual(['let go', ['mousedown', 1, 0], ['mouseup', 1, 0], ['click', 1, 0]]);
});

// Up to 20 pixels count as trembling, so 15 still presses “Next” and 25 doesn't. “SOS” may go
// further while the finger stays on it: 50 and 45 make 95, inside its 100 pixels, but 50 and 70
// make 120, outside. A second finger takes the long press from “Next” and leaves “SOS” as it is.
it.each([
  ['Next', 'rests', 15, ['Next']],
  ['Next', 'rests', 25, []],
  ['Next', 'comes second', 0, []],
  ['Closed', 'rests', 0, []],
  ['Next', 'rests, and another comes', 0, []],
  ['SOS', 'rests', 45, ['SOS']],
  ['SOS', 'is quick', 45, ['SOS']],
  ['SOS', 'is quick', 70, []],
  ['SOS', 'comes second', 0, ['SOS']],
  ['SOS', 'rests, and another comes', 0, ['SOS']],
])('with a finger on “%s” that %s and slides by %d pixels, presses %j', (name, how, by, expected) => {
  render(
    <>
      <button {...presses('Next')}>Next</button>
      <button {...presses('SOS')} data-sure-press>
        SOS
      </button>
      {/* biome-ignore lint/a11y: as a row around its buttons */}
      <div onClick={() => pressed.push('the row')}>
        <button type="button" disabled>
          Closed
        </button>
      </div>
    </>,
  );
  // No browser click is sent in this test, so whatever ends up in `pressed` was pressed by
  // `slowTaps` itself.
  if (how === 'comes second') putAFinger(document.body);
  const finger = putAFinger(button(name));
  if (how.startsWith('rests')) finger.rests();
  if (how.endsWith('another comes')) putAFinger(document.body);
  finger.slidesBy(by);
  finger.lift();
  expect(pressed).toEqual(expected);
});

// Without `currentCSSZoom` the box is multiplied by the zoom around it: 0 to 100 becomes 0 to 200,
// and a finger at 120 is still on the button. Unscaled, it would count as having left.
it('knows where “SOS” lies inside a zoom, also in a browser that says so in other pixels', () => {
  render(
    <div style={{ zoom: 2 }}>
      <button {...presses('SOS')} data-sure-press>
        SOS
      </button>
    </div>,
  );
  const finger = putAFinger(button('SOS'));
  finger.slidesBy(70);
  finger.lift();
  expect(pressed).toEqual(['SOS']);
});

it('drops the click that the browser still sends for “SOS”, wherever it lands', () => {
  render(
    <>
      <button {...presses('SOS')} data-sure-press>
        SOS
      </button>
      <button {...presses('Cancel')} data-left={500}>
        Cancel
      </button>
    </>,
  );
  const finger = putAFinger(button('SOS'));
  finger.lift();
  // It has the same pointer number as the finger that has already pressed “SOS”, and is stopped
  // for that, though it lands on “Cancel”. The new finger in the next line has pressed nothing
  // yet, so its click goes through.
  finger.clicks(button('Cancel'));
  putAFinger(button('Cancel')).clicks();
  expect(pressed).toEqual(['SOS', 'Cancel']);
});

// The finger is at 50. A new control from 0 to 100 has come up under it, and its click is dropped;
// one from 60 to 160 was merely the nearest, and keeps its click. One of the same name counts as
// the same control. “SOS” is pressed on lifting, and the click after it is dropped, so it appears
// once.
it.each([
  ['Settings', 'Sounds', 'has come up there', [], 0],
  ['Settings', 'Sounds', 'lies beside it', ['Sounds'], 60],
  ['Settings', 'Settings', 'is drawn anew', ['Settings'], 0],
  ['SOS', 'SOS', 'is drawn anew', ['SOS'], 0],
])('after a finger came down on “%s” and “%s” %s, presses %j', (before, after, _how, expected, left) => {
  // Another key makes React throw the old button away and build a new one, so the finger's control
  // is no longer in the document.
  const draw = (name: string, key: string, at = 0) => (
    <button key={key} {...presses(name)} data-sure-press={name === 'SOS' || undefined} data-left={at}>
      {name}
    </button>
  );
  const { rerender } = render(draw(before, 'first'));
  const finger = putAFinger(button(before));
  rerender(draw(after, 'second', left));
  // jsdom has no `elementFromPoint`, which `slowTaps` asks for what now lies where the finger came
  // down.
  Object.assign(document, { elementFromPoint: () => button(after) });
  finger.lift();
  finger.clicks(button(after));
  expect(pressed).toEqual(expected);
});

it.each([
  ['touch', 'SOS', 'goes', 9, ['SOS']],
  ['mouse', 'SOS', 'goes', 9, ['SOS']],
  ['mouse', 'SOS', 'moves', 9, ['SOS']],
  ['touch', 'SOS', 'moves', 500, ['SOS']],
  ['touch', 'SOS', 'goes', 70, []],
  ['mouse', 'SOS', 'goes', 70, []],
  // Another chat's.
  ['touch', 'Ask for help', 'goes', 0, []],
  ['mouse', 'Ask for help', 'goes', 0, []],
])(
  'by a %s on “%s”, which %s to another place, and a slide by %d pixels, presses %j',
  (by, name, how, slide, expected) => {
    // With “sos” any other such button may take the place of one that is gone. “Ask for help” has
    // only `true`, so its successor must lie under the finger and have the same name; there lies
    // “Cancel”, and nothing is pressed.
    const draw = (key: string, at: number) => (
      <>
        <button key={key} {...presses(name)} data-sure-press={name === 'SOS' ? 'sos' : true} data-left={at}>
          {name}
        </button>
        <button {...presses('Cancel')}>Cancel</button>
      </>
    );
    const { rerender } = render(draw('first', 0));
    const finger = putAFinger(button(name), by);
    finger.slidesBy(slide);
    // A new key replaces the button, while the same key keeps it and only moves it to 500. A
    // finger that slid by 500 along with it is at 550, on its new place; the mouse at 59 is still
    // on the old one.
    rerender(draw(how === 'goes' ? 'second' : 'first', 500));
    Object.assign(document, { elementFromPoint: () => button('Cancel') });
    finger.slidesBy(1);
    finger.lift();
    finger.clicks(document.body);
    // The mouse has the same number again. Had its earlier press not been forgotten when it came
    // down, this click would be dropped as well.
    putAFinger(button('Cancel'), by).clicks();
    expect(pressed).toEqual([...expected, 'Cancel']);
  },
);

// What was busy when the finger came down gets no long press, as it may mean something else by the
// time the finger goes up. A quick tap is left to the browser, whose click goes through.
it.each([
  ['busy', 'rested', []],
  ['disabled', 'rested', []],
  ['busy', 'was quick', ['Disconnect']],
])(
  'after a finger came down on a %s button and %s, presses of what that has become %j',
  (was, how, expected) => {
    // On a watch, “Connect” is the browser's own button.
    const Control = was === 'busy' ? Button : 'button';
    const { rerender } = render(<Control {...{ [was]: true }}>Connect</Control>);
    const finger = putAFinger(button('Connect'));
    // The same component in the same position, so React changes the button instead of replacing
    // it.
    rerender(<Control {...presses('Disconnect')}>Disconnect</Control>);
    if (how === 'rested') finger.rests();
    finger.lift();
    // After a long press the browser sends none.
    if (how === 'was quick') finger.clicks();
    expect(pressed).toEqual(expected);
  },
);

// The buttons of both cards are called “Dismiss”, so the name can't tell them apart. Inside the
// toasts a control that is gone therefore has no successor, and lifting the finger presses
// nothing.
it('puts away no card that has taken the place of the one on which the finger came down', () => {
  const toasts = new AppNotifications();
  render(<ToastHost notifications={toasts} />);
  toasts.showAtMost(1);
  const isCalling = (name: string, emergencyNumber: number) =>
    act(() => toasts.critical(`${name} needs help`, name, { emergencyNumber }));
  isCalling('Mei', 1);
  const finger = putAFinger(button('Dismiss'));
  finger.rests();
  isCalling('Ben', 2);
  Object.assign(document, { elementFromPoint: () => button('Dismiss') });
  finger.lift();
  screen.getByText('Ben needs help');
  expect(document.querySelector('[data-leaving]')).toBeNull();
});

it('leaves the right button of a mouse alone, and the one that is played for a screen reader', () => {
  const press = ({ buttons }: React.MouseEvent) => pressed.push(`with ${buttons} down`);
  render(<button type="button" data-sure-press="sos" onClick={press} />);
  const mouse = putAFinger(screen.getByRole('button'), 'mouse', 2);
  mouse.rests();
  mouse.lift();
  expect(pressed).toEqual([]);
  pressByEar(screen.getByRole('button'));
  // A single entry with 1 shows that only the played click arrived: one sent by `slowTaps` would
  // have 0 for `buttons`.
  expect(pressed).toEqual(['with 1 down']);
});

function Message({ name, hold }: { name: string; hold?: () => void }) {
  const row = useRowPresses({ tap: () => pressed.push(`${name} tapped`), hold });
  return (
    <article aria-label={name} {...row}>
      <OutsideLink href="https://example.org">{`link in ${name}`}</OutsideLink>
    </article>
  );
}

it('leaves a message to what holding it means, and a link to the browser', () => {
  vi.useFakeTimers();
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  render(
    <>
      <Message name="held" hold={() => pressed.push('held')} />
      <Message name="tapped" />
    </>,
  );
  // The first has acted by its own timer when the finger goes up, and ignores the click that
  // follows. The second means nothing by holding, so that click is its tap. On the link `slowTaps`
  // sends nothing, hence neither a tap nor a new window.
  for (const on of [
    screen.getByRole('article', { name: 'held' }),
    screen.getByRole('article', { name: 'tapped' }),
    screen.getByText('link in tapped'),
  ]) {
    const finger = putAFinger(on);
    finger.rests();
    vi.advanceTimersByTime(800);
    finger.lift();
  }
  expect(pressed).toEqual(['held', 'tapped tapped']);
  expect(open).not.toHaveBeenCalled();
});
