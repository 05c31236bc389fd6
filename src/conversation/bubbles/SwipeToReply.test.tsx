// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { SwipeToReply } from './SwipeToReply.tsx';

afterEach(cleanup);

// The positions are absolute, from a press at 0. Reaching 56 replies and 55 doesn't. Going to 200
// is held at 78, so coming back by 30 leaves 48, too little for a reply. An own message needs the
// opposite direction, which is why -60 appears twice.
it.each([
  { through: [30, 56], replies: true },
  { through: [30, 55], replies: false },
  { through: [200, 170], replies: false },
  { through: [-60], replies: false },
  { through: [-60], mine: true, replies: true },
  { through: [60], enabled: false, replies: false },
  { through: [60], pointerType: 'mouse', replies: false },
  { through: [60], cancelled: true, replies: false },
])('a drag %j', ({ through, replies, mine = false, enabled = true, pointerType = 'touch', cancelled }) => {
  const reply = vi.fn();
  render(
    <SwipeToReply enabled={enabled} mine={mine} onReply={reply}>
      Hello
    </SwipeToReply>,
  );
  const row = screen.getByText('Hello');

  fireEvent.pointerDown(row, { pointerId: 1, pointerType, clientX: 0 });
  // One event for each position, since each move is measured from the one before.
  for (const clientX of through) fireEvent.pointerMove(row, { pointerId: 1, clientX });
  fireEvent[cancelled ? 'pointerCancel' : 'pointerUp'](row, { pointerId: 1 });

  expect(reply).toHaveBeenCalledTimes(replies ? 1 : 0);
});
