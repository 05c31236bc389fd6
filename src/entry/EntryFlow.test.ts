/*
 * Tests where EntryFlow leads a person: into the app, to the maintenance page or to the sign-in
 * page with a notice. The server is played by a checkMaintenance put into the service container,
 * and the remaining questions by functions handed to the flow. Most tests run look() or goOn() and
 * then read flow.state; those about a late answer watch Pages.goTo instead. The cases turn on
 * timing, on an SOS left over from an earlier page, and on a password change that was cut short.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { BootstrapRouteGuard } from '../account/BootstrapRouteGuard.ts';
import { PasswordChangeService } from '../account/session/PasswordChangeService.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { aQuietChannel } from '../channel/bloc/aQuietChannel.fixture.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { noSessionHooks } from '../channel/session/noSessionHooks.fixture.ts';
import { SilentChannel } from '../channel/session/SessionInTest.fixture.ts';
import type { OwnSos } from '../channel/sos/OwnSos.ts';
import { UnfinishedSos } from '../channel/sos/UnfinishedSos.ts';
import { UpdateRepository } from '../reporting/updates/UpdateRepository.ts';
import { getIt } from '../services.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { EntryFlow } from './EntryFlow.ts';
import { showTheLateWord } from './showTheLateWord.ts';
import { openingNotice } from './signIn/openingNotice.ts';
import { theServersWord } from './theServersWord.ts';

// Two tests below fake the clock. Left that way, the settled() of a later test would wait for a
// timer that never fires.
afterEach(() => void vi.useRealTimers());

it.each([0, -1, 1])(
  'on a line that answers nothing, opens 3 s after the first question went out, also when the clock is set by %i h',
  async (hours) => {
    const { store } = await AccountInTest.start();
    // A session that ran out in 1970, so that the flow has a reason to renew it, which here gets
    // no answer.
    await store.setStringValue('api_session_expires_at', new Date(0).toISOString());
    const mayGoIn = vi.spyOn(BootstrapRouteGuard, 'hasRoutableSignedInAccount').mockReturnValue(true);
    onTestFinished(() => mayGoIn.mockRestore());
    // A promise that never settles: neither an answer nor a failure.
    const silence = () => new Promise<never>(() => {});
    getIt.lazySingleton(UpdateRepository, () =>
      Object.assign(Object.create(UpdateRepository.prototype), { checkMaintenance: silence }),
    );
    // Faked after the account has started, so that its own setup still runs on real timers.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    // The three seconds count from here, not from look(), which follows one second later.
    theServersWord.askEarly();
    await vi.advanceTimersByTimeAsync(1_000);
    const flow = new EntryFlow({ store, renew: silence, renewTrust: silence, aLateWord: silence });
    void flow.look();
    // Moves the clock the code reads, but not the timers already running. A limit reckoned from
    // the time of day would end an hour early or late.
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    // 1,000 + 1,900 ms is 2.9 s after the first question, so the flow must still be looking. The
    // next 200 ms bring it to 3.1 s, past the limit.
    await vi.advanceTimersByTimeAsync(1_900);
    expect(flow.state.value).toEqual({ kind: 'looking' });
    await vi.advanceTimersByTimeAsync(200);
    expect(flow.state.value.kind).toBe('done');
  },
);

it('leads whoever came in before the server could say that it is closed back, once that ends nothing', async () => {
  const { store } = await AccountInTest.start();
  const channel = aQuietChannel(store);
  let isClosed = true;
  let answer = () => {};
  // answer() settles the newest question, and isClosed is read at that moment, not when the
  // question was asked. So the test can change its mind while a question is open.
  const checkMaintenance = () =>
    new Promise((resolve) => {
      answer = () => resolve({ ok: true, value: { maintenance: isClosed, message: 'Back at six.' } });
    });
  getIt.lazySingleton(UpdateRepository, () =>
    Object.assign(Object.create(UpdateRepository.prototype), { checkMaintenance }),
  );
  const goTo = vi.spyOn(Pages, 'goTo').mockResolvedValue();
  onTestFinished(() => goTo.mockRestore());
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

  // The order matters, as the calls of goTo add up over both rounds. The first must leave none, or
  // the check during the second SOS would fail.
  for (const isOverByThen of [true, false]) {
    await pass(10_000);
    isClosed = true;
    const flow = new EntryFlow({
      store,
      renew: async () => 'renewed',
      renewTrust: async () => {},
      aLateWord: showTheLateWord,
    });
    void flow.look();
    // Past the three seconds without an answer, so the flow lets the person in.
    await pass(3_100);
    expect(flow.state.value).toMatchObject({ kind: 'done' });
    // The SOS begins before the late answer says closed. For the minute that follows, nobody may
    // be led away from it.
    channel.ownSos.next({ kind: 'live' });
    answer();
    await pass(60_000);
    expect(goTo).not.toHaveBeenCalled();
    channel.ownSos.next({ kind: 'none' });
    await pass(0);
    // Once the SOS is over the server is asked again, and this second answer counts. If it is open
    // by then, goTo stays at 0 calls; if it is still closed, there is 1.
    isClosed = !isOverByThen;
    answer();
    await pass(0);
    expect(goTo.mock.calls.length).toBe(isOverByThen ? 0 : 1);
  }
  // The entry screen shows it without another question.
  const flow = new EntryFlow({ store, renew: vi.fn(), renewTrust: vi.fn(), aLateWord: vi.fn() });
  // Nothing calls answer() here, so a flow that asked again would never get its reply.
  await flow.look();
  expect(flow.state.value).toEqual({ kind: 'maintenance', message: 'Back at six.' });
});

it('lets in whose SOS was on as their page ended, also where the server is closed by now', async () => {
  const { store, visit } = await AccountInTest.start();
  const checkMaintenance = async () => ({ ok: true, value: { maintenance: true, message: '' } });
  getIt.lazySingleton(UpdateRepository, () =>
    Object.assign(Object.create(UpdateRepository.prototype), { checkMaintenance }),
  );
  // Saves what stood when the page ended, then looks with a new flow, as a fresh start of the app
  // would.
  const leadsTo = async (stands: OwnSos | null) => {
    await UnfinishedSos.keep(store, visit.scopeId, { stands, request: null, over: [] });
    const flow = new EntryFlow({ store, renew: vi.fn(), renewTrust: vi.fn(), aLateWord: vi.fn() });
    await flow.look();
    return flow.state.value.kind;
  };
  // Run one after the other on the same store: the second call overwrites the SOS with null, and
  // the same closed server now shows its maintenance page.
  expect([await leadsTo({ kind: 'unconfirmed' }), await leadsTo(null)]).toEqual(['done', 'maintenance']);
});

it.each(['unconfirmed', 'stopped'] as const)(
  'tells whoever was let into a closed server for their SOS (%s) once they have ended it, and not before',
  async (kind) => {
    const { store, visit } = await AccountInTest.start();
    const checkMaintenance = async () => ({ ok: true, value: { maintenance: true, message: '' } });
    getIt.lazySingleton(UpdateRepository, () =>
      Object.assign(Object.create(UpdateRepository.prototype), { checkMaintenance }),
    );
    const remote = { requestRtcAdmission: vi.fn(), reportConnectAction: vi.fn() };
    // A real channel over a remote that does nothing, so that the SOS can be taken up and ended
    // through its own methods.
    const voice = new SilentChannel(store, remote, { hooks: noSessionHooks });
    const channel = new SocketBloc(voice, store);
    getIt.lazySingleton(SocketBloc, () => channel);
    const goTo = vi.spyOn(Pages, 'goTo').mockResolvedValue();
    onTestFinished(() => {
      goTo.mockRestore();
      channel.close();
    });
    // Real time, unlike the tests above: 20 ms for pending work to finish before the next check.
    const settled = () => new Promise((resolve) => setTimeout(resolve, 20));
    await UnfinishedSos.keep(store, visit.scopeId, { stands: { kind }, request: null, over: [] });
    const flow = new EntryFlow({ store, renew: vi.fn(), renewTrust: vi.fn(), aLateWord: showTheLateWord });
    await flow.look();
    expect(flow.state.value).toMatchObject({ kind: 'done' });
    await settled();
    // The channel takes up the saved SOS. While it stands, the closed server must not lead the
    // person away.
    voice.sos.takeUp(visit.scopeId);
    await settled();
    expect(goTo).not.toHaveBeenCalled();
    await voice.sos.sosEnd();
    await settled();
    // Exactly once, though the flow had learnt of the closed server long before the SOS ended.
    expect(goTo).toHaveBeenCalledExactlyOnceWith('/', { replace: true });
    // With the SOS ended, the same flow no longer has a reason to let the person in.
    await flow.look();
    expect(flow.state.value.kind).toBe('maintenance');
  },
);

it('tells whoever is at the sign-in page, too', async () => {
  const checkMaintenance = async () => ({ ok: true, value: { maintenance: true, message: '' } });
  getIt.lazySingleton(UpdateRepository, () =>
    Object.assign(Object.create(UpdateRepository.prototype), { checkMaintenance }),
  );
  const goTo = vi.spyOn(Pages, 'goTo').mockResolvedValue();
  onTestFinished(() => goTo.mockRestore());
  // Called directly, with no account started and no channel registered by this test.
  await showTheLateWord();
  expect(goTo).toHaveBeenCalledWith('/', { replace: true });
});

it.each([
  ['that the SOS is over which was on as their page ended', 'unconfirmed', 'Your SOS has stopped'],
  [
    'no more of an SOS of which they have read that, but what to sign in with',
    'stopped',
    'may have been saved',
  ],
] as const)('tells whoever must have a new password first %s', async (_, kind, words) => {
  const { store, visit } = await AccountInTest.start();
  UnfinishedSos.keep(store, visit.scopeId, { stands: { kind }, request: null, over: [] });
  await store.setBoolValue('must_change_password', true);
  // Nobody is signed in any more, while the store still holds the SOS and the demand for a new
  // password.
  AccountVisit.current.next(null);
  const flow = new EntryFlow({ store, renew: vi.fn(), renewTrust: vi.fn(), aLateWord: vi.fn() });
  await flow.goOn();
  const { goTo } = flow.state.value as { goTo: string };
  // The reason travels in the query of the address, and openingNotice turns it into the words that
  // are checked.
  const why = new URLSearchParams(goTo.split('?')[1]).get('notice');
  expect(JSON.stringify(openingNotice(why, true).notice)).toContain(words);
});

it.each([
  ['was not chosen yet', 'nothing', 'You need a new password'],
  ['was cut off', 'the request', 'may have been saved'],
  ['was saved, and the session had yet to end', 'the answer', 'may have been saved'],
])(
  'tells whoever must have a new password with which to sign in when that %s',
  async (_what, last, words) => {
    const account = await AccountInTest.start();
    const { store } = account;
    await store.setBoolValue('is_user_login', true);
    await store.setBoolValue('must_change_password', true);
    AccountVisit.current.next(null);
    if (last !== 'nothing') {
      // Resolves once the request has gone out, and gives the function that answers it. In the
      // 'the request' case that function is never called, so the change stays cut off halfway.
      const asked = account.holdNextAnswer();
      const change = new PasswordChangeService(store).change('blue mountain', 'blue mountain');
      const answer = await asked;
      if (last === 'the answer') {
        // Here the change is saved and finished, but the must_change_password set above has sent
        // the person to goOn() all the same.
        answer(answerWith({}));
        await change;
      }
    }
    // Each call is a new flow on the same store, like another start of the app.
    const told = async () => {
      const flow = new EntryFlow({ store, renew: vi.fn(), renewTrust: vi.fn(), aLateWord: vi.fn() });
      await flow.goOn();
      const { goTo = '' } = flow.state.value as { goTo?: string };
      expect(goTo).toMatch(/^\/server_setup/);
      const reason = new URLSearchParams(goTo.split('?')[1]).get('notice');
      return JSON.stringify(openingNotice(reason, store.getBoolValue('new_password_sent')).notice);
    };
    // When nothing was sent, the notice is given once and the second start has null. After a
    // request went out it must come again, since the person still has to know which password to
    // try.
    expect(await told()).toContain(words);
    // The phone may kill the sign-in page, too.
    expect(await told()).toContain(last === 'nothing' ? 'null' : words);
  },
);
