/*
 * Checks signing in by password and by activation code over the server's real routes. Each test
 * gets a fresh server and one app on it, then changes the server's records directly to set the
 * scene and looks at the answer. A second AppInTest plays a second device of the same person.
 * Server and test share one process, so records changed here and a clock moved here count for the
 * server as well.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CustomerLoginResponseModel } from '../../src/account/contract/CustomerLoginResponseModel.ts';
import { personCalled } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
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
// The clock goes back before the server stops, so that a test which moved it leaves nothing behind
// for the next one.
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
});

const amara = () => personCalled(organisation, 'amara');
/**
 * Only Date is faked: real timers go on running, so requests to the server still complete while
 * its clock reads later.
 */
const inLaterSeconds = (seconds: number) =>
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 });

describe('by password', () => {
  // The second name has spaces and capitals, which credentialsOn trims and lowers before the
  // search. A password that must be changed doesn't stop the sign-in itself; the answer only says
  // so, and whoAsks refuses the requests after it.
  it.each(['amara', ' AMARA@people.example '])('%s is let in and told what the app needs', async (name) => {
    Object.assign(amara(), { permissions: { whisper: false }, mustChangePassword: true });
    organisation.branches[0]?.systems.push({ id: 4, name: 'Velmora', features: ['operator_alerts'] });
    const answer = CustomerLoginResponseModel.fromJson((await app.signIn(name)).data);

    // The three permissions take the three paths of rightsOf: whisper is set to false for this
    // person, ptt is unset and so allowed to a member, and chat_clear_both is the one that stays
    // off unless granted.
    expect(answer).toMatchObject({
      approval: { status: 'approved' },
      session: { tokenType: 'Bearer', refreshToken: expect.stringMatching(/^cvref_[\w-]{43}$/) },
      user: { userId: '1', displayName: 'Amara Okafor' },
      appPermissions: { whisper: false, ptt: true, chat_clear_both: false },
      uploadLimit: 25,
      mustChangePassword: true,
      passwordFromGiven: true,
      integration: { connected: true, name: 'Velmora', features: ['operator_alerts'] },
      guestPass: null,
    });
    // This number follows the list of capabilities and has to change along with it.
    expect(Object.keys(answer.appPermissions)).toHaveLength(57);
    // A session lasts 60 minutes, or 3,600,000 ms, which leaves the test ten seconds between the
    // sign-in and this line.
    expect(Number(answer.session?.expiresAt) - Date.now()).toBeGreaterThan(3_590_000);
  });

  // These accounts have the right password but no approval. They get an ordinary answer without a
  // session, not a refusal, and the same sign-in works as soon as the approval changes.
  it.each([
    ['yuki', 'pending', 'customer_admin_review_required'],
    ['oskar', 'rejected', 'customer_admin_rejected'],
    ['elena', 'disabled', 'customer_account_disabled'],
  ])('%s is told to be %s', async (name, status, reasonCode) => {
    const answer = CustomerLoginResponseModel.fromJson((await app.signIn(name)).data);
    expect(answer).toMatchObject({ approval: { status, reasonCode }, session: null });
    personCalled(organisation, name).approval = 'approved';
    expect((await app.signIn(name)).data.session).toBeTruthy();
  });

  // Each row gives the expected refusal, what is changed about Amara, and the branch code the app
  // sends. A code left out becomes TARNFELL, while an empty one stays empty, because a default
  // only replaces undefined. That is how the row with branch_not_named signs in without naming a
  // branch. Wrong password, no password and unknown name share one refusal, so the answer doesn't
  // tell which it was.
  it.each<[string, Partial<Person>, panelCode?: string]>([
    ['401 customer_auth_invalid_credentials', { password: 'another one' }],
    ['401 customer_auth_invalid_credentials', { password: null }],
    ['401 customer_auth_invalid_credentials', { handle: 'somebody else' }],
    ['403 customer_auth_wrong_branch', {}, 'lakeside'],
    ['422 branch_not_named', { panelCode: 'LAKESIDE' }, ''],
    ['404 branch_not_found', {}, 'NOWHERE'],
    ['409 branch_mismatch', {}, 'saltmere'],
    ['403 customer_device_pending', { newDevices: { needApproval: true, most: null, kinds: null } }],
    ['403 customer_device_limit_reached', { newDevices: { needApproval: false, most: 0, kinds: null } }],
    [
      '403 customer_device_kind_not_allowed',
      { newDevices: { needApproval: false, most: 1, kinds: ['ipad'] } },
    ],
  ])('is refused with %s for %j', async (expected, facts, panelCode = 'TARNFELL') => {
    // With this entry SALTMERE is a known code that belongs to another host, which gives
    // branch_mismatch where an unknown code gives branch_not_found.
    server.maker.panelCodes.SALTMERE = 'harbour.corvane.localhost';
    Object.assign(amara(), facts);
    app.panelCode = panelCode;
    const { status, code, data } = await app.signIn('amara');
    // A refusal carries no data, so nothing of the account or a session comes with it.
    expect([`${status} ${code}`, data]).toEqual([expected, undefined]);
  });

  it('waits on a new device until that is approved, and goes on elsewhere meanwhile', async () => {
    await app.signIn('amara');
    // This is set only after the first device has been let in, so it touches the second device
    // alone; the probe shows that the first goes on working.
    amara().newDevices.needApproval = true;
    const second = new AppInTest(server);
    const stands = async () => (await second.signIn('amara')).code;
    expect([await stands(), await stands(), await app.probe()]).toEqual([
      'customer_device_pending',
      'customer_device_pending',
      '200',
    ]);
    // Devices are listed in the order they first came, so the second entry is the one waiting. The
    // length checked at the end shows that trying again and again reuses that entry.
    const [, device] = organisation.devices;
    Object.assign(device ?? {}, { approval: 'rejected' });
    expect(await stands()).toBe('customer_device_rejected');
    Object.assign(device ?? {}, { approval: 'disabled' });
    expect(await stands()).toBe('device_disabled');
    Object.assign(device ?? {}, { approval: 'approved' });
    expect(await stands()).toBeUndefined();
    expect(organisation.devices).toHaveLength(2);
  });

  it('is refused for as long as a warning says, in its own words', async () => {
    const warning = { id: 1, level: 'red', label: 'Red', reason: '', permanent: false, starts_at: null };
    const ends_at = new Date(Date.now() + 60_000).toISOString();
    // The warning runs out after 60 seconds and the clock moves by 61, so the second sign-in falls
    // just past its end. The message has to be the summary of the warning, not a standing text for
    // the code.
    amara().restriction = { ...warning, restricts: ['sign_in'], ends_at, summary: 'Until tomorrow.' };
    expect((await app.signIn('amara')).error).toMatchObject({
      code: 'customer_account_banned',
      message: 'Until tomorrow.',
    });
    inLaterSeconds(61);
    expect((await app.signIn('amara')).status).toBe(200);
  });

  // The limit counts devices, not sign-ins: the first one may come back although the only place is
  // taken, and the second gets in once the list is empty.
  it('is for as many devices as somebody may have', async () => {
    amara().newDevices.most = 1;
    await app.signIn('amara');
    const second = new AppInTest(server);
    expect((await second.signIn('amara')).code).toBe('customer_device_limit_reached');
    expect((await app.signIn('amara')).status).toBe(200);
    organisation.devices = [];
    expect((await second.signIn('amara')).status).toBe(200);
  });

  // The first wrong password is wiped out by the right one after it. Otherwise the loop's fifth
  // try would be the sixth in a row and refused as too many. The spellings all lead to the same
  // person, whose id is what gets counted, so the sixth try meets the break even with the right
  // password. Jonas has a count of his own and comes in meanwhile.
  it('takes a break after five wrong passwords in a row, also from the right one', async () => {
    await app.signIn('amara', 'wrong');
    await app.signIn('amara');
    for (const name of ['amara', 'AMARA', 'amara@people.example', 'amara', 'amara']) {
      expect((await app.signIn(name, 'wrong')).code).toBe('customer_auth_invalid_credentials');
    }
    const refused = await app.signIn('amara');
    expect([refused.status, refused.code]).toEqual([429, 'customer_auth_too_many_attempts']);
    expect(Number(refused.headers['retry-after'])).toBeGreaterThan(50);
    expect((await app.signIn('jonas')).status).toBe(200);
    inLaterSeconds(61);
    expect((await app.signIn('amara')).status).toBe(200);
  });
});

describe('by activation code', () => {
  // The facts are spread last, so each test replaces only the field it is about. The code is sent
  // in small letters on purpose, since credentialsOn raises it before comparing.
  const activate = (facts = {}) =>
    app.enter('/auth/activate', {
      credentials: {
        login_identifier: 'ines@people.example',
        secret: 'snowflakes',
        activation_code: 'snow-41820',
        ...facts,
      },
    });

  it('lets somebody in once, and by their own password from then on', async () => {
    expect((await activate()).data.user.display_name).toBe('Inês Duarte');
    expect(await app.probe()).toBe('200');
    // The first use set the code to null, so nobody is found by it any more.
    expect((await activate()).code).toBe('activation_code_invalid');
    expect((await app.signIn('ines', 'snowflakes')).status).toBe(200);
  });

  // Every check in the route comes before the person is changed. A refused try therefore leaves
  // the code in place, which the second call proves.
  it.each([
    ['activation_code_invalid', { activation_code: 'SNOW-41830' }],
    ['activation_code_invalid', { activation_code: '' }],
    ['activation_email_required', { login_identifier: ' ' }],
    ['activation_email_mismatch', { login_identifier: 'amara@people.example' }],
    ['activation_password_too_short', { secret: 'snow' }],
  ])('is refused with %s for %j, and the code stays good', async (code, facts) => {
    expect((await activate(facts)).code).toBe(code);
    expect((await activate()).status).toBe(200);
  });

  it('takes the address of somebody whom the manager has none for, unless it is taken', async () => {
    personCalled(organisation, 'ines').email = '';
    // The capital letter shows that a taken address is found whatever its spelling.
    expect((await activate({ login_identifier: 'Amara@people.example' })).code).toBe(
      'activation_email_taken',
    );
    expect((await activate({ login_identifier: 'ines@home.example' })).status).toBe(200);
    expect(personCalled(organisation, 'ines@home.example').name).toBe('Inês Duarte');
  });

  it('is not for branches without codes, nor for those with passwords of the workplace', async () => {
    const [branch] = organisation.branches;
    Object.assign(branch ?? {}, { activationCodes: false });
    expect((await activate()).code).toBe('activation_code_invalid');
    // The branch still has its codes switched off here. The other refusal comes all the same,
    // because the route asks about passwords from elsewhere before it looks at any code.
    Object.assign(branch ?? {}, { passwordsFrom: 'Rota' });
    expect((await activate()).error).toMatchObject({
      code: 'password_managed_by_system',
      details: { system: 'Rota' },
    });
  });
});
