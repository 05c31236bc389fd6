// @vitest-environment jsdom
// @vitest-environment-options { "url": "https://panel.corvane.example/client/setup?domain=harbour.example" }

import { expect, it, vi } from 'vitest';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { getGoRouter } from './router.tsx';

// The address is set for the whole environment at the top, before the router exists. No page has
// this path, so the `*` route takes it, and that lets the loader ask the guard.
it("takes a panel's setup link, for which there is no page, to the sign-in page", async () => {
  const store = await memoryPrefs();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  // Nothing has to be rendered: a browser router begins its first navigation when it's created.
  getGoRouter();
  await vi.waitFor(
    () =>
      expect(location.pathname + location.search).toBe(
        '/server_setup?import=harbour.example&source=setup_link',
      ),
    20_000,
  );
});
