/*
 * Checks the path from asking for an admission to the record that the voice service will later
 * look up. One practice server runs for the whole file, while each test signs kofi in on a fresh
 * app. Requests go through that app, and the expectations read either the answer or the
 * organisation's data directly. What a test changes in the organisation therefore stays for the
 * tests after it.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { CustomerChannelListResponseModel } from '../../src/account/contract/CustomerChannelListResponseModel.ts';
import { RtcAdmissionResponseModel } from '../../src/account/contract/RtcAdmissionResponseModel.ts';
import { AppInTest } from '../account/AppInTest.fixture.ts';
import { hashOf } from '../account/secrets.ts';
import { personCalled } from '../organisation/people.ts';
import { PracticeServer } from '../PracticeServer.ts';

let server: PracticeServer;
let app: AppInTest;

beforeAll(async () => {
  server = await PracticeServer.start({ port: 0 });
});
afterAll(() => server.stop());
beforeEach(async () => {
  app = new AppInTest(server);
  await app.signIn('kofi');
});

/**
 * The route decides by `channel_id` and `operation`; `media_intent` merely repeats the operation
 * here.
 */
const admission = async (channel_id: string, operation = 'push_to_talk') => {
  const requested_scope = { channel_id, operation, media_intent: operation };
  return RtcAdmissionResponseModel.fromJson((await app.ask('/rtc/admission', { requested_scope })).data);
};

it('lists the channels of somebody, with the news about them', async () => {
  const { data } = await app.ask('/channels/sync', {});
  const { channels } = CustomerChannelListResponseModel.fromJson(data);
  expect(channels.map(({ name }) => name)).toEqual(['All stations', 'Weather and roads', 'Visitor centre']);
  // Listening without speaking is a valid standing: `denialOf` needs just one of the two rights to
  // let somebody in.
  expect(channels[1]?.permissions).toMatchObject({ canListen: true, canSpeak: false });
  expect(data).toMatchObject({
    me: { user_id: 8, rank: 3, has_team: false, handle: 'kofi', role: 'Driver' },
    app_permissions: { whisper: false, ptt: true },
    integration: { connected: false },
    restriction: null,
  });
});

describe('an admission', () => {
  it.each([
    ['11', 'push_to_talk'],
    ['presence', 'presence'],
  ])('opens %s only, to its owner, for a while', async (channelId, operation) => {
    const { admissionToken, expiresAt, signalingUrl } = await admission(channelId, operation);
    expect(signalingUrl).toBe(`${server.origin.replace('https', 'wss')}/rtc/signaling`);
    // The stored record holds the token's hash, so the test hashes the token it was given to find
    // it. Exactly one record may match.
    expect(
      server.organisation.admissions.filter(({ tokenHash }) => tokenHash === hashOf(admissionToken ?? '')),
    ).toEqual([{ ...expectedOwner(), tokenHash: expect.any(String), channelId, expiresAt }]);
  });

  it('is denied for channels of others, and to whoever may join none', async () => {
    expect((await admission('13')).denialCode).toBe('channel_denied');
    // The word `presence` opens nothing by itself. With the default operation `push_to_talk` it is
    // looked up like a channel id, and none of kofi's channels has it.
    expect((await admission('presence')).denialCode).toBe('channel_denied');
    // This stays in the shared organisation, so tests that need kofi on a channel have to run
    // before it.
    personCalled(server.organisation, 'kofi').permissions.channel_join = false;
    expect(await admission('11')).toMatchObject({
      decision: 'denied',
      admissionToken: null,
      denialCode: 'rtc_admission_denied',
    });
  });
});

const expectedOwner = () => ({ personId: 8, fingerprintHash: app.device.device_fingerprint_hash });
