// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { passByWhatWasClicked } from '../../keys/passByWhatWasClicked.ts';
import { microphoneInTest } from '../../media/voice/recording/microphoneInTest.fixture.ts';
import { pressByEar } from '../../ui/pressByEar.fixture.ts';
import { ComposerSend } from '../composer/ComposerSend.tsx';
import { threadsInTest } from '../thread/threadsInTest.fixture.ts';

// Unmounts what the test rendered, so that the next search by role finds one button and not two.
afterEach(cleanup);

/**
 * Needs fake timers. The wrapping in act lets React finish its updates before the next expectation
 * reads the page.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

type Held = Awaited<ReturnType<typeof open>>;

/**
 * Taking the right away renders the same mounted component again without onSpoken, so a recording
 * that runs meets the change midway.
 */
async function open() {
  const { writing } = (await threadsInTest()).open();
  const microphone = microphoneInTest();
  const send = vi.fn();
  const { rerender } = render(<ComposerSend writing={writing} mayWrite onSpoken={send} />);
  const button = screen.getByRole('button', { name: /^Hold to record/ });
  const takeTheRightAway = () => rerender(<ComposerSend writing={writing} mayWrite onSpoken={undefined} />);
  return { writing, microphone, send, button, takeTheRightAway };
}

/**
 * A key starts the recording at once, without the 300 ms that a pointer has to stay down. The
 * first 500 ms bring no sound, so the 2000 ms here count as 1500 in the tests below.
 */
async function holdItByKey() {
  const held = await open();
  fireEvent.keyDown(held.button, { key: 'Enter' });
  await pass(2000);
  expect(held.microphone.isOpen()).toBe(true);
  return held;
}

it('records by the space bar for whoever came to it by keyboard, also after a click beside it', async () => {
  const { microphone, button } = await open();
  // In the capture phase on window this handler sees a key before the button does. Removal has to
  // name the same phase, or the listener would stay for later tests.
  window.addEventListener('keydown', passByWhatWasClicked, { capture: true });
  onTestFinished(() => window.removeEventListener('keydown', passByWhatWasClicked, { capture: true }));
  fireEvent.keyDown(document.body, { code: 'Tab' });
  // A fired Tab event moves no focus by itself, so the test does it.
  button.focus();
  fireEvent.pointerDown(document.body, { width: 1, pressure: 0.5 });
  fireEvent.keyDown(button, { code: 'Space', key: ' ' });
  await pass(1000);
  expect(microphone.isOpen()).toBe(true);
});

// The cooldown starts after 2000 ms and the key comes up 1000 ms later: 3000 less the silent 500
// gives 2500. By then 1.2 of the 10 seconds have gone, and the 8.8 left show as 9.
it('stays through a cooldown that begins while it records', async () => {
  const { writing, send, button } = await holdItByKey();
  act(() => writing.cooldown.start(10, { isTheServers: true }));
  await pass(1000);
  fireEvent.keyUp(button, { key: 'Enter' });
  await pass(200);
  expect(send.mock.calls).toMatchObject([[{ durationMs: 2500 }]]);
  expect(screen.getByRole('timer').textContent).toBe('9');
});

it('sends what was said when Command is let go of: macOS hides that the other key came up', async () => {
  const { microphone, send, button } = await holdItByKey();
  // No keyup for Enter is fired at all; Meta alone has to end the hold, which works because the
  // recording is held and no finger is down.
  fireEvent.keyUp(button, { key: 'Meta' });
  expect(microphone.isOpen()).toBe(false);
  await pass(200);
  expect(send.mock.calls).toMatchObject([[{ durationMs: 1500 }]]);
});

it('closes the microphone when the right to send goes, and hands on what was said until then', async () => {
  const { microphone, send, takeTheRightAway } = await holdItByKey();
  takeTheRightAway();
  // Checked before any time passes: the microphone must close with the render itself, while the
  // file may follow later.
  expect(microphone.isOpen()).toBe(false);
  await pass(200);
  expect(send.mock.calls).toMatchObject([[{ durationMs: 1500 }]]);
});

it.each<[string, (held: Held) => unknown]>([
  ['Escape is pressed', ({ button }) => fireEvent.keyDown(button, { key: 'Escape' })],
  ['another window takes the keys', () => fireEvent.blur(window)],
])('closes the microphone and sends nothing when %s', async (_, end) => {
  const held = await holdItByKey();
  end(held);
  expect(held.microphone.isOpen()).toBe(false);
  // The key still comes up after the hold was cancelled, and this late release must not send
  // anything.
  fireEvent.keyUp(held.button, { key: 'Enter' });
  await pass(200);
  expect(held.send).not.toHaveBeenCalled();
});

// Each row gives the time until the end, how it ends and what is sent. A click opens a recording
// that nothing holds, so it outlasts the click and waits for a second one. In the last row 300,000
// ms pass, but the note stops at 120,000 and is kept until the press.
it.each([
  [
    'sends what was said at the second press',
    2000,
    ({ button }) => pressByEar(button),
    [[{ durationMs: 1500 }]],
  ],
  [
    'keeps what was said when the button is left, until the second press',
    2000,
    ({ button }) => [
      fireEvent.blur(button),
      pressByEar(screen.getByRole('button', { name: 'Press again to send' })),
    ],
    [[{ durationMs: 1500 }]],
  ],
  [
    'closes after two minutes, and sends them later',
    300_000,
    ({ button }) => pressByEar(button),
    [[{ durationMs: 120_000 }]],
  ],
] as const satisfies [string, number, (held: Held) => unknown, object[]][])(
  'records for whoever can hold nothing, and %s',
  async (_, after, end, sent) => {
    const held = await open();
    pressByEar(held.button);
    await pass(2000);
    expect(held.microphone.isOpen()).toBe(true);
    // Adds nothing for the rows of 2000 ms; the long row goes on for another 298,000.
    await pass(after - 2000);
    expect(held.microphone.isOpen()).toBe(after < 120_000);
    end(held);
    await pass(200);
    expect(held.microphone.isOpen()).toBe(false);
    expect(held.send.mock.calls).toMatchObject(sent);
  },
);
