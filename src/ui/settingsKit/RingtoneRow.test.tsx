// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { RingtoneRow } from './RingtoneRow.tsx';

// Runs with the row unchosen and then chosen: a tap on the chosen one must still reach `onSelect`,
// and a click that lands on the label's text must not count twice.
it.each([false, true])('is picked once by a tap, so that it is heard (chosen already: %s)', (selected) => {
  onTestFinished(cleanup);
  const pick = vi.fn();
  const choice = { id: 'bell', label: 'Bell', description: '' };
  render(<RingtoneRow group="Tones" choice={choice} selected={selected} onSelect={pick} onPlay={() => {}} />);
  fireEvent.click(screen.getByText('Bell'));
  expect(pick).toHaveBeenCalledOnce();
});
