/*
 * Runs the sign-in use cases and the account switch on a fresh device with a fake server, and
 * checks which failure comes back. Each row of the tables sets the server's next answer, starts
 * one flow by its name and compares the result, so a row stands for one path through the use
 * case's own explanation or its fallback to `CacheFailure`. The last test needs no refusal from
 * the server, as the cause lies on the device.
 */
import { beforeEach, expect, it } from 'vitest';
import { GuestLoginUseCase, LoginUseCase, SignupUseCase, SwitchAccountUseCase } from './accountUseCases.ts';
import { FakeCustomerServer, refusal } from './session/FakeCustomerServer.fixture.ts';
import { newDevice } from './session/newDevice.fixture.ts';

let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;

beforeEach(async () => {
  server = new FakeCustomerServer();
  device = await newDevice();
});

const way = { panelCode: '', connectionCode: '' };
const person = { displayName: 'Ada', contact: 'ada@x.example', password: 'mine' };
/**
 * These are functions, not ready use cases, because `device` is assigned anew before each test and
 * must be read when the flow runs.
 */
const flows = {
  login: () => new LoginUseCase(device.repository).execute({ ...way, loginIdentifier: 'ada', password: 'x' }),
  guest: () => new GuestLoginUseCase(device.repository).execute({ ...way, displayName: '', guestCode: '' }),
  signup: () => new SignupUseCase(device.repository).execute({ ...way, ...person }),
};

it.each([
  ['login', 403, 'customer_device_pending', { kind: 'WaitingForApprovalFailure' }],
  ['login', 401, 'invalid_credentials', { kind: 'SignInRefusedFailure', deviceRefused: false }],
  [
    'login',
    403,
    'customer_device_limit_reached',
    { kind: 'SignInRefusedFailure', deviceRefused: true, title: 'Device limit reached' },
  ],
  ['login', 429, 'customer_auth_too_many_attempts', { kind: 'SignInRefusedFailure' }],
  ['login', 400, 'branch_not_found', { kind: 'CacheFailure', message: expect.stringContaining('no branch') }],
  ['guest', 403, 'guest_code_wrong', { kind: 'SignInRefusedFailure', title: '' }],
  ['guest', 403, 'device_disabled', { kind: 'CacheFailure' }],
  [
    'signup',
    403,
    'customer_joining_closed',
    { kind: 'SignInRefusedFailure', reason: 'full', title: 'Registration is closed' },
  ],
  ['signup', 500, '', { kind: 'CacheFailure' }],
  ['login', 429, 'rate_limited', { message: expect.stringContaining('Too many login attempts') }],
  ['guest', 429, 'rate_limited', { message: expect.stringContaining('Too many requests') }],
] as const)('%s refused with %i %s is told as %j', async (flow, status, code, expected) => {
  // The reason 'full' goes into every refusal of this table, but sign-up alone copies it into its
  // failure.
  server.instead = () => refusal(status, code, { details: { reason: 'full' } });
  expect(await flows[flow]()).toMatchObject({ ok: false, failure: expected });
});

// The status alone must not turn into a refusal of the person or the device. `toEqual` is stricter
// than the `toMatchObject` above: a title or code beside the message would fail the test.
it.each([
  ['login', 401, { message: 'Unauthorized' }],
  ['login', 403, {}],
  ['guest', 403, { error: 'Forbidden' }],
  ['signup', 403, { message: 'Forbidden' }],
] as const)('%s behind a gateway (%i, %j) says that nobody gets through', async (flow, status, data) => {
  server.instead = () => ({ status, data });
  const message = expect.stringContaining('blocks the connection');
  expect(await flows[flow]()).toEqual({ ok: false, failure: { kind: 'CacheFailure', message } });
});

it('says what is missing in its own words', async () => {
  expect(await new SwitchAccountUseCase(device.repository).execute({ accountId: 'nobody' })).toEqual({
    ok: false,
    failure: { kind: 'CacheFailure', message: 'Account not found.' },
  });
  // Removed only now, so that the unknown account above is looked up on a device that is still
  // complete.
  await device.store.removeKey('active_server_id');
  expect(await flows.login()).toMatchObject({ failure: { message: 'Active server is not configured.' } });
});
