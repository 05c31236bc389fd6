import type { PageRoute } from '../ui/pages/PageRoute.ts';

const page = (path: string, load: PageRoute['load']): PageRoute => ({ path, load, slides: true });

export const routes: PageRoute[] = [
  page('/settings', async () => (await import('./hub/SettingsPage.tsx')).SettingsPage),
  page('/settings/sounds', async () => (await import('./sounds/SettingsSoundsPage.tsx')).SettingsSoundsPage),

  // Keys and safety

  // Profile and privacy

  // Reading aloud, messages and connected apps

  // The app itself
  page('/settings/about', async () => (await import('./about/AboutThisAppPage.tsx')).AboutThisAppPage),
  page('/new_version', async () => (await import('./updates/ANewerVersionPage.tsx')).ANewerVersionPage),
];
