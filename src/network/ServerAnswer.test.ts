/*
 * Checks how a response or an error without one is sorted into answered, busy, offline or dropped,
 * and what `mayHaveBeenDone` concludes from that. The cases run through `whatCameBack` first, and
 * `came` builds the responses for them. Status and body decide together: the same 401 or 403
 * changes its meaning with what the body says.
 */
import { AxiosHeaders } from 'axios';
import { expect, it } from 'vitest';
import { mayHaveBeenDone, whatCameBack } from './ServerAnswer.ts';

const page = '<!DOCTYPE html><title>Sign in to the hotel</title>';
const json = { error: { code: 'teapot' } };

// 413 and 429 hold whatever the body is. A 401 with a plain word is busy, because the word names
// no reason, but an empty one is answered; an empty 403 is busy.
it.each([
  // status, in JSON, without a body, as a page, as a plain word
  [200, 'answered', 'answered', 'notTheServer', 'notTheServer'],
  [401, 'answered', 'answered', 'notTheServer', 'busy'],
  [403, 'answered', 'busy', 'notTheServer', 'notTheServer'],
  [404, 'answered', 'answered', 'notTheServer', 'notTheServer'],
  [408, 'busy', 'busy', 'notTheServer', 'notTheServer'],
  [413, 'answered', 'answered', 'answered', 'answered'],
  [425, 'busy', 'busy', 'notTheServer', 'notTheServer'],
  [429, 'busy', 'busy', 'busy', 'busy'],
  [500, 'busy', 'busy', 'notTheServer', 'notTheServer'],
  [501, 'answered', 'answered', 'notTheServer', 'notTheServer'],
  [503, 'busy', 'busy', 'notTheServer', 'notTheServer'],
])('knows whether a %i decides anything', (status, ...expected) => {
  // In the order of the table's columns, since the results are compared by position.
  const kinds = [json, '', page, 'Unauthorized'].map((data) => {
    const answer = whatCameBack(came(status, data));
    return answer.kind === 'offline' ? answer.why : answer.kind;
  });
  expect(kinds).toEqual(expected);
  // An empty object counts as no word, just like an empty text.
  expect(whatCameBack(came(status, {})).kind).toBe(whatCameBack(came(status, '')).kind);
});

// "Forbidden", "AccessDenied" and 403 only repeat the status, so they count as no reason and the
// answer stays busy. A code such as 7 is a reason.
it.each([
  ['answered', { error: 'chat_read_only' }],
  ['answered', { error: { code: 7 } }],
  ['answered', { reason_code: 'no_seat' }],
  ['busy', { message: 'Forbidden' }],
  ['busy', { error: 'Forbidden' }],
  ['busy', { code: 403 }],
  ['busy', { error: { code: 'AccessDenied' } }],
])('a 403 is %s with %o: the server names its reason', (kind, body) => {
  expect(whatCameBack(came(403, body)).kind).toBe(kind);
});

it('takes a wanted password for no answer, and a silence for what its code says', () => {
  expect(whatCameBack(came(403, { error: { code: 'password_change_required' } }))).toEqual({
    kind: 'offline',
    why: 'passwordDue',
  });
  expect(whatCameBack({ code: 'ECONNABORTED' })).toEqual({ kind: 'offline', why: 'timeout' });
  expect(whatCameBack({ code: 'ERR_CANCELED' })).toEqual({ kind: 'dropped', why: 'cancelled' });
  expect(whatCameBack({})).toEqual({ kind: 'offline', why: 'network' });
});

it('says "not done" only where that is certain', () => {
  const silences = ['ERR_NETWORK', 'ETIMEDOUT', 'session_pending', 'trusted_customer_bootstrap_required'];
  // ERR_NETWORK has no entry among the known silences and falls back to `network`, which leaves
  // the outcome open.
  expect(silences.map((code) => mayHaveBeenDone(whatCameBack({ code })))).toEqual([true, true, false, false]);
  // 429 and 502 are both busy, but only the 502 may have come after the work was done.
  expect([404, 429, 502].map((status) => mayHaveBeenDone(whatCameBack(came(status, json))))).toEqual([
    false,
    false,
    true,
  ]);
  expect(mayHaveBeenDone(whatCameBack(came(403, '')))).toBe(false);
});

/**
 * Being a `const`, it can be used only once the module has run to here. The tests call it later
 * than that; the tables above must not.
 */
const came = (status: number, data: unknown) => ({
  response: { status, data, statusText: '', headers: {}, config: { headers: new AxiosHeaders() } },
});
