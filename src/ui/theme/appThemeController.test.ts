// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { AppThemeController } from './appThemeController.ts';

// Nothing stored and a stored 'system' both end in dark here; only 'light' gives light.
it.each([
  [null, 'dark'],
  ['light', 'light'],
  ['system', 'dark'],
])('starts from a stored %s with the %s theme', async (stored, mode) => {
  const store = await memoryPrefs();
  // The null row leaves the key out altogether, as on a first start.
  if (stored) await store.setStringValue('app_theme_mode', stored);
  const controller = new AppThemeController(() => store);
  controller.init();
  expect(controller.mode.value).toBe(mode);
  expect(document.documentElement.dataset.theme).toBe(mode);
});

it('keeps a change, and takes no notice of none', async () => {
  const store = await memoryPrefs();
  const controller = new AppThemeController(() => store);
  const heard = vi.fn();
  controller.mode.subscribe(heard);
  await controller.setThemeMode('dark');
  expect(heard).toHaveBeenCalledOnce();
  // Dark is already the mode of an empty store, so choosing it writes nothing.
  expect(store.hasKey('app_theme_mode')).toBe(false);

  await controller.setThemeMode('light');
  // A second controller on the same store plays the restart: it can know of light only from what
  // the first one saved.
  const restarted = new AppThemeController(() => store);
  restarted.init();
  expect([restarted.mode.value, document.documentElement.dataset.theme]).toEqual(['light', 'light']);
});
