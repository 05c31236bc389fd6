/*
 * Sends requests through an axios client with the interceptor in place and counts how many reach
 * the adapter, which answers instead of a network.
 */
import axios from 'axios';
import { expect, it } from 'vitest';
import { answering } from './answering.fixture.ts';
import { TransportSecurityInterceptor } from './TransportSecurityInterceptor.ts';

// Unencrypted schemes pass only for the device itself. A private network address doesn't count as
// that, nor does a name that merely begins with "localhost".
it.each([
  ['https://panel.example/api', true],
  ['WSS://panel.example', true],
  ['http://127.0.0.1:9000/a', true],
  ['http://LOCALHOST/a', true],
  ['ws://[::1]:8080', true],
  ['http://192.168.1.4/a', false],
  ['http://localhost.example/a', false],
  ['ftp://localhost/a', false],
  ['/api', false],
])('%s may be asked: %s', async (address, allowed) => {
  let asked = 0;
  const client = axios.create({ adapter: answering(() => ({ data: ++asked })) });
  client.interceptors.request.use(TransportSecurityInterceptor.onRequest);

  const error: unknown = await client.get(address).then(
    () => null,
    (refusal) => refusal,
  );
  // Zero shows that the refusal came before anything was sent.
  expect(asked).toBe(allowed ? 1 : 0);
  if (!allowed) {
    expect(axios.isCancel(error)).toBe(true);
    expect(error).toMatchObject({ message: 'Refused an insecure (cleartext) request.' });
  }
});
