// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { it, vi } from 'vitest';
import { WhenLoaded } from './elements/WhenLoaded.tsx';
import { LaterCode } from './LaterCode.ts';
import { IsInFront } from './pages/thisPage.ts';

it('says that code is late until its page is opened anew, when it is asked for again', async () => {
  // The first request fails and the second stays open until arrive is called, so each state can be
  // looked at in turn.
  const fetch = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('no line'));
  let arrive = (_code: string) => {};
  fetch.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  const later = new LaterCode(fetch);
  const page = (isInFront: boolean) => (
    <IsInFront value={isInFront}>
      <WhenLoaded later={later} meanwhile="loading" whenLate="late">
        {(code) => code}
      </WhenLoaded>
    </IsInFront>
  );
  const { rerender } = render(page(true));
  await screen.findByText('late');
  // Leaving and coming back starts a new try at once, without waiting for the 3 s timer.
  rerender(page(false));
  rerender(page(true));
  screen.getByText('loading');
  // Awaited, so that the resolved code is drawn before the last query.
  await act(async () => arrive('there'));
  screen.getByText('there');
});
