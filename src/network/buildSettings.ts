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
}

const none: BuildSettings = {
  panelHost: 'panel.corvane.example',
  stagingHost: 'staging.corvane.example',
  legacyCustomerDomain: 'legacy.corvane.example',
  makerHost: 'admin.corvane.example',
  adminRootKeys: '',
};

function read(): BuildSettings {
  const text = globalThis.document?.getElementById('build-settings')?.textContent;
  if (!text) return none;
  const given: Partial<Record<keyof BuildSettings, unknown>> = JSON.parse(text);
  const value = (name: keyof BuildSettings) => {
    const one = given[name];
    return typeof one === 'string' ? one : none[name];
  };
  return {
    panelHost: value('panelHost'),
    stagingHost: value('stagingHost'),
    legacyCustomerDomain: value('legacyCustomerDomain'),
    makerHost: value('makerHost'),
    adminRootKeys: value('adminRootKeys'),
  };
}

export const buildSettings: BuildSettings = read();
