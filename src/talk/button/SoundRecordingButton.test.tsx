// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { timeInTest } from '../../channel/session/timeInTest.fixture.ts';
import { pressByEar } from '../../ui/pressByEar.fixture.ts';
import { TheAnswerComesFirst } from '../../ui/TheAnswerComesFirst.ts';
import { SoundRecordingButton, type SoundRecordingButtonProps } from './SoundRecordingButton.tsx';

// Has to come before the tests, which move the clock by hand.
timeInTest();

// A button left over from an earlier test would make getByRole find two and throw.
afterEach(cleanup);

/**
 * The channel is free and nobody talks; each test lays its own differences over this.
 */
const free: SoundRecordingButtonProps = {
  enabled: true,
  whisperedTo: false,
  blockedBySpeaker: false,
  blockedMessage: null,
  externalActive: false,
  mayCutIn: false,
  cutInHint: '',
  isKeyRefused: false,
  onPressStart: TheAnswerComesFirst.isAwaited,
  // Gives no answer, so letting go brings up no word about an unheard talk; the last test answers
  // true instead.
  onPressEnd() {},
  // Expected texts are keys of translations, not the words themselves.
  howItEnded: () => 'ptt.talkHasEnded',
};

it('tells a screen reader why a press is refused, for as long as it lasts', () => {
  const { rerender } = render(
    <SoundRecordingButton {...free} enabled={false} blockedMessage="Ada is speaking." />,
  );
  // A list, so that silence reads as [] and a message said twice would show up as two.
  const said = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);
  const bubble = screen.getByTestId('ptt-button-blocked-opacity');
  // A blocked button stays silent until somebody tries it.
  expect(said()).toEqual([]);
  fireEvent.keyDown(screen.getByRole('button'), { key: ' ' });
  expect([said(), 'shown' in bubble.dataset]).toEqual([['Ada is speaking.'], true]);
  // The key is still down, yet a message of nothing but a space has to hide the bubble.
  rerender(<SoundRecordingButton {...free} enabled={false} blockedMessage=" " />);
  expect('shown' in bubble.dataset).toBe(false);
  fireEvent.keyUp(screen.getByRole('button'), { key: ' ' });
  expect(said()).toEqual([]);
});

it('begins one talk at a press by a screen reader, and ends it at the next one', () => {
  const heard: string[] = [];
  const onPressStart = () => heard.push('begins');
  // push returns the new length; void drops it, so that it isn't taken for an answer of
  // onPressEnd.
  const onPressEnd = () => void heard.push('ends');
  render(<SoundRecordingButton {...free} onPressStart={onPressStart} onPressEnd={onPressEnd} />);
  const button = screen.getByRole('button');
  // Such a press has no length to hold, so the first one begins and the second one ends.
  pressByEar(button);
  expect(heard).toEqual(['begins']);
  pressByEar(button);
  expect(heard).toEqual(['begins', 'ends']);
});

it('tells a screen reader that a talk has ended, whatever held the button, and only for a while', () => {
  // A press by ear has no letting go, so there the message must fade within 5,000 ms; with a key
  // it goes as soon as the key comes up.
  for (const [begin, letGo] of [
    [pressByEar, () => act(() => vi.advanceTimersByTime(5_000))],
    [
      (button: HTMLElement) => fireEvent.keyDown(button, { key: ' ' }),
      (button: HTMLElement) => fireEvent.keyUp(button, { key: ' ' }),
    ],
  ] as const) {
    const { rerender, unmount } = render(<SoundRecordingButton {...free} />);
    const button = screen.getByRole('button');
    const said = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);
    begin(button);
    act(() => vi.advanceTimersByTime(150));
    expect(said()).toEqual([]);
    // Any new object marks the end of a talk; it carries nothing to read.
    rerender(<SoundRecordingButton {...free} cutOffBy={{}} />);
    act(() => vi.advanceTimersByTime(150));
    expect(said()).toEqual(['ptt.talkHasEnded']);
    letGo(button);
    expect(said()).toEqual([]);
    // cleanup runs only after the whole test, and the second round must find one button.
    unmount();
  }
});

it('shows a press at once and says it with the answer, and takes both back', () => {
  render(<SoundRecordingButton {...free} />);
  const button = screen.getByRole('button');
  const seen = () => [
    button.parentElement?.dataset.look,
    button.parentElement?.style.getPropertyValue('--accent'),
    button.getAttribute('aria-label'),
    button.getAttribute('aria-pressed'),
  ];
  // Kept to compare with later, since seen reads the page anew at each call.
  const whileFree = seen();
  expect(whileFree).toEqual(['idle', 'var(--on-surface)', 'ptt.button.label', 'false']);

  fireEvent.keyDown(button, { key: ' ' });
  // Look and colour change at once, while the label and aria-pressed still wait for the answer.
  expect(seen()).toEqual(['active', expect.not.stringContaining('on-surface'), 'ptt.button.label', 'false']);
  fireEvent.keyUp(button, { key: ' ' });
  expect(seen()).toEqual(whileFree);
  // The key came up before the answer was due, so the time that passes now must not mark the
  // button as pressed.
  act(() => vi.advanceTimersByTime(150));
  expect(seen()).toEqual(whileFree);

  fireEvent.keyDown(button, { key: ' ' });
  act(() => vi.advanceTimersByTime(150));
  expect(seen()).toEqual(['active', expect.any(String), 'ptt.button.speaking', 'true']);
  // Beside Command, macOS doesn't tell that the space bar came up.
  fireEvent.keyUp(button, { key: 'Meta' });
  expect(seen()).toEqual(whileFree);
});

it('does not ask somebody to hold it who still does, after their talk has ended', () => {
  const vibrate = vi.fn();
  // Laid over the real navigator, which itself stays unchanged.
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { vibrate }));
  const { rerender } = render(<SoundRecordingButton {...free} />);
  const button = screen.getByRole('button');
  const caption = () => screen.queryByText('ptt.holdToTalk');
  const bubble = screen.getByTestId('ptt-button-blocked-opacity');
  const seen = () => [button.parentElement?.dataset.look, caption() !== null, 'shown' in bubble.dataset];
  expect(seen()).toEqual(['idle', true, false]);
  fireEvent.keyDown(button, { key: ' ' });
  act(() => vi.advanceTimersByTime(150));
  rerender(<SoundRecordingButton {...free} cutOffBy={{}} />);
  act(() => vi.advanceTimersByTime(150));
  // The key is still down, so the bubble says to try again where the caption would ask to hold.
  expect([seen(), bubble.textContent]).toEqual([['over', false, true], 'ptt.tryAgain']);
  expect(vibrate).toHaveBeenCalledOnce();
  // The same ended talk, told in other words: without enabled, a new try is no use yet, and a
  // particular reason from howItEnded comes before both.
  rerender(<SoundRecordingButton {...free} enabled={false} />);
  expect(bubble.textContent).toBe('ptt.floorTimeoutHint');
  rerender(<SoundRecordingButton {...free} howItEnded={() => 'ptt.noMicrophone'} />);
  expect(bubble.textContent).toBe('ptt.noMicrophone');
  fireEvent.keyUp(button, { key: ' ' });
  expect(seen()).toEqual(['idle', true, false]);
  // Otherwise the tests below would run with the stubbed navigator.
  vi.unstubAllGlobals();
});

it('asks whoever has pressed while somebody else spoke to press again, once the channel is free', () => {
  const blocked = { ...free, enabled: false, blockedMessage: 'Ada is speaking.' };
  const { rerender } = render(<SoundRecordingButton {...blocked} />);
  const button = screen.getByRole('button');
  const seen = () => [
    screen.queryByText('ptt.holdToTalk') !== null,
    screen.queryAllByRole('alert').map(({ textContent }) => textContent),
  ];
  fireEvent.keyDown(button, { key: ' ' });
  // The channel gets free under a held key: that begins no talk but asks for a new press.
  rerender(<SoundRecordingButton {...free} />);
  expect(seen()).toEqual([false, ['ptt.tryAgain']]);
  rerender(<SoundRecordingButton {...blocked} />);
  expect(seen()).toEqual([false, ['Ada is speaking.']]);
  // Instead, they press a key elsewhere.
  const bubble = screen.getByTestId('ptt-button-blocked-opacity');
  // The key on this button is still down, but a talk by another key silences the request.
  rerender(<SoundRecordingButton {...free} externalActive />);
  expect([seen(), 'shown' in bubble.dataset]).toEqual([[false, []], false]);
  rerender(<SoundRecordingButton {...free} />);
  fireEvent.keyUp(button, { key: ' ' });
  expect(seen()).toEqual([true, []]);
  // After letting go, a new press has to work as if nothing had been refused.
  fireEvent.keyDown(button, { key: ' ' });
  act(() => vi.advanceTimersByTime(150));
  expect(button.getAttribute('aria-pressed')).toBe('true');
  fireEvent.keyUp(button, { key: ' ' });

  // By a key elsewhere.
  for (const [now, words] of [
    [blocked, 'Ada is speaking.'],
    [free, 'ptt.tryAgain'],
    [{ ...free, blockedMessage: 'Ada needs help.' }, 'Ada needs help.'],
  ] as const) {
    // No key is down on this button here; isKeyRefused alone brings up the words. In the third
    // round, a blockedMessage wins over the request to try again, though the button is enabled.
    rerender(<SoundRecordingButton {...now} isKeyRefused />);
    expect(seen()).toEqual([false, [words]]);
  }
  // A free channel doesn't help.
  rerender(<SoundRecordingButton {...free} isKeyRefused howItEnded={() => 'ptt.noVoice'} />);
  expect(seen()).toEqual([false, ['ptt.noVoice']]);
});

it('tells whoever lets go before anybody could hear them, for a while or until they press again', () => {
  // Answering true from onPressEnd says that nobody could hear the talk, and howItEnded then gives
  // the words.
  const told = { ...free, onPressEnd: () => true, howItEnded: () => 'ptt.notHeard' as const };
  const { rerender } = render(<SoundRecordingButton {...told} />);
  const button = screen.getByRole('button');
  const bubble = screen.getByTestId('ptt-button-blocked-opacity');
  const press = () => {
    fireEvent.keyDown(button, { key: ' ' });
    act(() => vi.advanceTimersByTime(150));
  };
  const letGo = () => fireEvent.keyUp(button, { key: ' ' });
  // False while the bubble is hidden, whatever text it may still hold.
  const reads = () => 'shown' in bubble.dataset && bubble.textContent;
  press();
  expect(reads()).toBe(false);
  letGo();
  expect([reads(), screen.getByRole('alert').textContent]).toEqual(['ptt.notHeard', 'ptt.notHeard']);
  // A new press takes the message away at once, without waiting for its time to run out.
  press();
  expect(reads()).toBe(false);
  letGo();
  act(() => vi.advanceTimersByTime(5_000));
  expect([reads(), screen.queryByText('ptt.holdToTalk') !== null]).toEqual([false, true]);

  press();
  letGo();
  // A talk by a key elsewhere removes the message for good: it must not come back once that talk
  // is over.
  rerender(<SoundRecordingButton {...told} externalActive />);
  expect(reads()).toBe(false);
  rerender(<SoundRecordingButton {...told} />);
  expect(reads()).toBe(false);

  press();
  letGo();
  rerender(<SoundRecordingButton {...told} enabled={false} blockedMessage="Ada is speaking." />);
  press();
  // The time allowed for the earlier message runs out during this press, and must not take the new
  // one down with it.
  act(() => vi.advanceTimersByTime(5_000));
  expect(reads()).toBe('Ada is speaking.');
});
