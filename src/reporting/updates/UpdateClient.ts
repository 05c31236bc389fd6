/*
 * Posts questions about maintenance, version, download sources and notices, and turns the answers
 * into an ApiResponse with a typed payload. The public methods supply a path and a payload reader,
 * and ask sends the request without a body and hands the reader on to ApiResponse.fromJson. The
 * base address is worked out from the store for each request, so a change of server takes effect
 * with the next question. A required field that cannot be read ends in a failure that names it.
 */
import type { AxiosInstance } from 'axios';
import { ActiveCustomerEndpoint } from '../../account/servers/ActiveCustomerEndpoint.ts';
import { readBool, readList, readText } from '../../host/readers.ts';
import { type JsonObject, jsonObject, unreadable } from '../../network/contractReaders.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ApiResponse } from './ApiResponse.ts';

/** The older update and notice service, which stands beside the customer API and is reached like it. */
export class UpdateClient {
  private readonly http: AxiosInstance;
  private readonly store: SharedPrefsStorageService;

  /** The client must be the one that presents the session and follows the trusted server. */
  constructor(http: AxiosInstance, store: SharedPrefsStorageService) {
    this.http = http;
    this.store = store;
  }

  checkMaintenance(projectId: string, platform: string) {
    return this.ask(`${projectId}/${platform}/check_maintenance`, (payload) => {
      const json = jsonObject(payload);
      return { platform: text(json, 'platform'), maintenance: flag(json, 'maintenance') };
    });
  }

  checkVersion(projectId: string, platform: string, signer?: string) {
    return this.ask(
      `${projectId}/${platform}/check_version`,
      (payload) => {
        const json = jsonObject(payload);
        return {
          platform: text(json, 'platform'),
          version: text(json, 'version'),
          forceUpdate: flag(json, 'force_update'),
        };
      },
      signer,
    );
  }

  getAppSources(projectId: string, platform: string, signer?: string) {
    return this.ask(
      `${projectId}/${platform}/sources`,
      (payload) => {
        const json = jsonObject(payload);
        return {
          platform: text(json, 'platform'),
          official: text(json, 'official'),
          direct: text(json, 'direct'),
        };
      },
      signer,
    );
  }

  getNotices(panelCode: string, platform: string) {
    // Encoded, so that a slash or question mark in the code stays within its part of the path.
    return this.ask(`${encodeURIComponent(panelCode)}/${platform}/get_notices`, readList);
  }

  private async ask<T>(
    path: string,
    readPayload: (payload: unknown) => T,
    signer?: string,
  ): Promise<ApiResponse<T>> {
    const { data } = await this.http.post<unknown>(`project/${path}`, undefined, {
      baseURL: appServiceBaseUrl(ActiveCustomerEndpoint.customerApiBaseUrl(this.store)),
      params: signer ? { signer } : {},
    });
    return ApiResponse.fromJson(data, readPayload);
  }
}

export function appServiceBaseUrl(customerApiBaseUrl: string): string {
  return customerApiBaseUrl.replace(/\/v1\/?$/, '').replace(/\/?$/, '/');
}

function text(json: JsonObject, key: string): string {
  return readText(json[key]) ?? unreadable(`${key} must be a text.`);
}

function flag(json: JsonObject, key: string): boolean {
  // With ?? a false stays an answer; || would take it for an unreadable one.
  return readBool(json[key]) ?? unreadable(`${key} must be true or false.`);
}
