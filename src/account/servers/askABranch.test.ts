/*
 * Asks a real HTTP server on this machine, so that the paths and headers that `BranchFacts` and
 * `GuestDoor` send are seen as a server gets them. Each test sets the next answer with `says` and
 * then reads the recorded requests. The last group swaps the default axios adapter instead, since
 * it is about addresses that must not be reached.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import axios from 'axios';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { answering } from '../../network/answering.fixture.ts';
import { GuestDoor } from '../guests/GuestDoor.ts';
import { BranchFacts } from './BranchFacts.ts';

let asked: IncomingMessage[] = [];
let answer = (_response: ServerResponse) => {};
const server = createServer((request, response) => {
  asked.push(request);
  answer(response);
});
let address = '';

beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is read back below.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const listening = server.address();
  // `typeof null` is "object" too, hence the `?.` on the port.
  if (typeof listening === 'object') address = `http://127.0.0.1:${listening?.port}`;
});
afterAll(() => void server.close());
beforeEach(() => {
  asked = [];
});

/**
 * Stays in effect until the next call, also across tests: only the recorded requests are cleared
 * between them.
 */
function says(data: unknown, status = 200) {
  answer = (response) => {
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify({ data }));
  };
}

describe('BranchFacts', () => {
  it('asks again after a failure, and never after an answer', async () => {
    says({}, 500);
    expect(await BranchFacts.ask('dock', address)).toBeNull();
    says({ activation_codes: true, passwords_from_workplace: 'yes' });
    // Only a real `true` counts, so the text "yes" reads as false.
    const facts = { activationCodes: true, passwordsFromWorkplace: false };
    expect(await BranchFacts.ask(' dock ', `${address} `)).toEqual(facts);
    says({});
    // The server would now answer with no facts at all, so these can only be the remembered ones.
    expect(await BranchFacts.ask('dock', address)).toEqual(facts);
    expect(await BranchFacts.ask('crane', address)).toMatchObject({ activationCodes: false });

    // Four questions made three requests: "dock" failed once and was answered once, its third
    // question needed none, and "crane" is remembered apart.
    expect(asked.map(({ url }) => url)).toEqual(
      ['dock', 'dock', 'crane'].map((code) => `/api/customer/v1/branch-facts?branch=${code}`),
    );
    expect(asked[0]?.headers).toMatchObject({ 'x-corvane-panel-code': 'dock', accept: 'application/json' });
  });

  it('has nothing to ask without an address', async () => {
    expect(await BranchFacts.ask('dock', ' ')).toEqual({
      activationCodes: false,
      passwordsFromWorkplace: false,
    });
  });
});

describe('GuestDoor', () => {
  it('reads the terms', async () => {
    says({
      allow_guest: true,
      guest_channel: { name: ' Visitors ' },
      visit_minutes: 29.6,
      needs_code: true,
      may_talk: false,
    });
    // The name is trimmed and 29.6 minutes become 30. Chat and a free place were not mentioned and
    // count as true, while talk was refused outright.
    expect(await GuestDoor.ask('', `${address}/`)).toEqual({
      open: true,
      channel: 'Visitors',
      branch: '',
      visitMinutes: 30,
      needsCode: true,
      mayTalk: false,
      mayChat: true,
      placeFree: true,
    });
    expect(asked[0]?.url).toBe('/api/customer/v1/auth/guest-access');
    // Without a branch the header is left out, not sent empty.
    expect(asked[0]?.headers).not.toHaveProperty('x-corvane-panel-code');
  });

  it.each([
    ['', 200],
    ['/%zz:', 200],
    ['', 404],
  ])('stays closed for %j and status %i', async (more, status) => {
    // The text "true" opens nothing, so even a good status leaves the door closed; the other cases
    // add a broken address and a 404.
    says({ allow_guest: 'true' }, status);
    expect(await GuestDoor.ask('', address + more)).toMatchObject({ open: false, mayTalk: true });
  });
});

describe('an address typed with http', () => {
  // Kept so that the replaced default adapter doesn't leak into later tests.
  const usual = axios.defaults.adapter ?? [];
  afterEach(() => {
    axios.defaults.adapter = usual;
  });

  it('is never asked in clear text', async () => {
    const urls: string[] = [];
    axios.defaults.adapter = answering(({ url = '' }) => {
      urls.push(url);
      return { data: { data: { allow_guest: true } } };
    });
    expect((await GuestDoor.ask('', 'http://panel.example')).open).toBe(true);
    // The scheme is recognised in capitals, the port is kept and the last slash goes. The loopback
    // address in the tests above is still asked over http.
    await BranchFacts.ask('', 'HTTP://panel.example:8080/');
    expect(urls).toEqual([
      'https://panel.example/api/customer/v1/auth/guest-access',
      'https://panel.example:8080/api/customer/v1/branch-facts',
    ]);
  });
});
