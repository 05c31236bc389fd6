/*
 * Cancels a request whose full address, base URL included, is neither https or wss nor plain http
 * or ws to this machine; the caller gets a CanceledError in place of an answer.
 */
import axios, { CanceledError, type InternalAxiosRequestConfig } from 'axios';
import { readUrl } from '../host/readers.ts';

const thisMachine = ['localhost', '127.0.0.1', '[::1]'];

/** Nothing leaves the device in clear text. */
export const TransportSecurityInterceptor = {
  isAllowed(address: string): boolean {
    // An address that can't be read has no protocol, so it is refused.
    const { protocol, hostname = '' } = readUrl(address) ?? {};
    if (protocol === 'https:' || protocol === 'wss:') return true;
    return (protocol === 'http:' || protocol === 'ws:') && thisMachine.includes(hostname);
  },

  onRequest(request: InternalAxiosRequestConfig): InternalAxiosRequestConfig {
    if (TransportSecurityInterceptor.isAllowed(axios.getUri(request))) return request;
    const refused = new CanceledError('Refused an insecure (cleartext) request.', request);
    refused.cause = new Error('insecure_transport_blocked');
    throw refused;
  },
};
