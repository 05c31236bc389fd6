// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { pass, speechInTest } from '../../speech/SpeechInTest.fixture.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { NotReadAloudCard } from './NotReadAloudCard.tsx';

// Fake timers and the silenced console would otherwise leak into the next test.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// Runs the card against a speech service with a switchable engine, under fake time. A message must
// stay listed after a failed reading and after one that is cut short, and go after a complete one.
it('lists a message until it was heard to its end', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  const here = speechInTest(await memoryPrefs());
  await here.tts.settings.setAutoplay('team', true);
  here.engine = 'fails';
  // Not awaited, since under fake timers the readings move on when pass advances the clock.
  for (const text of ['Gate two', 'Lunch']) void here.arrives(text);
  await pass(100_000);
  render(<NotReadAloudCard tts={here.tts} />);
  const listed = () => ['Gate two', 'Lunch'].filter((text) => screen.queryByText(text));
  const readOut = async (at: number, takes: number) => {
    fireEvent.click(screen.getAllByRole('button', { name: 'Read it out' })[at] ?? expect.fail());
    await act(() => pass(takes));
  };
  // The newest comes first.
  await readOut(1, 100_000);
  expect(listed()).toEqual(['Gate two', 'Lunch']);
  here.engine = 'works';
  // Half a second is too short for "Gate two", and asking for "Lunch" then takes its place.
  // "Lunch" gets five seconds and finishes, so it alone leaves the list.
  await readOut(1, 500);
  await readOut(0, 5000);
  expect(listed()).toEqual(['Gate two']);
});
