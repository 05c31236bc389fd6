/*
 * Runs guests and new members against a real practice server, started afresh for each test.
 * AppInTest plays the app over HTTP, while the tests reach into the server's organisation to
 * change a branch or to answer a request. Some answers are also read with the app's own models, so
 * both sides have to agree on the format.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CustomerDeviceRegistrationResponseModel } from '../../src/account/contract/CustomerDeviceRegistrationResponseModel.ts';
import { GuestPass } from '../../src/account/guests/GuestPass.ts';
import { personCalled } from '../organisation/people.ts';
import type { Branch, Organisation } from '../organisation/records.ts';
import { PracticeServer } from '../PracticeServer.ts';
import { AppInTest } from './AppInTest.fixture.ts';

let server: PracticeServer;
let organisation: Organisation;
let app: AppInTest;

beforeEach(async () => {
  server = await PracticeServer.start({ port: 0 });
  organisation = server.organisation;
  app = new AppInTest(server);
});
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

const changeBranch = (panelCode: string, facts: Partial<Branch>) =>
  Object.assign(organisation.branches.find((branch) => branch.panelCode === panelCode) ?? {}, facts);

describe('a guest', () => {
  // Sets the panel code on the visitor for good, so later requests of that app go to Lakeside as
  // well.
  const visit = (guest: object = { display_name: 'Noor', code: '2468' }, visitor = app) => {
    visitor.panelCode = 'LAKESIDE';
    return visitor.enter('/auth/guest', { guest });
  };

  it('visits one channel until the visit is over', async () => {
    const { data } = await visit();
    expect(GuestPass.fromLogin(data)).toMatchObject({
      visitName: 'Noor',
      channelName: 'Lake patrol',
      branchName: 'Lakeside',
      mayTalk: false,
    });
    expect(data).toMatchObject({ session: { expires_at: data.guest_visit.expires_at } });
    expect(data.app_permissions).toMatchObject({ ptt: false, chat_send_text: true, call_start: false });
    const { channels } = (await app.ask('/channels/sync', {})).data;
    expect(channels).toMatchObject([
      { channel_id: '21', permissions: { can_listen: true, can_speak: false } },
    ]);

    // Date alone is replaced, so the timers that the HTTP requests rely on keep running. Thirty
    // minutes is the length of a visit at this door.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30 * 60_000 });
    expect(await app.probe()).toBe('401 guest_visit_ended');
  });

  it('takes a place, and frees it by leaving or by coming again on the same device', async () => {
    const another = new AppInTest(server);
    const placeFree = async () => (await app.ask('/auth/guest-access')).data.place_free;
    await visit();
    expect(await placeFree()).toBe(false);
    // Lakeside has one place, and the first app holds it.
    expect((await visit({ code: '2468' }, another)).code).toBe('guest_capacity_full');
    const { token } = app;
    // The same device replaces its own visit; the token kept above belongs to the one that this
    // ends.
    expect((await visit()).status).toBe(200);
    expect(await Object.assign(new AppInTest(server), { token }).probe()).toBe('401 guest_visit_ended');
    await app.ask('/auth/logout', {});
    // The sign-out leaves the token in the app, so the test clears it before asking at the door.
    app.token = '';
    expect(await placeFree()).toBe(true);
    expect((await visit({ code: '2468' }, another)).status).toBe(200);
  });

  it('is told at the door what it takes', async () => {
    app.panelCode = 'lakeside';
    expect((await app.ask('/auth/guest-access')).data).toEqual({
      allow_guest: true,
      guest_channel: { name: 'Lake patrol' },
      branch_name: 'Lakeside',
      visit_minutes: 30,
      needs_code: true,
      may_talk: false,
      may_chat: true,
      place_free: true,
    });
    // An empty guest object brings no code, which does not count as an attempt. The five wrong
    // ones below use up the limit, and the right code then meets the lock.
    expect((await visit({})).code).toBe('guest_code_required');
    for (let i = 0; i < 5; i++) expect((await visit({ code: '1234' })).code).toBe('guest_code_wrong');
    expect(await visit()).toMatchObject({ status: 429, code: 'guest_code_locked' });
    // A closed door is noticed before the code is judged, so the answer is no longer the lock.
    changeBranch('LAKESIDE', { guestDoor: null });
    expect((await visit()).code).toBe('guest_access_closed');
    expect((await app.ask('/auth/guest-access')).data).toEqual({ allow_guest: false });
  });
});

describe('a new member', () => {
  const wanted = { display_name: 'Amara Bello', contact: 'bello@home.example', secret: 'bluemountain' };
  const join = (facts = {}, joiner = app) =>
    joiner.enter('/registration-requests', { requested_user: { ...wanted, ...facts } });
  const signIn = async () => (await app.signIn('bello@home.example', 'bluemountain')).data;

  it('asks once, waits, and comes in as soon as somebody approves', async () => {
    const first = await join();
    const { registrationId, approval } = CustomerDeviceRegistrationResponseModel.fromJson(first.data);
    expect(approval.status).toBe('pending');
    // Another contact makes no difference while the first request is pending.
    const second = await join({ contact: 'amara@home.example' });
    // The 409 has its receipt at the top of the body, without the data around it that a success
    // has.
    expect([second.status, CustomerDeviceRegistrationResponseModel.fromJson(second.body)]).toMatchObject([
      409,
      { registrationId, approval: { status: 'pending', reasonCode: 'duplicate_device' } },
    ]);
    expect(await signIn()).toMatchObject({ approval: { status: 'pending' } });

    const person = personCalled(organisation, 'bello@home.example');
    person.approval = 'rejected';
    expect(await signIn()).toMatchObject({ approval: { reason_code: 'customer_admin_rejected' } });
    expect((await join()).body.approval.status).toBe('rejected');
    person.approval = 'approved';
    expect(await signIn()).toMatchObject({ user: { display_name: 'Amara Bello' }, session: {} });
    // The newcomer shares a first name with Amara Okafor, who still has to be the one found as
    // amara.
    expect(personCalled(organisation, 'amara').name).toBe('Amara Okafor');
  });

  // The rows stand for a blank name, a contact in use, eight characters where ten are needed, a
  // closed branch, and a limit that Tarnfell's members already reach.
  it.each<[string, object, Partial<Branch>?]>([
    ['request_malformed', { display_name: ' ' }],
    ['activation_email_taken', { contact: 'Amara@people.example' }],
    ['password_too_short', { secret: 'mountain' }],
    ['customer_joining_closed', {}, { takesNewMembers: false }],
    ['customer_branch_full', {}, { places: 3 }],
  ])('is refused with %s for %j in a branch with %j', async (code, facts, branch = {}) => {
    changeBranch('TARNFELL', branch);
    expect((await join(facts)).code).toBe(code);
    expect(organisation.devices).toEqual([]);
  });
});
