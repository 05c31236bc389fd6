// @vitest-environment jsdom

import { render, screen } from '@testing-library/react';
import { createMemoryRouter, Outlet } from 'react-router';
import { BehaviorSubject, Subscription } from 'rxjs';
import { it, onTestFinished, vi } from 'vitest';
import { useValue } from '../ui/useValue.ts';
import { MyApp } from './MyApp.tsx';

/**
 * Stands for whatever keeps changing on the page below: each new number draws `News` again.
 */
const news = new BehaviorSubject(0);
const News = () => useValue(news);

/** Takes long to draw, in small parts. */
function Countdown({ parts = 12 }) {
  // Keeps the thread busy for 10 ms. With 12 parts and the closing text that makes 13 drawings, at
  // least 130 ms in all, while news comes every 10 ms.
  for (const begun = performance.now(); performance.now() - begun < 10; );
  return parts > 0 ? <Countdown parts={parts - 1} /> : <p>5 seconds left</p>;
}

const router = createMemoryRouter([
  {
    element: (
      <>
        <News />
        <Outlet />
      </>
    ),
    children: [
      { path: '/', element: null },
      { path: '/sos', element: <Countdown /> },
    ],
  },
]);

// Vitest lifts these calls above the imports, so `router` may only be read inside `getGoRouter`,
// when the app is drawn.
vi.mock('./router.tsx', () => ({ getGoRouter: () => router }));
vi.mock('./followAppLinks.ts', () => ({ followAppLinks: () => Subscription.EMPTY }));
vi.mock('./keepTheTrust.ts', () => ({ keepTheTrust: () => Subscription.EMPTY }));
vi.mock('../storage/SharedPrefsStorageService.ts', () => ({ prefs: () => null }));

// A drawing that started over at each piece of news would never reach the text.
it('opens a page at once while the one below it never comes to rest', async () => {
  render(<MyApp />);
  const timer = setInterval(() => news.next(news.value + 1), 10);
  onTestFinished(() => clearInterval(timer));
  void router.navigate('/sos');
  await screen.findByText('5 seconds left', {}, { timeout: 3000 });
});
