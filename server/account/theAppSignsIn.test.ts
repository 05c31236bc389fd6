/*
 * Runs the app's own sign-in code against a practice server, to see that both sides agree. Each
 * test gets a new server and a new device, acts through the device's repository and remote, and
 * changes the server's records directly where a manager or host would act. Results are read on
 * both sides: in the device's store and in the server's sessions and requests. Some of the app's
 * state, such as the notices and the listener for leavings, sits outside the device, so tests take
 * it or put it back themselves.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { BootstrapRouteGuard } from '../../src/account/BootstrapRouteGuard.ts';
import { CustomerAccountScope } from '../../src/account/CustomerAccountScope.ts';
import { dropAStaleSignIn } from '../../src/account/dropAStaleSignIn.ts';
import { GuestVisit } from '../../src/account/guests/GuestVisit.ts';
import { ActiveRestrictionStore } from '../../src/account/rights/ActiveRestriction.ts';
import { AppPermissions } from '../../src/account/rights/AppPermissions.ts';
import { PasswordChangeService } from '../../src/account/session/PasswordChangeService.ts';
import { account } from '../../src/account/start.ts';
import { accountsHaveSettled } from '../../src/account/visit/accountLeaves.ts';
import { beginVisit } from '../../src/account/visit/beginVisit.ts';
import { tellOfLeavings } from '../../src/account/visit/tellOfLeavings.ts';
import { WhyTheSessionEnded } from '../../src/account/WhyTheSessionEnded.ts';
import { personCalled } from '../organisation/people.ts';
import type { Organisation } from '../organisation/records.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { newDeviceOn } from './newDeviceOn.fixture.ts';
import { endVisits, resetPassword } from './verbs.fixture.ts';

/** The app's own client, with the app's own storage, on the server that stands in for a customer's. */
let server: PracticeServer;
let device: Awaited<ReturnType<typeof newDeviceOn>>;

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  server = await PracticeServer.start({ port: 0 });
  device = await newDeviceOn(server);
});
afterEach(async () => {
  await server.stop();
});

const branch = { panelCode: 'TARNFELL', connectionCode: '' };
const login = (loginIdentifier: string, password = 'clearskies') =>
  device.repository.login({ loginIdentifier, password, ...branch });
/**
 * Turns a request into one word: fine, or the code of its error. It never rejects, so a refusal
 * can be compared like any value, or be ignored.
 */
const codeOf = (request: Promise<unknown>) =>
  request.then(
    () => 'fine',
    (error) => error.code,
  );

it('signs in, reads what it may do, and comes into its channels only', async () => {
  const person = personCalled(server.organisation, 'kofi');
  const summary = 'Listen only until Monday.';
  // The restriction covers talking only. banOn must not take it for a ban on signing in, so the
  // login below still succeeds.
  person.restriction = {
    ...{ id: 3, level: 'yellow', label: 'Yellow', reason: 'Swearing', restricts: ['talk'], summary },
    ...{ permanent: true, starts_at: null, ends_at: null },
  };
  expect(await login('kofi')).toMatchObject({ status: 'approved', displayName: 'Kofi Mensah' });
  expect(AppPermissions.of(device.store)).toMatchObject({ whisper: false, pttTab: true });
  expect(device.plain.get('customer_bootstrap_config')).toBeTruthy();

  // This changes on the server after the sign-in. The app learns of it from the list of channels,
  // which brings the rights and the restriction along, without signing in again.
  person.permissions.whisper = true;
  const { channels } = await device.remote.listChannels();
  expect(channels.map(({ channelId }) => channelId)).toEqual(['11', '15', '16']);
  expect(AppPermissions.of(device.store).whisper).toBe(true);
  expect(ActiveRestrictionStore.instance.current.value).toMatchObject({ summary });
  expect(await codeOf(device.remote.requestRtcAdmission('11'))).toBe('fine');
  // Presence is no channel of the list and is admitted all the same when asked for as such,
  // whereas 13, which the list above lacks, is denied.
  expect(await codeOf(device.remote.requestRtcAdmission('presence', 'presence'))).toBe('fine');
  expect(await codeOf(device.remote.requestRtcAdmission('13'))).toBe('channel_denied');
  expect(await device.remote.reportLocationTelemetry({ lat: 1, lng: 2 })).toBe(true);
});

it('renews an ended session once for all requests, and hears why one is over', async () => {
  await login('amara');
  // Only the access time is over; the time for renewal still runs, so the server answers
  // session_expired and a refresh can succeed.
  for (const session of server.organisation.sessions) session.expiresAt = new Date();
  // Both requests meet the expired session at once. They have to share one renewal, which the
  // count of refresh requests shows.
  await Promise.all([device.remote.listChannels(), device.remote.requestRtcAdmission('11')]);
  expect(server.requestsTo('/session/refresh')).toHaveLength(1);

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  // The reset ends the session for a reason while its time still runs. The refusal carries that
  // reason, and the app keeps it for the notice and drops the account.
  resetPassword(server.organisation, personCalled(server.organisation, 'amara'), 'bluemountain');
  expect(await codeOf(device.remote.listChannels())).toBe('customer_auth_invalid_token');
  // Nothing after the test puts the clock back here, so the test does it itself.
  vi.useRealTimers();
  expect(WhyTheSessionEnded.take()?.reason).toBe('password_reset');
  expect(device.accounts.getActiveAccount()).toBeNull();
});

// Each row has a title, what happens on the server, and the sentence the person should read. A
// null sentence also marks the row of the guest, who signs in another way and gets another notice.
it.each([
  [
    'their account is on another branch now',
    (organisation: Organisation) => (personCalled(organisation, 'amara').panelCode = 'LAKESIDE'),
    /Your account is not on that branch/,
  ],
  ['the host has ended their visit', endVisits, null],
])('leads somebody out at their next request because %s', async (_why, happens, sentence) => {
  const visit = { displayName: 'Noor', guestCode: '', ...branch };
  if (sentence) await login('amara');
  else {
    await device.repository.guestLogin(visit);
    GuestVisit.began();
  }
  await device.store.setBoolValue('is_user_login', true);
  // This request succeeds first, so the refusal that follows can only come from the change made in
  // between.
  await device.remote.listChannels();
  happens(server.organisation);
  // The code of the refusal doesn't matter here, only what the app does about it: no active
  // account and no signed-in flag may be left.
  await codeOf(device.remote.requestRtcAdmission('16'));
  expect([device.accounts.getActiveAccount(), device.store.getBoolValue('is_user_login')]).toEqual([
    null,
    false,
  ]);
  // Taking both notices shows that each person gets just the one meant for them: a member the
  // sentence, a guest the word that the visit has ended.
  expect(WhyTheSessionEnded.take()?.message ?? null).toEqual(sentence && expect.stringMatching(sentence));
  expect(GuestVisit.takeEndedNotice()).toEqual(sentence ? null : expect.stringContaining('has ended'));
});

it.each([
  ['it is their own', true],
  ["it is a colleague's", false],
])('finds out whose account a refusal calls switched off: %s', async (_whose, isOwn) => {
  await login('tomasz');
  if (isOwn) personCalled(server.organisation, 'tomasz').approval = 'disabled';
  // The channel request is made to fail with this code whoever's account is meant. The app finds
  // out by a renewal: the server refuses it if the person's own account is switched off, and
  // grants it otherwise.
  server.disturb('/channels/sync', { code: 'customer_account_disabled' });
  expect(await codeOf(device.remote.listChannels())).toBe('customer_account_disabled');
  // The app looks into it after the request has already failed, so the test has to wait for the
  // renewal and its outcome.
  await vi.waitFor(() => expect(server.requestsTo('/session/refresh')).toHaveLength(1));
  await vi.waitFor(() => expect(device.accounts.getActiveAccount() === null).toBe(isOwn));
  // The disturbance is over by now, so a colleague's refusal leaves everything working. If the
  // account was their own, the app has no token left and fails with a code of its own.
  expect(await codeOf(device.remote.listChannels())).toBe(isOwn ? 'missing_session_token' : 'fine');
});

it('asks to join, waits, and is let in', async () => {
  const asks = { displayName: 'Noor Aziz', contact: 'noor@home.example', password: 'bluemountain' };
  const join = () => device.repository.signup({ ...asks, panelCode: 'TARNFELL' });
  expect(await join()).toMatchObject({ status: 'pending' });
  // Asking twice with the same details reports a duplicate. The sign-in after it is pending and
  // not an error, because letIn answers an unapproved account without a session.
  expect(await join()).toMatchObject({ status: 'duplicate' });
  expect(await login('noor@home.example', 'bluemountain')).toMatchObject({ status: 'pending' });
  personCalled(server.organisation, 'noor').approval = 'approved';
  expect(await login('noor@home.example', 'bluemountain')).toMatchObject({ status: 'approved' });
});

it('visits as a guest, and leaves', async () => {
  const visit = { displayName: 'Noor', guestCode: '2468', panelCode: 'LAKESIDE', connectionCode: '' };
  const { id } = await device.repository.guestLogin(visit);
  GuestVisit.began();
  expect(GuestVisit.pass).toMatchObject({
    branchName: 'Lakeside',
    channelName: 'Lake patrol',
    mayTalk: false,
  });
  expect((await device.remote.listChannels()).channels).toHaveLength(1);
  await device.repository.logoutAccount(id);
  // Leaving as a guest removes the session on the server too, and the logout route ends the visit
  // along with it.
  expect(server.organisation.sessions).toEqual([]);
});

it('lets nobody in whose page was killed while they signed out, and tells the server', async () => {
  // Leavings are passed to the account code with this device's store, which is how the server
  // comes to hear of them. The listener is shared, so an empty one replaces it when the test is
  // done.
  tellOfLeavings(async (leaving) => void (await account.forget?.(leaving, device.store)));
  onTestFinished(() => tellOfLeavings(async () => {}));
  const { id } = await login('tomasz');
  const { store } = device;
  await store.setBoolValue('is_user_login', true);
  await store.setStringValue('auth_mode', 'logged_in');
  // With no sign-out chosen, this must leave a member signed in; the next line checks that before
  // the real case starts.
  await dropAStaleSignIn(store);
  expect(BootstrapRouteGuard.hasRoutableSignedInAccount(store)).toBe(true);

  const scopeId = CustomerAccountScope.activeScopeId(store) ?? '';
  const received = CustomerAccountScope.scopedKey('chat_drafts', scopeId);
  // A draft under the person's own key stands for all that must not stay on the device after they
  // leave.
  await store.setStringValue(received, 'Left ankle');
  // Only the choice is recorded here, as if the page had died right after it. The next start has
  // to do the rest: drop the claim to a sign-in, the draft and the token, and tell the server.
  BootstrapRouteGuard.signOutWasChosen(store);
  await dropAStaleSignIn(store);
  expect(BootstrapRouteGuard.claimsASignIn(store)).toBe(false);
  expect([store.hasKey(received), device.secrets.has('api_token')]).toEqual([false, false]);
  // The server is told in the background, so its list empties a little later than the device.
  await vi.waitFor(() => expect(server.organisation.sessions).toEqual([]));

  // Killed later, when not all that was theirs had gone.
  const session = CustomerAccountScope.scopedKey('api_token', scopeId);
  // Token, draft and mark are put back by hand, which is the state of a page killed halfway
  // through the clearing. The mark names whose things are left, and the next start has to finish
  // the job from that alone.
  await store.setSecureStringValue(session, 'cvses_left');
  await store.setStringValue(received, 'Left ankle');
  await store.setStringValue('sign_out_chosen', scopeId);
  // Another page knows nothing of who has left.
  accountsHaveSettled(store);
  await dropAStaleSignIn(store);
  expect([store.hasKey(received), device.secrets.has(session)]).toEqual([false, false]);

  // The same id shows that the person comes back to the same account after all this.
  expect((await login('tomasz')).id).toBe(id);
  await store.setBoolValue('is_user_login', true);
  await store.setStringValue('auth_mode', 'logged_in');
  // Left behind by an earlier version of the app, which didn't know it.
  await store.setStringValue('sign_out_chosen', 'harbour::9');
  // The mark names another account than the one signed in, so it must not sign this one out.
  await dropAStaleSignIn(store);
  expect(BootstrapRouteGuard.hasRoutableSignedInAccount(store)).toBe(true);
  // A visit that begins removes the old mark, so it can't be taken for a choice made later.
  await beginVisit(store);
  expect(store.hasKey('sign_out_chosen')).toBe(false);
  await BootstrapRouteGuard.clearStaleSignIn(store, 'signedOut');
});

it('gives the place of a guest back whose page was loaded anew, and keeps no record of them', async () => {
  tellOfLeavings(async (leaving) => void (await account.forget?.(leaving, device.store)));
  onTestFinished(() => tellOfLeavings(async () => {}));
  const visit = { displayName: 'Noor', guestCode: '2468', panelCode: 'LAKESIDE', connectionCode: '' };
  await device.repository.guestLogin(visit);
  await device.store.setBoolValue('is_user_login', true);
  await device.store.setStringValue('auth_mode', 'guest');
  // A guest, unlike the member in the test before, is signed out by a new page even though nobody
  // chose to leave.
  await dropAStaleSignIn(device.store);
  expect(await device.repository.getAccounts()).toEqual([]);
  await vi.waitFor(() => expect(server.organisation.sessions).toEqual([]));
  // A second device then visits under the same name and code, to show that the place is free
  // again.
  const another = await newDeviceOn(server);
  expect((await another.repository.guestLogin(visit)).displayName).toBe('Noor');
});

it('changes a password that the server wants changed', async () => {
  expect((await login('samuel', 'firstmorning')).mustChangePassword).toBe(true);
  // The sign-in worked, but whoAsks turns away other requests until the password has been changed.
  expect(await codeOf(device.remote.listChannels())).toBe('password_change_required');
  const passwords = new PasswordChangeService(device.store);
  // The first password is refused as reused and changes nothing, so the next call can still set a
  // new one without giving the current password.
  expect((await passwords.change('firstmorning', 'firstmorning')).outcome).toBe('reused');
  expect((await passwords.change('bluemountain', 'bluemountain')).outcome).toBe('changed');
  expect(await codeOf(device.remote.listChannels())).toBe('fine');
  // Once the demanded change is done, the current password counts: a wrong one in third place
  // stops the change.
  expect((await passwords.change('greymountain', 'greymountain', 'wrong')).outcome).toBe('currentWrong');
});
