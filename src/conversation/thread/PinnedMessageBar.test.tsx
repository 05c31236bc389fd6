// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { PinnedMessageBar } from './PinnedMessageBar.tsx';

it('walks back through the pinned messages, and begins again at the end or when its message is unpinned', () => {
  const pinned = [3, 2, 1].map((id) => aMessage({ id, body: `Gate\n${id}` }));
  const opened: number[] = [];
  // Counts from the newest, so bar(2) is the bar after message 1 was unpinned.
  const bar = (count: number) => (
    <PinnedMessageBar pinned={pinned.slice(0, count)} onOpen={({ id }) => opened.push(id)} />
  );
  const { rerender } = render(bar(3));
  const button = screen.getByRole('button');

  // Five taps on three pins open places 0, 1, 2, 0 and 1, which leaves the bar at place 2, message
  // 1.
  for (let taps = 0; taps < 5; taps++) fireEvent.click(button);
  expect(opened).toEqual([3, 2, 1, 3, 2]);
  expect(button.textContent).toBe('Previous message #2Gate 1');

  // Place 2 no longer exists among two pins, so the bar is back at the newest.
  rerender(bar(2));
  expect(button.textContent).toBe('Pinned messageGate 3');
});
