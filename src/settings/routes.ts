/*
 * Builds the table that ties the path of a settings page to a function that loads its component.
 * The page modules are imported dynamically, so reading the table loads none of them; a module is
 * fetched when `load` runs. `load` resolves to the component itself and not to its module. Other
 * code goes to a page by the bare path, as the update card does with `/new_version`, so a path
 * changed here has to be changed there as well.
 */
import type { PageRoute } from '../ui/pages/PageRoute.ts';

/**
 * Gives the entries of this table the same sliding transition. The pages are named exports, so a
 * loader has to pick its component from the imported module.
 */
const page = (path: string, load: PageRoute['load']): PageRoute => ({ path, load, slides: true });

/**
 * Two paths, `/what_your_account_can_do` and `/new_version`, do not begin with `/settings`, so
 * that prefix does not identify the pages of this table.
 */
export const routes: PageRoute[] = [
  page('/settings', async () => (await import('./hub/SettingsPage.tsx')).SettingsPage),
  page('/settings/sounds', async () => (await import('./sounds/SettingsSoundsPage.tsx')).SettingsSoundsPage),

  // Keys and safety
  page('/settings/hotkeys', async () => (await import('./keys/SettingsHotkeysPage.tsx')).SettingsHotkeysPage),
  page(
    '/settings/ptt-hotkey',
    async () => (await import('./keys/SettingsPttHotkeyPage.tsx')).SettingsPttHotkeyPage,
  ),
  page(
    '/settings/sos-hotkey',
    async () => (await import('./keys/SettingsSosHotkeyPage.tsx')).SettingsSosHotkeyPage,
  ),
  page(
    '/settings/accessory-controls',
    async () => (await import('./keys/Cli010AccessoryControlsScreen.tsx')).Cli010AccessoryControlsScreen,
  ),
  page('/settings/safety', async () => (await import('./keys/SettingsSafetyPage.tsx')).SettingsSafetyPage),
  page('/settings/shake', async () => (await import('./keys/SettingsShakePage.tsx')).SettingsShakePage),

  // Profile and privacy
  page(
    '/settings/privacy',
    async () => (await import('./privacy/SettingsPrivacyPage.tsx')).SettingsPrivacyPage,
  ),
  page(
    '/settings/privacy/password',
    async () => (await import('./privacy/SettingsPasswordPage.tsx')).SettingsPasswordPage,
  ),
  page(
    '/what_your_account_can_do',
    async () => (await import('./abilities/WhatYourAccountCanDoPage.tsx')).WhatYourAccountCanDoPage,
  ),

  // Reading aloud, messages and connected apps
  page('/settings/tts', async () => (await import('./readAloud/SettingsTtsPage.tsx')).SettingsTtsPage),
  page(
    '/settings/prepared-messages',
    async () => (await import('./prepared/SettingsPreparedMessagesPage.tsx')).SettingsPreparedMessagesPage,
  ),
  page(
    '/settings/connected-apps',
    async () => (await import('./connected/ConnectedAppsPage.tsx')).ConnectedAppsPage,
  ),
  page(
    '/settings/external-modules',
    async () => (await import('./connected/ExternalModulesPage.tsx')).ExternalModulesPage,
  ),

  // The app itself
  page('/settings/about', async () => (await import('./about/AboutThisAppPage.tsx')).AboutThisAppPage),
  page('/new_version', async () => (await import('./updates/ANewerVersionPage.tsx')).ANewerVersionPage),
];
