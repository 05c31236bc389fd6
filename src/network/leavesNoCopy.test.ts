/*
 * Sends two GET requests through the adapter with `fetch` mocked: the first answer is whole, the
 * second breaks while its body is read.
 */
import axios from 'axios';
import { expect, it, vi } from 'vitest';
import { leavesNoCopy } from './leavesNoCopy.ts';

it('has the browser keep no copy of what is read, and calls a cut line a network that fails', async () => {
  const asked: RequestInit[] = [];
  // Fails only when the body is pulled, so `fetch` itself has already succeeded by then.
  const body = new ReadableStream({ pull: (answer) => answer.error(new TypeError('network error')) });
  const answers = [new Response('{"text":"Safe code 4711"}'), new Response(body)];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, options) => {
    asked.push(options ?? {});
    return answers.shift() ?? Response.error();
  });
  const client = axios.create({ baseURL: 'https://harbour.example', adapter: leavesNoCopy });
  expect((await client.get('/wake/pending')).data).toEqual({ text: 'Safe code 4711' });
  await expect(client.get('/wake/pending')).rejects.toMatchObject({ code: 'ERR_NETWORK' });
  // The request that failed must have carried the option too.
  expect(asked).toMatchObject([{ cache: 'no-store' }, { cache: 'no-store' }]);
});
