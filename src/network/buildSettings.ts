import { readObject, readText } from '../host/readers.ts';

/**
 * What one build is told from outside: whose panel it opens by default, where the maker's host is, and which
 * keys may vouch for a server. They stand in the page that carries the app, in one block; a build for a
 * customer writes its own there, and a practice server puts itself in.
 */
export interface BuildSettings {
  /** Host of the production panel, with its port where it has one. */
  panelHost: string;
  stagingHost: string;
  /** A retired customer domain that the app no longer talks to. */
  legacyCustomerDomain: string;
  /** Answers panel-code look-ups and the question whether this version may open. */
  makerHost: string;
  /** Who may sign a server's manifest: `key id:base64url public key`, separated by commas. */
  adminRootKeys: string;
  /** SHA-256 digests of the two certificates that sign the Android app, and its page in the store. */
  directSigningDigest: string;
  storeSigningDigest: string;
  storePageUrl: string;
  /** Under which id the older update service knows this app. */
  updateProjectId: string;
  /** The public map on which the link in a sent place opens. */
  mapPageUrl: string;
  /** Where the maps' tiles come from, with `{z}`, `{x}` and `{y}` in it, and whom every map credits for them. */
  mapTileUrl: string;
  mapCredit: string;
}

const none: BuildSettings = {
  panelHost: 'panel.corvane.example',
  stagingHost: 'staging.corvane.example',
  legacyCustomerDomain: 'legacy.corvane.example',
  makerHost: 'admin.corvane.example',
  adminRootKeys: '',
  directSigningDigest: 'd1'.repeat(32),
  storeSigningDigest: '5e'.repeat(32),
  storePageUrl: 'https://store.corvane.example/app',
  updateProjectId: '7e3b0c91-2f4d-4e8a-b6c5-0a1d9f7e2c43',
  mapPageUrl: 'https://www.openstreetmap.org/',
  mapTileUrl: 'https://tile.openstreetmap.org/{z}/{x}/{y}.png',
  mapCredit: '© OpenStreetMap contributors',
};

export function readBuildSettings(page: Document | undefined = globalThis.document): BuildSettings {
  const text = page?.getElementById('build-settings')?.textContent;
  const given = readObject(JSON.parse(text || '{}')) ?? {};
  const settings = { ...none };
  for (const name of Object.keys(none) as (keyof BuildSettings)[]) {
    settings[name] = readText(given[name]) ?? none[name];
  }
  return settings;
}

export const buildSettings: BuildSettings = readBuildSettings();
