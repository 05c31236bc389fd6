import { isAPlayedMouse } from './isAPlayedMouse.ts';

/** An article is a message, which a tap picks while one chooses. */
const controls =
  'a, button, label, summary, article, [role="button"], [role="switch"], [role^="menuitem"], [role="option"]';
const callsForHelp = '[data-sure-press]';
const sos = '[data-sure-press="sos"]';
/** In pixels. A finger that goes further drags something, and the control moves along. */
const slack = 20;
/** A click comes a little after its finger has gone up, and nobody has more of them. */
const allFingers = 10;

/** Or a mouse on a call for help. */
interface Finger {
  /** What it came down on, and the control around that. */
  readonly target: Element;
  readonly control: Element | null;
  /** Where that lay then. */
  readonly place: DOMRect;
  readonly x: number;
  readonly y: number;
  /** It took no press then. Once it does, it may do something else. */
  readonly wasBusy: boolean;
  /** The browser took it for a long press, and sends no click. */
  isSlow: boolean;
  /** Always true of a mouse, which doesn't tremble. */
  hasDragged: boolean;
  hasPressed: boolean;
}

/**
 * A finger presses the control on which it comes down and goes up, however long that takes, as a mouse does. What means
 * something else when held ignores the click that follows, as it does with a mouse. `data-sure-press` is for calls for
 * help: there a finger may tremble, or come beside another one, and what moves or is covered meanwhile is pressed by a
 * mouse, too. Those with "sos" all do the same: if one goes, another is pressed in its place.
 */
export function slowTaps(page: Window): void {
  const fingers = new Map<number, Finger>();

  function comesDown(event: PointerEvent) {
    const { pointerId, target, clientX: x, clientY: y } = event;
    // A mouse always has the same number.
    fingers.delete(pointerId);
    if (!(target instanceof Element)) return;
    const control = target.closest(controls);
    const isFinger = event.pointerType === 'touch';
    if (!isFinger && (!control?.matches(callsForHelp) || event.button !== 0 || isAPlayedMouse(event))) return;
    // As anywhere, two at once press nothing: the ball of a thumb would open another tab, and end the talk.
    for (const other of fingers.values()) other.isSlow = false;
    const place = placeOf(control);
    const wasBusy = control?.matches(':disabled, [data-disabled]') ?? false;
    const soFar = { isSlow: false, hasDragged: !isFinger, hasPressed: false };
    fingers.set(pointerId, { target, control, place, x, y, wasBusy, ...soFar });
    const [first] = fingers.keys();
    if (first !== undefined && fingers.size > allFingers) fingers.delete(first);
  }

  function moves({ pointerId, clientX, clientY }: PointerEvent) {
    const finger = fingers.get(pointerId);
    if (finger && Math.hypot(clientX - finger.x, clientY - finger.y) > slack) finger.hasDragged = true;
  }

  function staysLong({ pointerId }: PointerEvent) {
    const finger = fingers.get(pointerId);
    if (finger) finger.isSlow = !finger.wasBusy;
  }

  function goesUp({ pointerId, clientX, clientY }: PointerEvent) {
    const finger = fingers.get(pointerId);
    const control = finger && asItIsNow(finger);
    if (!control || control.matches('a, :disabled')) return;
    const isSure = control.matches(callsForHelp);
    // Where it stood, and where it has moved since.
    const places = [finger.place, placeOf(finger.control)];
    const isStillOnIt =
      !finger.hasDragged || (isSure && places.some((place) => isWithin(place, clientX, clientY)));
    if (!isStillOnIt || !(isSure || finger.isSlow)) return;
    finger.hasPressed = true;
    press(finger.target.isConnected ? finger.target : control, finger);
  }

  /** The browser looks for what it clicks only when the finger goes up. */
  function clicks(event: PointerEvent) {
    const finger = fingers.get(event.pointerId);
    if (!finger || (!finger.hasPressed && !hasComeUp(event.target, finger))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  page.addEventListener('pointerdown', comesDown, true);
  page.addEventListener('pointermove', moves, true);
  page.addEventListener('contextmenu', staysLong, true);
  // Whatever is held ends its own timer first.
  page.addEventListener('pointerup', goesUp);
  page.addEventListener('click', clicks, true);
}

/** The control on which it came down, which may have been drawn anew since. */
function asItIsNow({ control, x, y }: Finger): Element | null {
  if (!control || control.isConnected) return control;
  if (control.matches(sos)) return document.querySelector(sos);
  const there = document.elementFromPoint(x, y)?.closest(controls);
  // All toasts have the same buttons, and none is drawn anew: another has taken its place.
  if (!there || there.closest('[data-toasts]')) return null;
  return nameOf(there) === nameOf(control) ? there : null;
}

const nameOf = (control: Element) => control.getAttribute('aria-label') ?? control.textContent;

/** Beside a small control, the browser takes the nearest: so only what lies where the finger came down can have come up. */
function hasComeUp(clicked: EventTarget | null, finger: Finger): boolean {
  const control = clicked instanceof Element ? clicked.closest(controls) : null;
  return (
    control !== null && !control.contains(asItIsNow(finger)) && isWithin(placeOf(control), finger.x, finger.y)
  );
}

/** In the finger's pixels. Inside a `zoom`, an older browser gives others. */
function placeOf(control: Element | null): DOMRect {
  const { x, y, width, height } = control?.getBoundingClientRect() ?? new DOMRect();
  let zoom = 1;
  if (!('currentCSSZoom' in Element.prototype)) {
    for (let around = control; around; around = around.parentElement) {
      zoom *= Number(getComputedStyle(around).zoom) || 1;
    }
  }
  return new DOMRect(x * zoom, y * zoom, width * zoom, height * zoom);
}

const isWithin = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x >= left && x <= right && y >= top && y <= bottom;

/** Menus open by the first of the three. Any other `detail` or `buttons` would be a screen reader's. */
function press(target: Element, { x: clientX, y: clientY }: Finger): void {
  const how = { bubbles: true, cancelable: true, composed: true, detail: 1, clientX, clientY };
  for (const type of ['mousedown', 'mouseup', 'click']) target.dispatchEvent(new MouseEvent(type, how));
}
