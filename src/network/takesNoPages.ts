import { AxiosError, type AxiosInstance, type AxiosResponse, isAxiosError } from 'axios';
import { notTheServer, whatCameBack } from './ServerAnswer.ts';

/**
 * For a client of a server that answers with JSON: a page in its place comes from whatever stands between, such as a
 * proxy, a hotel's sign-in or a server in maintenance, and fails like a server that can't be reached. Attached last:
 * whoever sends a request again has to see the page's status, and how long it asks to wait.
 */
export function takesNoPages(client: AxiosInstance): void {
  client.interceptors.response.use(
    (response) => {
      if (isAPage({ response })) throw refused(response);
      return response;
    },
    (error) => {
      throw isAxiosError(error) && error.response && isAPage(error) ? refused(error.response) : error;
    },
  );
}

function isAPage(came: Parameters<typeof whatCameBack>[0]): boolean {
  const answer = whatCameBack(came);
  return answer.kind === 'offline' && answer.why === 'notTheServer';
}

const refused = ({ config, status }: AxiosResponse) =>
  Object.assign(new AxiosError('Something else answered in place of the server.', notTheServer, config), {
    status,
  });
