// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { microphoneInTest } from '../../media/voice/recording/microphoneInTest.fixture.ts';
import { ComposerSend } from '../composer/ComposerSend.tsx';
import { threadsInTest } from '../thread/threadsInTest.fixture.ts';

afterEach(cleanup);

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

async function holdItByKey() {
  const { writing } = (await threadsInTest()).open();
  const microphone = microphoneInTest();
  const send = vi.fn();
  const { rerender } = render(<ComposerSend writing={writing} mayWrite onSpoken={send} />);
  const button = screen.getByRole('button', { name: /^Hold to record/ });
  fireEvent.keyDown(button, { key: 'Enter' });
  await pass(2000);
  expect(microphone.isOpen()).toBe(true);
  const takeTheRightAway = () => rerender(<ComposerSend writing={writing} mayWrite onSpoken={undefined} />);
  return { writing, microphone, send, button, takeTheRightAway };
}

it('stays through a cooldown that begins while it records', async () => {
  const { writing, send, button } = await holdItByKey();
  act(() => writing.cooldown.start(10));
  await pass(1000);
  fireEvent.keyUp(button, { key: 'Enter' });
  await pass(200);
  expect(send.mock.calls).toMatchObject([[{ durationMs: 2500 }]]);
  expect(screen.getByRole('timer').textContent).toBe('9');
});

it('closes the microphone when the right to send goes, and hands on what was said until then', async () => {
  const { microphone, send, takeTheRightAway } = await holdItByKey();
  takeTheRightAway();
  expect(microphone.isOpen()).toBe(false);
  await pass(200);
  expect(send.mock.calls).toMatchObject([[{ durationMs: 1500 }]]);
});

it.each<[string, (held: Awaited<ReturnType<typeof holdItByKey>>) => unknown]>([
  ['Escape is pressed', ({ button }) => fireEvent.keyDown(button, { key: 'Escape' })],
  ['another window takes the keys', () => fireEvent.blur(window)],
])('closes the microphone and sends nothing when %s', async (_, end) => {
  const held = await holdItByKey();
  end(held);
  expect(held.microphone.isOpen()).toBe(false);
  fireEvent.keyUp(held.button, { key: 'Enter' });
  await pass(200);
  expect(held.send).not.toHaveBeenCalled();
});
