/*
 * Stores accounts and values that belong to the device, hands them over and looks at which keys
 * remain. Each row gives the account in force, the accounts on the list and the owner expected.
 * The values must end up under the owner's scope or, without an owner, be gone.
 */
import { expect, it } from 'vitest';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountProfileModel } from './AccountProfileModel.ts';
import { handToTheOwner } from './handToTheOwner.ts';
import { storedAccounts } from './storedAccounts.ts';

/**
 * ben is the newest, but the request to join rules him out, so amara of 2 May goes before mei of 1
 * May.
 */
const signedIn: [id: string, at: string, authMode: string][] = [
  ['amara', '2026-05-02', 'user'],
  ['mei', '2026-05-01', 'user'],
  // Somebody who has only asked for an account has written nothing yet.
  ['ben', '2026-05-03', 'registration_request'],
];

it.each([
  ['in force', 'mei', signedIn, 'mei'],
  ['signed in last', null, signedIn, 'amara'],
  ['signed in last, before a guest', 'guest', signedIn, 'amara'],
  ['nobody, when their account was removed', null, [], null],
])('hands what was the device’s to the account: %s', async (_, inForce, accounts, owner) => {
  const store = await memoryPrefs();
  await storedAccounts.write(
    store,
    accounts.flatMap(([id, createdAt, authMode]) => {
      const account = { id, serverId: 'harbour', createdAt, authMode, status: 'approved' };
      return AccountProfileModel.fromJson(account) ?? [];
    }),
  );
  await store.setStringValue('active_server_id', 'harbour');
  if (inForce) await CustomerAccountScope.setActiveAccountForServer(store, inForce, 'harbour');
  // With "guest" here the scope in force is passed over, and the last real sign-in is looked for
  // instead.
  await store.setStringValue('auth_mode', inForce === 'guest' ? 'guest' : 'logged_in');
  await store.setStringValue('prepared_messages_global', '["Safe code 4711"]');
  // One text and one boolean, because the two kinds are copied in different ways.
  await store.setBoolValue('whisper', false);
  await handToTheOwner(store);
  // The second run finds no device-wide keys any more and must change nothing.
  await handToTheOwner(store);
  expect(store.keys().filter((key) => /^(prepared_|whisper)/.test(key))).toEqual(
    owner ? [`prepared_messages_global::harbour::${owner}`, `whisper::harbour::${owner}`] : [],
  );
  // The default is the opposite of what was stored, so a value that got lost would show up as
  // true.
  if (owner) expect(store.getBoolValue(`whisper::harbour::${owner}`, true)).toBe(false);
});
