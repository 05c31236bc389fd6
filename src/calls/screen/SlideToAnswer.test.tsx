// @vitest-environment jsdom
import { act, cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { pressByEar } from '../../ui/pressByEar.fixture.ts';
import { SlideToAnswer } from './SlideToAnswer.tsx';

/**
 * `queryByText` gives null where `getByText` would throw, so a test can also expect the hint to be
 * gone.
 */
const hint = () => screen.queryByText('Slide up to take this call');
const onAnswer = vi.fn(async () => {});
let isOpen: boolean;

// `onAnswer` is shared by the tests and needs its count cleared. The getter reads `isOpen` at each
// call, so a test can lock the phone between two taps. `setPointerCapture` is put in place because
// the component calls it at each touch.
beforeEach(() => {
  isOpen = true;
  onAnswer.mockClear();
  vi.spyOn(ThePhoneIsLocked.instance, 'isSurelyOpen', 'get').mockImplementation(() => isOpen);
  HTMLElement.prototype.setPointerCapture = () => {};
  render(<SlideToAnswer enabled onAnswer={onAnswer} />);
});
afterEach(cleanup);

/** At so many milliseconds. */
function tap(at: number, { moves = 0, onTheKnob = true } = {}): void {
  // The knob is found as the second child of the button, after the chevrons, so their order
  // matters here.
  const track = screen.getByRole('button', { name: 'Answer' });
  const [, knob] = [...track.children];
  fireEvent.pointerDown((onTheKnob && knob) || track, { clientY: 300 });
  fireEvent.pointerMove(track, { clientY: 300 - moves });
  fireEvent.lostPointerCapture(track);
  const click = createEvent.click(track, { detail: 1 });
  // An event's own time can't be assigned, and the component measures the gap between taps by it.
  Object.defineProperty(click, 'timeStamp', { value: at });
  fireEvent(track, click);
}

// Moving 12 of 116 pixels is about 0.1 of the way, still a tap. The second comes 600 ms later,
// past the 500 needed.
it('says what to do at a tap on the knob, and answers at the next one', async () => {
  tap(1000, { moves: 12 });
  expect([hint() !== null, onAnswer.mock.calls.length]).toEqual([true, 0]);
  await act(async () => tap(1600));
  expect([hint(), onAnswer.mock.calls.length]).toEqual([null, 1]);
});

it('answers at once for a screen reader, which can neither slide nor see where it taps', async () => {
  await act(async () => pressByEar(screen.getByRole('button', { name: 'Answer' })));
  expect(onAnswer).toHaveBeenCalledOnce();
});

// Each case spoils one condition of the second tap. At 1400 just 400 ms have passed, and 60 pixels
// are about half the way: too far for a tap, too short for a slide.
it.each<[string, () => void]>([
  ['too soon', () => tap(1400)],
  ['beside the knob', () => tap(1600, { onTheKnob: false })],
  [
    'after a touch somewhere else',
    () => {
      fireEvent.pointerDown(document.body);
      tap(1600);
    },
  ],
  ['that becomes a slide', () => tap(1600, { moves: 60 })],
  [
    'on a phone that is locked, or has yet to say',
    () => {
      isOpen = false;
      tap(1600);
    },
  ],
])('takes no tap %s for an answer', (_what, second) => {
  tap(1000);
  second();
  expect(onAnswer).not.toHaveBeenCalled();
});
