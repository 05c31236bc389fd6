import { AxiosError, type AxiosInstance, type AxiosResponse, isAxiosError } from 'axios';

/** The code of an error without a response: something answered, but not the server that was asked. */
export const notTheServer = 'not_the_server';

/**
 * For a client of a server that answers with JSON: a page in its place comes from whatever stands between, such as a
 * proxy, a hotel's sign-in or a server in maintenance. Its status says nothing about what was asked, so it fails like
 * a server that can't be reached. An empty body is an answer.
 */
export function takesNoPages(client: AxiosInstance): void {
  client.interceptors.response.use(
    (response) => {
      if (isPage(response)) throw refused(response);
      return response;
    },
    (error) => {
      throw isAxiosError(error) && error.response && isPage(error.response) ? refused(error.response) : error;
    },
  );
}

/** What is no JSON is still a text after it was read. Only "too large" is true whoever says it. */
function isPage({ data, status }: AxiosResponse<unknown>): boolean {
  return typeof data === 'string' && data.trim() !== '' && status !== 413;
}

function refused({ config }: AxiosResponse): AxiosError {
  return new AxiosError('Something else answered in place of the server.', notTheServer, config);
}
