import axios, { type AxiosInstance } from 'axios';
import { CustomerHttpPolicy } from './CustomerHttpPolicy.ts';
import { takesNoPages } from './takesNoPages.ts';

/** For a server that nobody has chosen yet: it is told neither of a session nor of a branch. */
export function plainClient(baseURL?: string): AxiosInstance {
  const client = axios.create(CustomerHttpPolicy.baseOptions(baseURL));
  takesNoPages(client);
  return client;
}
