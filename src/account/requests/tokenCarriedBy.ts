import { AxiosHeaders, type InternalAxiosRequestConfig } from 'axios';
import { readJson, readObject, readText } from '../../host/readers.ts';

const bodyKey = 'session_token';

/** The session token that a request was sent with, in its header or its body. Empty when it had none. */
export function tokenCarriedBy({ headers, data }: InternalAxiosRequestConfig): string {
  const bearer = readText(headers.get('Authorization'))
    ?.trim()
    .replace(/^Bearer\s+/i, '');
  const inBody = data instanceof FormData ? data.get(bodyKey) : jsonBody(data)?.[bodyKey];
  return bearer || (readText(inBody)?.trim() ?? '');
}

/** The same request for another session, presented where it was before. */
export function withToken(request: InternalAxiosRequestConfig, token: string): InternalAxiosRequestConfig {
  const headers = new AxiosHeaders(request.headers);
  if (headers.has('Authorization')) headers.set('Authorization', `Bearer ${token}`);
  return { ...request, headers, data: bodyWithToken(request.data, token) };
}

function bodyWithToken(data: unknown, token: string): unknown {
  if (data instanceof FormData) {
    if (data.has(bodyKey)) data.set(bodyKey, token);
    return data;
  }
  const json = jsonBody(data);
  return json && bodyKey in json ? { ...json, [bodyKey]: token } : data;
}

/** A body that was an object is a text once it has been sent. */
function jsonBody(data: unknown): Record<string, unknown> | null {
  return readObject(readJson(data));
}
