import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import { unreadable } from '../../network/contractReaders.ts';

/** The workplace that a link sets the app up for. */
export interface CustomerProfileImport {
  /** A panel code, the name of a built-in server, or the host of any other one. */
  readonly value: string;
  readonly source: 'setup_link' | 'code_link';
}

const selectorNames = [
  'domain',
  'customer_domain',
  'profile',
  'selector',
  'customer_url',
  'server',
  'manifest_url',
];
const codeNames = ['code', 'panel_code'];
const setupPages = ['/client/setup', '/client/bootstrap', '/setup', '/bootstrap'];
const setupWords = ['bootstrap', 'setup', 'code'];
const manifestPath = '/.well-known/corvane/customer-bootstrap.json';
const builtIn = ['panel', 'staging', 'local_mock'].map(AppEndpointRegistry.configFor);

/**
 * The links by which managers set the app up for their people: `corvane:` links on a phone, and setup pages on a
 * panel's own address, which a browser finds in the address of the page that it has opened.
 */
export const CustomerProfileImportParser = {
  /** Null for every other address. */
  tryParse(link: string): CustomerProfileImport | null {
    try {
      return CustomerProfileImportParser.parse(link);
    } catch {
      return null;
    }
  },

  /** What a person would type to get there. A code may be called like a built-in server. */
  typed(value: string, source: string | null): string {
    const known = source === 'setup_link' && builtIn.find(({ name }) => name === value);
    return known ? new URL(known.publicPanelOrigin).host : value;
  },

  /** Throws a SyntaxError that says what is wrong. */
  parse(link: string): CustomerProfileImport {
    const url = new URL(link);
    if (url.protocol === 'corvane:') {
      const code = codeIn(url);
      if (code) return { value: code, source: 'code_link' };
      return { value: normalized(selectorIn(url)), source: 'setup_link' };
    }
    if (isOnAPanel(url) && setupPages.includes(withoutLastSlash(url.pathname))) {
      return { value: normalized(firstValue(url, selectorNames)), source: 'setup_link' };
    }
    return unreadable('Unsupported customer profile import.');
  },
};

function codeIn(url: URL): string {
  const [host, first = '', second = ''] = wordsOf(url);
  const named = firstValue(url, codeNames);
  if (named) return named;
  if (isWord(host, ['code']) && first.trim()) return first.trim();
  return isWord(first, ['code']) ? second.trim() : '';
}

function selectorIn(url: URL): string {
  const [host, first = '', second = ''] = wordsOf(url);
  if (!isWord(host, setupWords) && !isWord(first, setupWords)) {
    unreadable('Unsupported Corvane setup link.');
  }
  return firstValue(url, selectorNames) || second;
}

/** The server's name where this build knows it, else its host. */
function normalized(selector: string): string {
  const text = selector.trim();
  if (!text) unreadable('Missing customer profile selector.');
  const origin = originOf(text.includes('://') ? serverIn(text) : text);
  return builtIn.find(({ publicPanelOrigin }) => publicPanelOrigin === origin)?.name ?? new URL(origin).host;
}

/** A server may be named by its bare address and by that of its manifest, not by any other page. */
function serverIn(address: string): string {
  const { protocol, host, pathname } = new URL(address);
  if (!['/', manifestPath].includes(withoutLastSlash(pathname)) || /[?#]/.test(address)) {
    unreadable('Unsupported customer setup URL.');
  }
  return `${protocol}//${host}`;
}

function originOf(server: string): string {
  try {
    return AppEndpointRegistry.publicCustomerOriginFor(server);
  } catch {
    return unreadable('Unsupported customer profile selector.');
  }
}

function isOnAPanel({ origin }: URL): boolean {
  return builtIn.some(({ name, publicPanelOrigin }) => name !== 'local_mock' && publicPanelOrigin === origin);
}

function isWord(text: string, words: readonly string[]): boolean {
  return words.includes(text.toLowerCase());
}

/** The host, which may be empty, and the parts of the path. Before Chromium 130, `hostname` knew no host of such a link. */
function wordsOf({ href }: URL): [host: string, ...path: string[]] {
  const [, host = '', path = ''] = /^corvane:(?:\/\/([^/?#]*))?\/?([^?#]*)/.exec(href) ?? [];
  return [host, ...path.split('/').map(decodeURIComponent)];
}

/** Of these parameters, the first that isn't blank. */
function firstValue({ searchParams }: URL, names: readonly string[]): string {
  return names.map((name) => searchParams.get(name)?.trim()).find(Boolean) ?? '';
}

function withoutLastSlash(path: string): string {
  return path.length > 1 ? path.replace(/\/$/, '') : path;
}
