/*
 * Assembles an Axios client for a given store, step by step, and declares the service key for a
 * client of that type.
 */
import axios, { type AxiosInstance } from 'axios';
import { CustomerHttpPolicy } from '../../network/CustomerHttpPolicy.ts';
import { CustomerRetryInterceptor } from '../../network/CustomerRetryInterceptor.ts';
import { takesNoPages } from '../../network/takesNoPages.ts';
import { untilSilence } from '../../network/untilSilence.ts';
import { ServiceKey } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AuthInterceptor } from './AuthInterceptor.ts';

export const updateDio = new ServiceKey<AxiosInstance>('updateDio');

/** The client that lasts: it presents the session, follows the trusted server, and retries what fails in passing. */
export function makeUpdateDio(store: SharedPrefsStorageService): AxiosInstance {
  // The adapter stands after the spread, so it wins over one in the base options.
  const client = axios.create({ ...CustomerHttpPolicy.baseOptions(), adapter: untilSilence });
  new AuthInterceptor(store, { presentsTheSession: true }).attachTo(client);
  // Axios runs response interceptors in the order they were added, so any that attachTo adds see a
  // failure before the retry does.
  client.interceptors.response.use(undefined, new CustomerRetryInterceptor(client).onError);
  takesNoPages(client);
  return client;
}
