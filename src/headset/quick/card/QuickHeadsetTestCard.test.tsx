// @vitest-environment jsdom
import '../../../ui/texts/homeTexts.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { rowsOf } from '../HeadsetRows.fixture.ts';
import { LearnTheHeadset } from '../LearnTheHeadset.ts';
import { QuickHeadsetTest } from '../QuickHeadsetTest.ts';
import { resultOf } from './aQuickTest.fixture.ts';
import { QuickHeadsetTestCard, type QuickHeadsetTestCardProps } from './QuickHeadsetTestCard.tsx';

// Date.now and the timers share this fake clock, which lets press times be worked out from it.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => {
  // Unmounts while the fake clock is still in place, so timers cleared on unmount are cleared on
  // the clock that set them.
  cleanup();
  vi.useRealTimers();
});

/**
 * Nothing in this file resets these between tests, so a check for one call or for none also
 * depends on what earlier tests pressed.
 */
const actions = { onStart: vi.fn(), onStop: vi.fn(), onGoToChannel: vi.fn(), onClose: vi.fn() };

/**
 * The blanks around the channel name exercise the trimming: the card is expected to say "Join
 * Dispatch on the talk screen".
 */
function show(more: Partial<QuickHeadsetTestCardProps>) {
  render(
    <QuickHeadsetTestCard
      onCopyReport={null}
      runningTest={null}
      finishedResult={null}
      lastStored={null}
      lastStoredAt={null}
      onChannel
      channelName=" Dispatch "
      sessionCode={null}
      starting={false}
      sessionWhy={null}
      finishedSession={null}
      isSaved
      delivery={null}
      {...actions}
      {...more}
    />,
  );
}

/**
 * Null means that the element is not on the page, which keeps it apart from an element without
 * text.
 */
const textOf = (id: string) => screen.queryByTestId(`quick-test-${id}`)?.textContent ?? null;
/**
 * The async form lets promises settle between timers, and act has the resulting changes rendered
 * before the next check.
 */
const after = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it('follows a real test through the learning and into its steps', async () => {
  const learner = new LearnTheHeadset({ record: () => {} });
  const test = new QuickHeadsetTest({
    audioNow: async () => ({}),
    learner,
    practice: true,
    sessionCode: () => null,
    record: () => {},
    cancelSos: async () => false,
    onDone: () => {},
  });
  // Offsets are milliseconds from now, and the rows are handed over at once without moving the
  // clock. The first call, at 1,000,000, stamps its presses 1,000,000, 1,001,000 and 1,002,000.
  const press = (...at: number[]) =>
    act(() => {
      for (const row of rowsOf(at.map((ms) => `HEADSETHOOK:D@${Date.now() + ms}`).join(' '))) test.see(row);
    });
  show({ runningTest: test });
  act(() => test.start());
  // Moves no time, but gives promises such as the one from audioNow a turn before the first look.
  await after(0);
  const learning = () => [textOf('learn-of'), textOf('learn-do') ?? textOf('learn-settled-words')];

  expect(learning()).toEqual(['Learning your headset: 1 of 3', 'Tap once']);
  press(0, 1000, 2000);
  expect(textOf('learn-heard')).toBe('The phone received: HEADSETHOOK, HEADSETHOOK, HEADSETHOOK');
  // Nobody presses Next here: the step closes by itself, and the count has to stay at 1 of 3
  // during the pause.
  await after(1_800);
  expect(learning()[0]).toBe('Learning your headset: 1 of 3');
  expect(learning()[1]).toContain('The phone received');

  await after(1_100);
  expect(learning()).toEqual(['Learning your headset: 2 of 3', 'Tap twice quickly']);
  press(0, 300);
  fireEvent.click(screen.getByRole('button', { name: 'Next' }));
  await after(1_100);
  expect(learning()).toEqual(['Learning your headset: 3 of 3', 'Press and hold']);
  // Next without any press settles the step at once, with no time passing.
  fireEvent.click(screen.getByRole('button', { name: 'Next' }));
  expect(learning()).toEqual(['Learning your headset: 3 of 3', 'Nothing reached this app']);

  await after(1_100);
  const asked = () => ['step-of', 'not-heard', 'do', 'want', 'listening'].map(textOf);
  expect(asked()).toEqual([
    'Step 1 of 10',
    null,
    'Tap once',
    'Talk should start.',
    'Waiting for the headset...',
  ]);
  // With no press in this time the same step asks again, now with the note above it.
  await after(8_500);
  expect(textOf('not-heard')).toBe('Not heard. Tap again.');
  press(0);
  expect(textOf('listening')).toBe('Heard a press. Checking...');
  // The press was heard, but no talk event followed it, so the step still settles as not heard.
  await after(4_000);
  expect([textOf('settled-words'), textOf('do')]).toEqual(['Not heard', null]);
  fireEvent.click(screen.getByRole('button', { name: 'Stop the test' }));
  expect(actions.onStop).toHaveBeenCalledOnce();
});

it('starts a test only on a channel, and only once', () => {
  show({ onChannel: false, lastStored: resultOf(), lastStoredAt: new Date(2026, 2, 5, 9, 5) });
  expect(textOf('need-channel')).toContain('Join Dispatch on the talk screen');
  expect(textOf('start')).toBeNull();
  expect(textOf('last')).toBe('Last run at 09:05: single taps 6 of 6, double taps 2 of 2, cancel 2 of 2.');
  // Asking for a button without a name works only if there is just one, so this also shows that no
  // other button is offered.
  fireEvent.click(screen.getByRole('button'));
  expect(actions.onGoToChannel).toHaveBeenCalledOnce();

  // Both cards do show a start button, but the first is busy and the second is disabled for want
  // of a channel.
  for (const more of [{ starting: true }, { finishedResult: resultOf(), onChannel: false }]) {
    // The role query throws on two matches, so the card before has to go first.
    cleanup();
    show(more);
    fireEvent.click(screen.getByRole('button', { name: /Starting|again/ }));
  }
  expect(actions.onStart).not.toHaveBeenCalled();
});
