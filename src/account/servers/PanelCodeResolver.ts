/*
 * Turns a typed code into a customer's domain with one GET to the maker's host. `resolve` trims
 * the code, has `lookUp` fetch the raw answer and digs the domain out of it. Failures of the
 * request and answers without a domain both end as an exception whose `code` tells them apart,
 * while its message stays the same.
 */
import type { AxiosInstance } from 'axios';
import { isAxiosError } from 'axios';
import { readObject, readText } from '../../host/readers.ts';
import { buildSettings } from '../../network/buildSettings.ts';

export interface ResolvedPanel {
  readonly customerDomain: string;
}

type Reason = 'panel_code_required' | 'panel_code_not_found' | 'panel_code_lookup_unavailable';

export class PanelCodeResolveException extends Error {
  override readonly name = 'PanelCodeResolveException';
  readonly code: Reason;

  constructor(code: Reason) {
    super('The panel code could not be looked up.');
    this.code = code;
  }
}

/** Finds the server of an organisation by the short code that its people were given. The maker keeps the list. */
export class PanelCodeResolver {
  private readonly http: AxiosInstance;
  private readonly makerHost: string;

  /** The client must be a plain one: neither a session nor a branch is the maker's business. */
  constructor(http: AxiosInstance, makerHost = buildSettings.makerHost) {
    this.http = http;
    this.makerHost = makerHost;
  }

  async resolve(panelCode: string): Promise<ResolvedPanel> {
    const code = panelCode.trim();
    if (!code) throw new PanelCodeResolveException('panel_code_required');
    const answer = readObject(await this.lookUp(code));
    // Any missing level ends as no domain; a domain of " " is trimmed to nothing and is refused
    // below as well.
    const customerDomain = readText(readObject(answer?.data)?.customer_domain)?.trim();
    if (!customerDomain) throw new PanelCodeResolveException('panel_code_not_found');
    return { customerDomain };
  }

  private async lookUp(code: string): Promise<unknown> {
    // Encoding keeps a code such as "a/b?c" from changing the path or adding a query.
    const url = `https://${this.makerHost}/api/v1/resolve/${encodeURIComponent(code)}`;
    try {
      const response = await this.http.get<unknown>(url, { headers: { Accept: 'application/json' } });
      return response.data;
    } catch (error) {
      // An error that axios did not raise goes on unchanged, so a programming mistake isn't
      // reported as a failed lookup.
      if (!isAxiosError(error)) throw error;
      // Without a response the status is undefined, which counts as unavailable, not as unknown.
      const isUnknown = error.response?.status === 404;
      throw new PanelCodeResolveException(
        isUnknown ? 'panel_code_not_found' : 'panel_code_lookup_unavailable',
      );
    }
  }
}
