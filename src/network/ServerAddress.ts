import { withScheme } from './withScheme.ts';

/** What a message about an address is worded with; the app hands in its texts. */
export interface AddressTexts {
  text(key: string): string;
  format(key: string, values: Record<string, string>): string;
}

interface AddressParts {
  host: string;
  /** The digits as they were typed; null when no port was. */
  port: string | null;
  path: string;
}

const pagesOfThePanel = ['panel', 'owner', 'admin', 'api', 'login'];
const hostLabel = /^[\p{L}\p{N}]([\p{L}\p{N}_-]*[\p{L}\p{N}])?$/u;

/** What people type into the server address field. */
export const ServerAddress = {
  /** Without blanks and what stood around a copied link, and with one clean scheme where one was typed. */
  tidy(typed: string): string {
    const text = typed.replace(/[\s\p{Cf}]/gu, '').replace(/^[<("“]+|[>)"”.,;]+$/g, '');
    const scheme = /^(https?)(?::\/\/|:\/|\/\/)/i.exec(text)?.[1];
    if (!scheme) return text;
    return `${scheme.toLowerCase()}://${text.replace(/^(?:https?(?::\/\/|:\/|\/\/))+/i, '')}`;
  },

  /** The panel code in the address, empty when there is none, and the host with its port. */
  split(typed: string): { code: string; host: string } {
    const address = ServerAddress.tidy(typed);
    const parts = read(withScheme(address));
    if (!parts) return { code: '', host: address };
    const plainHost = parts.host.replace(/\.$/, '');
    const host = plainHost.includes(':') ? `[${plainHost}]` : plainHost;
    const port = parts.port === null ? null : Number(parts.port);
    return {
      code: codeIn(parts.path),
      host: port === null || port === 80 || port === 443 ? host : `${host}:${port}`,
    };
  },

  /** What is wrong with the address in words, or null. A short panel code is as good as an address. */
  problemWith(typed: string, texts: AddressTexts): string | null {
    const address = ServerAddress.tidy(typed);
    if (!address) return texts.text('address.enter');
    if (!/[./:]/.test(address)) return null;
    const scheme = /^([a-z][a-z\d+.-]*):\/\//i.exec(address)?.[1];
    if (scheme && scheme !== 'http' && scheme !== 'https') {
      return texts.format('address.onlyHttps', { scheme });
    }
    const full = withScheme(address);
    const parts = full.split('://').length === 2 ? read(full) : null;
    if (!parts) return texts.text('address.notAnAddress');
    if (parts.port !== null && !(Number(parts.port) >= 1 && Number(parts.port) <= 65535)) {
      return texts.text('address.badPort');
    }
    return isHost(parts.host) ? null : texts.text('address.notAnAddress');
  },
};

/** Reads the text as typed: the browser's URL hides usual ports, throws on impossible ones and rewrites hosts. */
function read(address: string): AddressParts | null {
  const [, authority = '', path = ''] = /^[a-z][a-z\d+.-]*:\/\/([^/?#]*)([^?#]*)/i.exec(address) ?? [];
  const [, inBrackets, plain, port] =
    /^(?:[^@]*@)?(?:\[([^\]]*:[^\]]*)\]|([^:[\]@]+))(?::(\d*))?$/.exec(authority) ?? [];
  const host = inBrackets ?? plain;
  return host ? { host, port: port || null, path } : null;
}

function isHost(host: string): boolean {
  if (host.includes(':')) return URL.canParse(`https://[${host}]`);
  const name = decoded(host.replace(/\.$/, ''));
  return !!name && name.split('.').every((label) => hostLabel.test(label));
}

function codeIn(path: string): string {
  const [first = '', second, ...more] = path
    .split('/')
    .map((segment) => decoded(segment) ?? segment)
    .filter((segment) => segment.trim());
  if (more.length) return '';
  if (second !== undefined) return first === 'join' ? second : '';
  return pagesOfThePanel.includes(first.toLowerCase()) ? '' : first;
}

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}
