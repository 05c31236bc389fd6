// @vitest-environment jsdom
import { Dialog } from '@base-ui/react/dialog';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { PhotoSendOptionsSheet } from './PhotoSendOptionsSheet.tsx';

afterEach(cleanup);

// With all three rights and a single picture, both switches are there at first. One look takes
// away the one for saving, which is the second.
it('offers saving for a picture that stays, and not for one look', () => {
  const may = { time: true, oneLook: true, guard: true };
  render(
    <Dialog.Root open>
      <PhotoSendOptionsSheet pictures={1} isAlone may={may} onSend={() => {}} />
    </Dialog.Root>,
  );
  // A function, because the switches have to be looked up again after the click.
  const switches = () => screen.getAllByRole('switch').map((one) => one.getAttribute('aria-label'));
  const before = switches();
  fireEvent.click(screen.getByRole('button', { name: 'One look' }));
  // Comparing with the first label from before shows that the switch for screenshots is the one
  // that stays.
  expect([before.length, switches()]).toEqual([2, before.slice(0, 1)]);
});
