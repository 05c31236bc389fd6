import { readUrl } from '../host/readers.ts';
import type { BuildSettings } from './buildSettings.ts';
import { buildSettings } from './buildSettings.ts';
import { withScheme } from './withScheme.ts';

export type AppEndpointProfile = 'panel' | 'staging' | 'localMock';

export interface AppEndpointConfig {
  readonly profile: AppEndpointProfile;
  /** The profile's name as a selector. */
  readonly name: 'panel' | 'staging' | 'local_mock';
  readonly displayName: string;
  readonly publicPanelOrigin: string;
  readonly customerApiBaseUrl: string;
  readonly rtcSignalingUrl: string;
}

/** An address or selector that is refused. The message can be shown as it is. */
export class EndpointArgumentError extends Error {
  override readonly name = 'EndpointArgumentError';
  readonly argument = 'value';
  readonly invalidValue: string;

  constructor(invalidValue: string, message: string) {
    super(message);
    this.invalidValue = invalidValue;
  }
}

const apiPath = '/api/customer';
const signalingPath = '/rtc/signaling';
const loopbackHosts = ['localhost', '127.0.0.1'];
const legacyRefused = 'Legacy customer domains are not allowed.';

type Hosts = Pick<BuildSettings, 'panelHost' | 'stagingHost' | 'legacyCustomerDomain'>;

/** The servers that a build knows by itself, and the rules for the address of any other one. */
export function endpointRegistry(settings: Hosts) {
  const panel = configOn('panel', 'Corvane Panel', `https://${settings.panelHost.toLowerCase()}`);
  const staging = configOn(
    'staging',
    'Corvane Staging Panel',
    `https://${settings.stagingHost.toLowerCase()}`,
  );
  const localMock = configOn('localMock', 'Corvane Local Mock Panel', 'http://localhost:8080');
  const legacyDomain = parse(`https://${settings.legacyCustomerDomain}`)?.hostname;

  const selectors = new Map<string, AppEndpointConfig>();
  const accept = (config: AppEndpointConfig, ...names: string[]) => {
    for (const name of names) if (!selectors.has(name)) selectors.set(name, config);
  };
  accept(panel, 'panel', 'production', 'prod', ...addressesOf(panel.publicPanelOrigin));
  accept(staging, 'staging', 'stage', ...addressesOf(staging.publicPanelOrigin));
  accept(localMock, 'local_mock', 'local-mock', 'mock', 'local');
  for (const host of loopbackHosts) accept(localMock, host, ...addressesOf(`http://${host}:8080`));

  function isLegacyCustomerDomain(text: string): boolean {
    const host = parse(withScheme(text.trim()))?.hostname.toLowerCase();
    return !!host && !!legacyDomain && (host === legacyDomain || host.endsWith(`.${legacyDomain}`));
  }

  function configFor(selector: string): AppEndpointConfig {
    const config = builtIn(selector);
    if (config) return config;
    const isLegacy = isLegacyCustomerDomain(selector);
    throw new EndpointArgumentError(
      selector,
      isLegacy ? legacyRefused : 'Unsupported Corvane endpoint profile.',
    );
  }

  /** Asked several times on the way of a press, mostly about other servers. */
  function builtIn(selector: string): AppEndpointConfig | null {
    const config = selectors.get(selector.trim().toLowerCase().replace(/\/$/, ''));
    return config && !isLegacyCustomerDomain(selector) ? config : null;
  }

  /** The origin of the server that somebody named, without a slash at its end. */
  function publicCustomerOriginFor(domain: string): string {
    const refuse = (message: string) => new EndpointArgumentError(domain, message);
    const text = domain.trim();
    if (!text) throw refuse('Customer domain is required.');
    const known = builtIn(text);
    if (known) return known.publicPanelOrigin;

    const address = withScheme(text);
    const url = parse(address);
    if (!url) throw refuse('Unsupported customer domain.');
    if (isLegacyCustomerDomain(address)) throw refuse(legacyRefused);
    if (url.protocol !== 'https:') throw refuse('Customer domains must use HTTPS.');
    if (loopbackHosts.includes(url.hostname)) return localMock.publicPanelOrigin;
    if (url.pathname !== '/' || /[?#]/.test(address)) throw refuse('Enter the customer domain only.');
    return url.origin;
  }

  return {
    /** The server that this build opens by default. */
    resolveCurrent: (): AppEndpointConfig => panel,
    configFor,
    isLegacyCustomerDomain,
    isLocalMockSelector: (value: string): boolean => builtIn(value)?.profile === 'localMock',
    isStructurallyAllowedCustomerApiBaseUrl(address: string, allowLoopback = false): boolean {
      const url = parse(address.trim());
      return !!url && isSchemeAllowed(url, 'http', allowLoopback) && url.pathname.startsWith(apiPath);
    },
    isStructurallyAllowedRtcSignalingUrl(address: string, allowLoopback = false): boolean {
      const url = parse(address.trim());
      return !!url && isSchemeAllowed(url, 'ws', allowLoopback) && url.pathname === signalingPath;
    },
    publicCustomerOriginFor,
    publicBootstrapManifestUriFor: (domain: string): string =>
      `${publicCustomerOriginFor(domain)}/.well-known/corvane/customer-bootstrap.json`,
    publicCustomerConfigUriFor: (domain: string): string =>
      `${publicCustomerOriginFor(domain)}${apiPath}/v1/config`,
  };
}

export const AppEndpointRegistry = endpointRegistry(buildSettings);

function configOn(profile: AppEndpointProfile, displayName: string, origin: string): AppEndpointConfig {
  return {
    profile,
    name: profile === 'localMock' ? 'local_mock' : profile,
    displayName,
    publicPanelOrigin: origin,
    customerApiBaseUrl: `${origin}${apiPath}/v1`,
    rtcSignalingUrl: signalingUrlOn(origin),
  };
}

/** Everything under which a person or a stored value may name the server of an origin. */
function addressesOf(origin: string): string[] {
  const host = origin.replace(/^https?:\/\//, '');
  return [host, origin, `${origin}${apiPath}`, `${origin}${apiPath}/v1`, signalingUrlOn(origin)];
}

function signalingUrlOn(origin: string): string {
  return origin.replace(/^http/, 'ws') + signalingPath;
}

/** Plain http or ws is for a server on this very machine only. */
function isSchemeAllowed(url: URL, plain: 'http' | 'ws', allowLoopback: boolean): boolean {
  if (url.protocol === `${plain}s:`) return true;
  return allowLoopback && url.protocol === `${plain}:` && loopbackHosts.includes(url.hostname);
}

/** The browser's own reader takes the first part of a path for a missing host; here a host must be written. */
function parse(text: string): URL | null {
  return /^[a-z][a-z\d+.-]*:\/\/[^/\\?#]/i.test(text) ? readUrl(text) : null;
}
