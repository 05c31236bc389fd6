import axios, { AxiosError, AxiosHeaders } from 'axios';
import { describe, expect, it } from 'vitest';
import { EndpointArgumentError } from '../network/AppEndpointRegistry.ts';
import { plainFailureMessage, StateError, signInFailureMessage } from './failure.ts';
import { CustomerBootstrapTrustException } from './trust/CustomerBootstrapTrustException.ts';

/** What the HTTP client throws when a server answers like this. */
async function answered(status: number, body = '{}'): Promise<unknown> {
  // Both options are needed: together they make axios throw on a body that is no JSON, where it
  // would otherwise hand the text back.
  const client = axios.create({
    responseType: 'json',
    transitional: { silentJSONParsing: false },
    // An adapter of one's own must reject a bad status itself, so 400 and above are thrown here.
    // Lower ones are returned, and axios then parses the body.
    adapter: async (config) => {
      const response = { status, data: body, statusText: '', headers: new AxiosHeaders(), config };
      if (status < 400) return response;
      const code = status < 500 ? AxiosError.ERR_BAD_REQUEST : AxiosError.ERR_BAD_RESPONSE;
      throw new AxiosError('refused', code, config, null, response);
    },
  });
  // The failure becomes the resolved value, so a test can pass it on without a try block.
  return client.get('/').catch((error: unknown) => error);
}

/**
 * No response is given to the error, which is what sets a lost connection apart from a refusal.
 * The cause is added afterwards.
 */
function without(code: string | undefined, cause?: Error): AxiosError {
  return Object.assign(new AxiosError('no answer', code), { cause });
}

describe('plainFailureMessage', () => {
  it.each([
    [401, 'That server refused the details given.'],
    [403, 'That server refused the details given.'],
    [404, 'Nothing was found at that address. Check it and try again.'],
    [422, 'That server did not accept the request.'],
    [502, 'That server is having trouble. Try again in a moment.'],
  ])('says what a refusal with status %i means', async (status, message) => {
    expect(plainFailureMessage(await answered(status))).toBe(message);
  });

  // The status is 200, so the failure comes from parsing `<html>` and has to be told by something
  // other than the status.
  it('tells an answer that is no JSON from a refusal', async () => {
    const error = await answered(200, '<html>');
    expect(plainFailureMessage(error)).toBe('That server sent something this app could not read.');
  });

  it.each([
    [
      'a time-out',
      without('ECONNABORTED'),
      'The server took too long to answer. Check the connection and try again.',
    ],
    ['no connection', without('ERR_NETWORK'), /^Could not reach that server\./],
    ['a page that cannot fetch', new TypeError('Failed to fetch'), /^Could not reach that server\./],
    ['a cancelled request', new axios.CanceledError(), 'That was cancelled.'],
    ['a refusal without an answer', without('ERR_BAD_RESPONSE'), 'That server did not accept the request.'],
    ['an unknown failure by its cause', without(undefined, new SyntaxError()), /could not read/],
    ['a wait that ran out', new DOMException('', 'TimeoutError'), /^That took too long\./],
    ['anything else', new Error('x is undefined'), 'Something went wrong. Please try again.'],
    ['nothing at all', undefined, 'Something went wrong. Please try again.'],
  ])('has a sentence for %s', (_what, error, message) => {
    // `toMatch` takes a string as a part to be found and a pattern as a test, so the rows may use
    // either.
    expect(plainFailureMessage(error)).toMatch(message);
  });

  it("uses the caller's own sentence for what it doesn't know", () => {
    // With neither code nor cause there is nothing to go by, so the second argument takes the
    // place of the general sentence.
    expect(plainFailureMessage(without(undefined), 'The channels could not be read.')).toBe(
      'The channels could not be read.',
    );
  });
});

describe('signInFailureMessage', () => {
  // Reasons are matched by exact case: `wrong_signature` has its own sentence, while
  // `Wrong_Signature` is treated as unknown and gets the one about incomplete details.
  it.each([
    [new CustomerBootstrapTrustException('wrong_signature'), /could not confirm that server is genuine/],
    [new CustomerBootstrapTrustException('Wrong_Signature'), /details are incomplete/],
    [new CustomerBootstrapTrustException('expired_manifest'), /Ask your manager/],
    [new StateError('Verified customer bootstrap is required.'), /could not be confirmed/],
    [new EndpointArgumentError('ftp://x', 'Unsupported customer domain.'), /address cannot be used/],
    [without('ERR_CANCELED'), 'That was cancelled.'],
  ])('explains %s', (error, message) => {
    expect(signInFailureMessage(error)).toMatch(message);
  });
});
