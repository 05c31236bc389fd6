import type { AxiosInstance } from 'axios';
import { readJson, readObject, readText } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

const storedKey = 'branch_for_address';

/**
 * Asks a server which branch its address stands for, and remembers the answer on the device. A server that
 * names none is remembered with an empty code; one that could not be asked is not remembered at all.
 */
export class BranchAddressResolver {
  private readonly http: AxiosInstance;
  private readonly store: SharedPrefsStorageService;
  private readonly asking = new Map<string, Promise<string | null>>();
  private answers: Map<string, string> | undefined;

  /** The client must be a plain one: the person has not chosen this server yet. */
  constructor(http: AxiosInstance, store: SharedPrefsStorageService) {
    this.http = http;
    this.store = store;
  }

  async codeFor(address: string): Promise<string | null> {
    const host = hostOf(address);
    if (!host) return null;
    const known = this.known().get(host);
    return known === undefined ? this.ask(host) : known || null;
  }

  /** Asks again in the background, also for a code that is known already. */
  warm(address: string): void {
    const host = hostOf(address);
    if (host) void this.ask(host);
  }

  private ask(host: string): Promise<string | null> {
    const underWay = this.asking.get(host);
    if (underWay) return underWay;
    const asked = this.fetch(host).finally(() => this.asking.delete(host));
    this.asking.set(host, asked);
    return asked;
  }

  private async fetch(host: string): Promise<string | null> {
    let body: unknown;
    try {
      const response = await this.http.get<unknown>(`https://${host}/api/customer/v1/branch`, {
        headers: { Accept: 'application/json' },
        validateStatus: (status) => (status >= 200 && status < 300) || status === 404,
      });
      body = response.data;
    } catch {
      return null;
    }
    const code = readText(readObject(readObject(body)?.data)?.panel_code)?.trim() ?? '';
    const known = this.known().set(host, code);
    void this.store.setStringValue(storedKey, JSON.stringify(Object.fromEntries(known)));
    return code || null;
  }

  private known(): Map<string, string> {
    this.answers ??= new Map(readStored(this.store.getStringValue(storedKey)));
    return this.answers;
  }
}

/** Host and port of an address, however it was typed. */
function hostOf(address: string): string {
  const text = address.trim().toLowerCase();
  return text.replace(/^.*?:\/\//, '').replace(/\/.*$/s, '');
}

function readStored(text: string | null): [string, string][] {
  const stored = readObject(readJson(text)) ?? {};
  return Object.entries(stored).flatMap(([host, code]) => (typeof code === 'string' ? [[host, code]] : []));
}
