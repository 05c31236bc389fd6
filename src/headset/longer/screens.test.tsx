// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { act, cleanup, fireEvent, render, screen, waitForElementToBeRemoved } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { onTheValleyChannel } from '../../calls/onTheValleyChannel.fixture.ts';
import { ModalHost } from '../../ui/layout/ModalHost.tsx';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import { ranAt, testsAfter, testsWhile } from './HeadsetTests.fixture.ts';
import { HowManyDialog } from './HowManyDialog.tsx';
import { MoreTests } from './MoreTests.tsx';
import { RunningTestCard } from './RunningTestCard.tsx';

// The hooks sit on an instance that all these tests share, so a channel joined in one test would
// carry over to the next.
afterEach(() => {
  cleanup();
  OneVoicePath.instance.hooks = null;
});

/**
 * Gives undefined for a missing element, so a failed expectation shows the difference instead of a
 * thrown query.
 */
const textOf = (testId: string) => screen.queryByTestId(testId)?.textContent;

async function showRunning(id: string, ...outcomes: string[]) {
  render(<RunningTestCard tests={await testsWhile(id, ...outcomes)} />);
}

// One press more than the list holds, so both the limit and the full count are put to the test.
it('lists the thirty newest presses and counts them all', async () => {
  await showRunning('free', ...Array<string>(31).fill('talk_started'));
  const lines = screen.getAllByTestId(/^headset-check-press-/);
  // The text has no spaces between its parts because they are separate elements: number, time,
  // outcome and milliseconds. Number 31 comes first as the newest.
  expect([lines.length, lines[0]?.textContent]).toEqual([30, '#3109:01:00Talk started210 ms']);
  expect(textOf('headset-check-received')).toBe('31');
});

// In double3 only the raised SOS counts, not its cancelling. In single10 the ignored press counts
// as received but brings the warning. In offChannel5 the same outcome is expected and brings none.
it.each([
  ['double3', ['sos_raised', 'sos_cancelled'], '1 / 3', false],
  ['single10', ['talk_started', 'ignored_off_channel'], '2 / 10', true],
  ['offChannel5', ['ignored_off_channel'], '1 / 5', false],
])(
  'counts what %s asks for, and warns when it is off a channel by mistake',
  async (id, outcomes, count, warns) => {
    await showRunning(id, ...outcomes);
    expect(textOf('headset-check-received')).toBe(count);
    expect(screen.queryByTestId('headset-check-warning') !== null).toBe(warns);
  },
);

it.each([
  ['headsetMic5', false, 'Join Valley'],
  ['offChannel5', true, 'Leave Channel'],
])('lets the person do the first step of %s without leaving it', async (id, isJoinedBefore, name) => {
  // The hooks below read and write this variable, so a click on the button changes what the screen
  // finds when it asks again.
  let isJoined = isJoinedBefore;
  OneVoicePath.instance.hooks = {
    ...onTheValleyChannel,
    isOnAChannel: () => isJoined,
    joinTheChannel: () => (isJoined = true),
    leaveTheChannel: () => (isJoined = false),
  };
  await showRunning(id);
  const button = screen.getByRole('button', { name });
  // A click from fireEvent does not move the focus as a real one does, and the test needs the
  // button to hold it before it goes.
  button.focus();
  fireEvent.click(button);
  expect(isJoined).toBe(!isJoinedBefore);
  // The hooks here do not announce the change, so the screen takes a moment to notice. The wait is
  // longer than the library's default of one second.
  await waitForElementToBeRemoved(button, { timeout: 2_000 });
  // The section of the running card takes the focus that the removed button had.
  expect(document.activeElement?.tagName).toBe('SECTION');
});

// The newest run of single10 gives the status, the older one gives the history, and the quick run
// must not add to the progress.
it('shows how each test went last, without the quick one', async () => {
  const talked = { marked: 10, arrived: 9, outcomes: { talk_started: 5, talk_stopped: 4 } };
  const tests = await testsAfter(
    ranAt(31, 'single10', talked),
    ranAt(20, 'quick', { arrived: 1 }),
    ranAt(5, 'single10', {}),
  );
  render(
    <>
      <MoreTests tests={tests} isQuickTestBusy={false} />
      <ModalHost />
    </>,
  );
  expect(textOf('headset-check-progress')).toBe('1 of 10 done');
  // The list is closed at first, though the progress can already be read.
  expect(screen.queryByTestId('headset-check-tests')).toBeNull();
  fireEvent.click(screen.getByTestId('headset-check-more'));
  expect(textOf('headset-test-single10-status')).toBe(
    'Done at 09:31 · 9 of 10 presses arrived. Talk started 5 times and stopped 4 times.',
  );
  expect(textOf('headset-test-talk5-status')).toBe('Not run yet');
  // The words of a row with a result are themselves a button, so its status is part of the
  // button's name.
  fireEvent.click(screen.getByRole('button', { name: /Done at 09:31/ }));
  // Only the second run in the sheet gets this heading.
  await screen.findByText('Earlier run · 09:05');
});

it('takes any number of presses, and steps between 0 and 999', async () => {
  render(<ModalHost />);
  const answer = HowManyDialog.ask(HeadsetTest.byId('single10'), 9);
  const field = await screen.findByTestId<HTMLInputElement>('headset-check-how-many');
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  const step = (way: string) => fireEvent.click(screen.getByTestId(`headset-check-how-many-${way}`));
  // The field starts at the target of the test, not at the 9 passed to ask.
  expect(field.value).toBe('10');
  type('');
  // An empty field counts as 0 for a step, and a step down stops there.
  step('less');
  expect(field.value).toBe('0');
  // The letter is dropped and the Persian digits become 1 and 2. Typing may go past 999, as only
  // the steps keep to the range.
  type('x۱۲34');
  expect(field.value).toBe('1234');
  // A step up from 1234 comes back to the upper limit instead of going to 1235.
  step('more');
  expect(field.value).toBe('999');
  type('');
  fireEvent.click(screen.getByTestId('headset-check-how-many-done'));
  // An empty field answers 0. Waiting inside act lets React finish the updates that come with the
  // answer.
  expect(await act(() => answer)).toBe(0);
});
