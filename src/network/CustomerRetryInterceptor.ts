import { type AxiosInstance, type AxiosResponse, isAxiosError } from 'axios';
import { CustomerHttpPolicy } from './CustomerHttpPolicy.ts';
import { pause } from './pause.ts';

/** Sends a failed request again where the policy allows it. */
export class CustomerRetryInterceptor {
  private readonly client: AxiosInstance;
  private readonly retries: number;
  private readonly delays: readonly number[];

  /** The client must be the one that this is attached to: a repeated request takes the whole way again. */
  constructor(client: AxiosInstance, retries = 2, delays = CustomerHttpPolicy.retryDelays) {
    this.client = client;
    this.retries = retries;
    this.delays = delays;
  }

  readonly onError = async (error: unknown): Promise<AxiosResponse> => {
    if (!isAxiosError(error) || !error.config) throw error;
    const attempt = error.config.corvane_retry_attempt ?? 0;
    if (attempt >= this.retries || !CustomerHttpPolicy.shouldRetry(error)) throw error;
    const wait = CustomerHttpPolicy.waitFor(error) ?? this.delays[attempt] ?? this.delays.at(-1) ?? 0;
    // A request that is cancelled doesn't wait for its turn: the client refuses it at once.
    await pause(wait, error.config.signal);
    const { corvane_retry_timeout: timeout = error.config.timeout } = error.config;
    return this.client.request({
      ...error.config,
      ...(timeout !== undefined && { timeout }),
      corvane_retry_attempt: attempt + 1,
    });
  };
}
