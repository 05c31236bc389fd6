import axios, { type AxiosInstance, type InternalAxiosRequestConfig } from 'axios';
import { SessionOnARequest } from './SessionOnARequest.ts';

export const PresentsTheSession = {
  async onRequest(request: InternalAxiosRequestConfig): Promise<InternalAxiosRequestConfig> {
    const headers = await SessionOnARequest.headersNow(axios.getUri(request));
    for (const [name, value] of Object.entries(headers)) {
      if (!request.headers.get(name)) request.headers.set(name, value);
    }
    return request;
  },
};

/** For clients that fetch pictures and files: on the customer's server these need the session and the branch. */
export function withTheSession(client: AxiosInstance): AxiosInstance {
  client.interceptors.request.use(PresentsTheSession.onRequest);
  return client;
}
