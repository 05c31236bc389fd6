/*
 * Runs a SignInFlow on a test device, with the use cases, the server choice and the stored
 * accounts behind it, while a fake server answers the requests and `proof` settles whether an
 * address proves itself. A test changes single answers through `server.instead`, acts through the
 * flow's methods, and then checks its state, the pages it led to, the requests that arrived and
 * what the device has stored. Each test starts with a new device, but all the pages opened within
 * one test share it, which is how closing and reopening the app is played through.
 */
import axios from 'axios';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  GuestLoginUseCase,
  LoginUseCase,
  SignupUseCase,
  SwitchAccountUseCase,
  SwitchServerUseCase,
} from '../../account/accountUseCases.ts';
import { BootstrapRouteGuard } from '../../account/BootstrapRouteGuard.ts';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { SavedLoginStore } from '../../account/saved/SavedLoginStore.ts';
import { BranchAddressResolver } from '../../account/servers/BranchAddressResolver.ts';
import { PanelCodeResolver } from '../../account/servers/PanelCodeResolver.ts';
import { ServerConfigBloc } from '../../account/servers/ServerConfigBloc.ts';
import { ServerProfileRepository } from '../../account/servers/ServerProfileRepository.ts';
import { SaveServerProfileUseCase, ValidateServerUseCase } from '../../account/servers/serverUseCases.ts';
import { FakeCustomerServer, refusal } from '../../account/session/FakeCustomerServer.fixture.ts';
import { newDevice, serverProfile } from '../../account/session/newDevice.fixture.ts';
import { CustomerBootstrapTrustException } from '../../account/trust/CustomerBootstrapTrustException.ts';
import type { FakeAnswer } from '../../network/answering.fixture.ts';
import { ServerChoice } from './ServerChoice.ts';
import { SignInFlow, type SignInRequest } from './SignInFlow.ts';

/**
 * Keeps the requests it got, listed by path with `to`. Where `instead` gives undefined, the usual
 * answer is sent.
 */
let server: FakeCustomerServer;
let device: Awaited<ReturnType<typeof newDevice>>;
let saved: SavedLoginStore;
/** The pages that the flow has led to. */
let pages: string[];
/** What becomes of a server that is asked to prove itself. */
let proof: (host: string) => Promise<unknown>;

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => {});
  server = new FakeCustomerServer();
  device = await newDevice();
  saved = new SavedLoginStore(device.store);
  pages = [];
  // Without a change by the test, a server proves itself at once.
  proof = async () => {};
});
// GuestVisit is reached through static members and not through the device, so a new device alone
// would not reset it between tests. Fake clocks would last on in the same way.
afterEach(() => {
  vi.useRealTimers();
  GuestVisit.ended();
  GuestVisit.takeEndedNotice();
});

/** A sign-in page that has just been opened, with everything behind it but the network. */
async function openPage(request: Partial<SignInRequest> = {}): Promise<SignInFlow> {
  const { store, repository, servers: profiles } = device;
  const servers = new ServerProfileRepository(profiles, {
    // Takes the place of the network in proving a server. A `proof` that throws refuses the
    // server, and one that stays pending keeps the flow busy.
    async validateServer(host) {
      await proof(host);
      // The fixture is named by the bare word: "airport.example" becomes the profile "airport",
      // whose URLs are then handed back.
      const { baseUrl, socketUrl } = serverProfile(host.replace('.example', ''));
      // The proof holds for one day, 86,400,000 ms. Tests that move the clock further than that
      // let it run out.
      const expiresAt = new Date(Date.now() + 86_400_000);
      return {
        customerDisplayName: host,
        customerApiBaseUrl: baseUrl,
        rtcSignalingUrl: socketUrl,
        expiresAt,
      };
    },
  });
  const config = new ServerConfigBloc(
    new SaveServerProfileUseCase(servers, () => {}),
    new ValidateServerUseCase(servers, () => {}),
  );
  const http = axios.create();
  const choice = new ServerChoice({
    store,
    profiles,
    config,
    panelCodes: new PanelCodeResolver(http),
    branches: new BranchAddressResolver(http, store),
  });
  const flow = new SignInFlow(
    {
      store,
      choice,
      profiles,
      savedLogins: saved,
      login: new LoginUseCase(repository),
      guestLogin: new GuestLoginUseCase(repository),
      signup: new SignupUseCase(repository),
      switchServer: new SwitchServerUseCase(servers),
      switchAccount: new SwitchAccountUseCase(repository),
      // Pages are only noted down, in order. The list is shared by the pages of one test, so a
      // first sign-in leaves "/ptt" in front of whatever comes later.
      goTo: (page) => void pages.push(page),
    },
    { importCode: null, notice: null, addsAccount: false, accountId: null, ...request },
  );
  flow.start();
  // start() doesn't wait for the ways in, so the request about guests shows that it has got that
  // far. A second page in the same test finds the first one's request already there; what it loads
  // later, such as saved logins, has to be waited for by the test.
  await vi.waitFor(() => expect(server.to('/auth/guest-access')).not.toEqual([]));
  return flow;
}

/**
 * "right" is the password that the fake server accepts. Setting the email first also lets the flow
 * work out whether this person is remembered, before the password is sent.
 */
function signIn(flow: SignInFlow, email: string, password = 'right') {
  flow.set('email', email);
  flow.set('password', password);
  return flow.signIn();
}

/**
 * Takes the same steps as a person: open() clears old notices, set() may turn a pasted link into
 * an address, and confirmAddress() has the server prove itself.
 */
const goTo = async (flow: SignInFlow, address: string) => {
  flow.open('address');
  flow.set('address', address);
  await flow.confirmAddress();
};

/** The server thinks about the next sign-in for as long as the test wants. */
function holdUpTheServer() {
  // Counted before anything is held up, so that untilAsked() waits for a new request and isn't
  // content with an earlier one.
  const asked = server.to('/auth/login').length;
  let answer = () => {};
  const held = new Promise<undefined>((resolve) => {
    answer = () => resolve(undefined);
  });
  // The held promise resolves to undefined, so after the delay the usual answer follows: the
  // sign-in succeeds, only late.
  server.instead = ({ path }) => (path === '/auth/login' ? held : undefined);
  return {
    answer: () => answer(),
    untilAsked: () => vi.waitFor(() => expect(server.to('/auth/login').length).toBeGreaterThan(asked)),
  };
}

const isIn = () => BootstrapRouteGuard.hasRoutableSignedInAccount(device.store);
/**
 * The display name stored for the account in force; null when a newly chosen server has nobody
 * signed in yet.
 */
const inForce = () => device.store.getStringValue('display_name');

describe('signing in', () => {
  it('lets the person in, with everything written that the next page reads', async () => {
    const flow = await openPage();
    flow.setRemember(true);
    // The blanks around the name are trimmed by logIn(), so both the request and the saved login
    // say "ada".
    await signIn(flow, ' ada ');
    expect([pages, isIn()]).toEqual([['/ptt'], true]);
    expect(await saved.logins()).toEqual([
      { address: 'harbour.example', username: 'ada', password: 'right' },
    ]);

    const again = await openPage();
    // Saved logins are read after start() has returned. As there is just one, and it belongs to
    // the address shown, it is filled in.
    await vi.waitFor(() =>
      expect(again.state.value.fields).toMatchObject({ email: 'ada', password: 'right' }),
    );
    // A sign-in without remembering also forgets what was saved for this address and name, which
    // is why the list is empty at the end.
    again.setRemember(false);
    server.instead = ({ path }) =>
      path === '/auth/login' ? server.letIn('ada', { principal: { must_change_password: true } }) : undefined;
    await again.signIn();
    expect(pages.at(-1)).toBe('/change_password');
    expect([device.store.getBoolValue('must_change_password'), await saved.logins()]).toEqual([true, []]);
  });

  it.each([
    ['they are in', (flow: SignInFlow) => signIn(flow, 'ada')],
    [
      'the one before has served',
      (flow: SignInFlow) => {
        server.instead = ({ path }) =>
          path === '/auth/login'
            ? server.letIn('ada', { principal: { must_change_password: true } })
            : undefined;
        return signIn(flow, 'ada');
      },
    ],
    ['somebody else goes on', (flow: SignInFlow) => flow.goBack()],
  ])('tells of a new password that may be saved until %s', async (_when, goIn) => {
    // Bea signs in at one server and another is then chosen, so nobody is in when the next pages
    // open, yet there is still somebody for goBack() to return to.
    await signIn(await openPage(), 'bea');
    await goTo(await openPage({ addsAccount: true }), 'airport.example');
    await device.store.setBoolValue('new_password_sent', true);
    // Opening a page must not use the notice up: whoever closes the app before signing in has to
    // read it again. Only going in removes the stored flag.
    for (const _page of ['killed', 'opened again']) {
      const { notice } = (await openPage()).state.value;
      expect(notice?.message).toContain('Your new password may have been saved.');
    }
    await goIn(await openPage());
    expect(device.store.hasKey('new_password_sent')).toBe(false);
  });

  it('sends nothing while something is missing, or before the server has proven itself', async () => {
    const flow = await openPage();
    // An empty password stops attempt() before the server is even asked to prove itself.
    await signIn(flow, 'ada', '');
    expect(flow.state.value.problems).toEqual({ password: 'Enter your password' });
    // remember() shows the stored server without a proof, so the first attempt to send something
    // is what asks for one. Its failure ends the attempt before any login request.
    proof = async () => {
      throw new CustomerBootstrapTrustException('revoked_manifest');
    };
    await signIn(flow, 'ada');
    expect(flow.state.value.notice?.message).toContain('no longer in use');
    expect(server.to('/auth/login')).toEqual([]);
  });

  it('never takes a password along to another server', async () => {
    await saved.save('harbour.example', 'ada', 'right');
    const flow = await openPage();
    await vi.waitFor(() => expect(flow.state.value.fields.password).toBe('right'));
    // confirmAddress() sees that the address differs from the one before and clears email and
    // password. With no saved login for the new pair, remembering goes off as well.
    await goTo(flow, 'airport.example');
    expect(flow.state.value).toMatchObject({ view: 'signIn', remember: false });
    expect(flow.state.value.fields).toMatchObject({ email: '', password: '' });

    // Another server comes into force meanwhile.
    await signIn(flow, 'bea', 'wrong');
    // The flow has proven airport, but harbour is now the active server. The ids no longer match,
    // so choose() must prove airport again and put it in force before the password goes out.
    await device.servers.setActiveServer(serverProfile('harbour'));
    const asked = vi.fn();
    proof = async (host) => asked(host);
    await signIn(flow, 'bea');
    expect(asked).toHaveBeenCalledExactlyOnceWith('airport.example');
    expect(device.store.getStringValue('active_account_id')).toContain(device.servers.getActiveServer()?.id);
    expect(device.servers.getActiveServer()?.baseUrl).toContain('airport');
  });

  it('shows a saved account of a server that cannot be reached no other server to send its password to', async () => {
    // Saved for another server than the one shown, so it is offered in the list but not filled in.
    await saved.save('airport.example', 'bea', 'right');
    const flow = await openPage();
    await vi.waitFor(() => expect(flow.state.value.savedLogins).toHaveLength(1));
    proof = async () => {
      throw new CustomerBootstrapTrustException('bootstrap_manifest_unavailable');
    };
    const [login] = flow.state.value.savedLogins;
    // pick() types airport's address and password, then the proof fails. The server still shown is
    // harbour, so the flow moves to the address view and leaves no form with bea's password under
    // harbour's name.
    if (login) await flow.pick(login);
    expect(flow.state.value).toMatchObject({ view: 'address', notice: { goOnAt: 'address' } });
    // Going back keeps harbour: its address returns, and the email and password typed for airport
    // are cleared.
    flow.back();
    expect(flow.state.value.fields).toMatchObject({ address: 'harbour.example', email: '', password: '' });
  });

  it('goes on remembering whoever types their server and email in another way', async () => {
    // Remembering is never switched on by hand here. The flow finds the saved login in spite of
    // the scheme and the capitals, and the new spelling and password replace the old entry instead
    // of adding a second.
    await saved.save('harbour.example', 'bea', 'old');
    const flow = await openPage();
    await goTo(flow, 'https://Harbour.example');
    await signIn(flow, 'BEA');
    expect(await saved.logins()).toMatchObject([{ username: 'BEA', password: 'right' }]);
  });

  it('lets a remembered password be used, not looked at', async () => {
    await saved.save('harbour.example', 'bea', 'right');
    const flow = await openPage();
    await vi.waitFor(() => expect(flow.state.value.fields.password).toBe('right'));
    const hides = (typed: string) => {
      flow.set('password', typed);
      return flow.state.value.passwordIsFilledIn;
    };
    // The order counts. Changing a filled-in password keeps it hidden, emptying the field ends
    // that, and what is typed from then on is the person's own.
    expect(['right!', '', 'my own'].map(hides)).toEqual([true, false, false]);
    // Where the server may have a new one, none is remembered.
    await flow.pick({ address: 'harbour.example', username: 'bea', password: '' });
    expect(hides('my own')).toBe(false);
  });

  it('lists whoever signed in last first', async () => {
    // Saving ada again moves her to the end, giving bea, ada. The flow turns the list round, so
    // ada comes first.
    for (const name of ['ada', 'bea', 'ada']) await saved.save('harbour.example', name, 'right');
    const flow = await openPage();
    const listed = () => flow.state.value.savedLogins.map(({ username }) => username);
    await vi.waitFor(() => expect(listed()).toEqual(['ada', 'bea']));
  });

  it('remembers whoever takes over the device only if they ask for it', async () => {
    await saved.save('harbour.example', 'ada', 'right');
    const flow = await openPage();
    await vi.waitFor(() => expect(flow.state.value.remember).toBe(true));
    // Typing "bea" turns remembering off, as no login is saved for her. Signing in then forgets
    // only bea's entry, and ada's stays.
    await signIn(flow, 'bea');
    expect((await saved.logins()).map(({ username }) => username)).toEqual(['ada']);
    flow.set('email', 'ada');
    expect(flow.state.value.remember).toBe(true);
  });

  it('does not hold up somebody who corrects the address', async () => {
    const flow = await openPage();
    let answer = () => {};
    proof = () => new Promise<void>((resolve) => (answer = resolve));
    const mistyped = goTo(flow, 'airprot.example');
    await vi.waitFor(() => expect(flow.state.value.busy).toBe(true));
    // Changing the address while busy raises the run count and cancels the choice, so the form is
    // free at once.
    flow.set('address', 'airport.example');
    expect(flow.state.value.busy).toBe(false);
    // The late answer belongs to an older run and must not move the page on to the sign-in view.
    answer();
    await mistyped;
    expect(flow.state.value.view).toBe('address');
  });
});

describe('who is not let in at once', () => {
  // An answer that succeeds as a request, yet lets nobody in before the approval is given.
  const pending = { data: { ok: true, data: { approval: { status: 'pending' } } } };

  it('waits, and is in as soon as the manager has approved', async () => {
    const flow = await openPage();
    // Set once the page is open and before the sign-in, so that the timer of the approval watch
    // runs on the fake clock.
    vi.useFakeTimers();
    server.instead = ({ path }) => (path === '/auth/login' ? pending : undefined);
    await signIn(flow, 'ada');
    expect([flow.state.value.view, pages]).toEqual(['waiting', []]);
    // An outage says nothing about the approval, so the page goes on waiting and asks again later.
    server.instead = ({ path }) => (path === '/auth/login' ? { status: 503 } : undefined);
    await vi.advanceTimersByTimeAsync(11_000);
    await vi.waitFor(() => expect(server.to('/auth/login').length).toBeGreaterThan(1));
    expect(flow.state.value.view).toBe('waiting');
    server.instead = () => undefined;
    await vi.advanceTimersByTimeAsync(11_000);
    await vi.waitFor(() => expect([pages, isIn()]).toEqual([['/ptt'], true]), 5000);
    // Going in closes the flow and stops the watch: a whole minute must bring no further login
    // request.
    const asked = server.to('/auth/login').length;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(server.to('/auth/login')).toHaveLength(asked);
  });

  it('is not signed in any more once they want another account', async () => {
    const flow = await openPage();
    server.instead = ({ path }) => (path === '/auth/login' ? pending : undefined);
    await signIn(flow, 'ada');
    // From here on the server would let ada in, so only the flow's own check can keep her out.
    const { untilAsked, answer } = holdUpTheServer();
    const late = flow.approval.checkNow();
    await untilAsked();
    // Giving up raises the run count while the login is still out. When it succeeds, enterWith()
    // finds an older run and neither writes the sign-in nor leaves the page.
    flow.giveUpWaiting();
    answer();
    await late;
    expect([pages, isIn(), flow.state.value.fields.password]).toEqual([[], false, '']);
  });

  it.each<[string, FakeAnswer]>([
    ['is answered', { data: { registration_id: 'r1', approval: { status: 'pending' } } }],
    ['loses its answer', { fails: 'ERR_NETWORK' }],
  ])('waits where the server knows of a request to join that %s', async (_how, answer) => {
    const flow = await openPage();
    // After a request to join, the flow tries to log in with the new password. A "pending" there
    // proves that the request has arrived, even if its own answer was lost.
    server.instead = ({ path }) => {
      if (path === '/registration-requests') return answer;
      return path === '/auth/login' ? pending : undefined;
    };
    flow.open('join');
    await flow.join();
    expect(Object.keys(flow.state.value.problems)).toEqual(['name', 'email', 'newPassword']);
    flow.set('name', 'Bea');
    flow.set('email', 'bea@home.example');
    flow.set('newPassword', 'right or not');
    await flow.join();
    expect(flow.state.value).toMatchObject({ view: 'waiting', askedToJoin: true, notice: null });
    expect(server.to('/auth/login')[0]?.body).toMatchObject({
      credentials: { login_identifier: 'bea@home.example', secret: 'right or not' },
    });
    // The approval watch is still running and would go on asking after the test.
    flow.close();
  });

  it('says that a request to join was not sent only where the server knows nobody of that name', async () => {
    const flow = await openPage();
    flow.open('join');
    flow.set('name', 'Bea');
    flow.set('email', 'bea@home.example');
    flow.set('newPassword', 'right or not');
    // Being asked to slow down tells nothing about whether the request arrived, so the page may
    // not claim that it wasn't sent.
    let login: FakeAnswer = { status: 429 };
    server.instead = ({ path }) => (path === '/auth/login' ? login : { fails: 'ERR_NETWORK' });
    await flow.join();
    expect(flow.state.value.notice?.title).toBeUndefined();
    // Unknown credentials mean that the server has no such person, so the lost request can't have
    // arrived.
    login = refusal(401, 'invalid_credentials');
    await flow.join();
    expect(flow.state.value.notice?.title).toBe('Your request was not sent');
  });

  it('uses an activation code once, also when the device has to wait afterwards', async () => {
    const flow = await openPage();
    // The question about guests keeps its usual answer, as it lies under "/auth/" too but is no
    // sign-in.
    server.instead = ({ path }) =>
      path.startsWith('/auth/') && path !== '/auth/guest-access' ? pending : undefined;
    flow.open('activate');
    flow.set('activationCode', 'SNOW-41820 ');
    flow.set('email', 'bea@home.example');
    flow.set('newPassword', 'right or not');
    await flow.activate();
    // After activation the new password takes the code's place, so the check for approval goes to
    // the login path and doesn't spend the code a second time.
    await flow.approval.checkNow();
    expect(server.to('/auth/activate')).toHaveLength(1);
    expect(server.to('/auth/login')[0]?.body).toMatchObject({ credentials: { secret: 'right or not' } });
    flow.close();
  });
});

it('lets a guest in, whose visit has begun before the next page asks, also on a device that is hours fast', async () => {
  const flow = await openPage();
  // The session ended two hours ago by this device's clock (7,200,000 ms), which is what a device
  // running further ahead than the session lasts would see.
  const session = { access_token: 'cvses_guest', expires_at: new Date(Date.now() - 7_200_000).toISOString() };
  server.instead = ({ path }) =>
    path === '/auth/guest'
      ? server.letIn('guest', { guest: true, guest_visit: { branch_name: 'Dock' }, session })
      : undefined;
  flow.open('guest');
  flow.set('name', 'Noor');
  await flow.visit();
  expect([pages, isIn(), GuestVisit.pass?.branchName]).toEqual([['/ptt'], true, 'Dock']);

  server.instead = ({ path }) => (path === '/auth/guest' ? refusal(403, 'guest_code_required') : undefined);
  const another = await openPage();
  another.set('name', 'Noor');
  await another.visit();
  expect(another.state.value.notice).toMatchObject({ message: 'Enter the guest code you were given' });
});

it("takes a code in a Persian keyboard's digits, and as a messenger copies it", async () => {
  const flow = await openPage();
  // Mixes Persian, Arabic and Latin digits with invisible direction marks and blanks; all of it
  // has to come out as SNOW-41820.
  const typed = '\u200E SNOW-۴۱۸٢0\u202C ';
  for (const code of ['guestCode', 'activationCode'] as const) flow.set(code, typed);
  flow.set('name', 'Noor');
  flow.set('email', 'noor@home.example');
  flow.set('newPassword', 'right or not');
  await flow.visit();
  await flow.activate();
  const [guest, activated] = ['/auth/guest', '/auth/activate'].map((path) => server.to(path)[0]?.body);
  expect(guest).toMatchObject({ guest: { code: 'SNOW-41820' } });
  expect(activated).toMatchObject({ credentials: { activation_code: 'SNOW-41820' } });
});

it('takes an email without the marks that a messenger copies with it, and a saved one as it is', async () => {
  // set() strips the marks from a typed email. A saved one is filled in without passing through
  // set(), so the mark in front of "bea" reaches the server, where it is part of the account's
  // name.
  await signIn(await openPage(), '\u2068a\u200Bda\u2069');
  await saved.save('harbour.example', '\u200Ebea', 'right');
  const flow = await openPage();
  await vi.waitFor(() => expect(flow.state.value.savedLogins).toHaveLength(1));
  await flow.signIn();
  const named = server.to('/auth/login').map(({ body }) => body);
  expect(named).toMatchObject(
    ['ada', '\u200Ebea'].map((login_identifier) => ({ credentials: { login_identifier } })),
  );
});

it.each([
  ['<corvane://code/HARBOUR>', 'HARBOUR'],
  ['corvane://setup?domain=Harbour.example', 'harbour.example'],
  ['https://harbour.example/join/K7', 'https://harbour.example/join/K7'],
])("shows where a manager's link leads that is pasted as the address: %s", async (link, address) => {
  // Typing alone turns the link into an address; nothing is confirmed or proven yet.
  const flow = await openPage();
  flow.set('address', link);
  expect(flow.state.value.fields.address).toBe(address);
});

it('has the email of whoever got a new password, not of the one who signed in here last', async () => {
  await signIn(await openPage(), 'ada');
  // Accounts are sorted by when they were created. One second more makes bea the newer one for
  // certain, so an email taken from the latest sign-in would be hers. Only Date is faked, so that
  // waiting still works.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 1000 });
  await signIn(await openPage({ addsAccount: true }), 'bea');
  await device.repository.switchAccount('harbour:ada');
  // The refused refresh puts ada out because of her new password. The page looks for whoever left
  // last before it falls back on the newest account.
  server.instead = ({ path }) =>
    path === '/session/refresh'
      ? refusal(401, 'customer_auth_invalid_token', { reason: 'password_reset' })
      : undefined;
  await expect(device.repository.refreshSession()).rejects.toThrow();
  const { notice, fields } = (await openPage()).state.value;
  expect([notice?.title, fields.email]).toEqual(['You have a new password', 'ada']);
});

describe('adding an account', () => {
  it('ends where it began when the person gives up, whatever was chosen meanwhile', async () => {
    await signIn(await openPage(), 'ada');
    const flow = await openPage({ addsAccount: true });
    expect(flow.state.value.goBackTo?.displayName).toBe('ADA');
    await goTo(flow, 'airport.example');
    // Choosing airport has already taken harbour's account out of force, so going back has to
    // restore the server as well as the account.
    expect([inForce(), isIn()]).toEqual([null, false]);

    // back() answers at once while goBack() is still working, hence the wait for the pages.
    expect(flow.back()).toBe(true);
    await vi.waitFor(() => expect(pages).toEqual(['/ptt', '/']));
    expect([inForce(), isIn()]).toEqual(['ADA', true]);
  });

  it('lets no sign-in win that was on its way when the person gave up', async () => {
    await signIn(await openPage(), 'ada');
    const flow = await openPage({ addsAccount: true });
    const { untilAsked, answer } = holdUpTheServer();
    const late = signIn(flow, 'bea');
    await untilAsked();
    flow.back();
    // goBack() first waits for the sign-in under way, so it can't finish before this answer.
    // Switching back afterwards makes ada's account the one that stays in force.
    answer();
    await late;
    await vi.waitFor(() => expect(pages).toEqual(['/ptt', '/']));
    expect([inForce(), isIn()]).toEqual(['ADA', true]);
  });

  it('finds the way back even after the app was closed in the middle', async () => {
    await signIn(await openPage(), 'ada');
    await goTo(await openPage({ addsAccount: true }), 'airport.example');
    // Stands for the app's restart. The next page isn't opened to add an account, and must find
    // ada from what is stored.
    await BootstrapRouteGuard.clearStaleSignIn(device.store, 'signedOut');
    const flow = await openPage();
    expect(flow.state.value.fields.address).toBe('airport.example');
    await flow.goBack();
    expect([inForce(), isIn()]).toEqual(['ADA', true]);
  });
});

it('sends the password to the server shown, also when a mistyped one answers late', async () => {
  const flow = await openPage();
  let answerLate: (() => void) | undefined;
  // Only the mistyped server is slow; for any other host this gives false at once, which counts as
  // proven.
  proof = async (host) =>
    host === 'stranger.example' && new Promise<void>((resolve) => (answerLate = resolve));
  const mistyped = goTo(flow, 'stranger.example');
  await vi.waitFor(() => expect(answerLate).toBeDefined());
  flow.set('address', 'airport.example');
  await flow.confirmAddress();
  // The choice of stranger was cancelled, so its late proof must neither save the server nor put
  // it in force. The list of servers and the host of the login request both show that.
  answerLate?.();
  await mistyped;

  expect(device.servers.getAllServers().map(({ id }) => id)).toEqual(['harbour', 'airport']);
  await signIn(flow, 'ada');
  expect([server.to('/auth/login').map(({ host }) => host), pages]).toEqual([['airport.example'], ['/ptt']]);
});

it('goes back to somebody whose server has to prove itself again meanwhile', async () => {
  await signIn(await openPage(), 'ada');
  const flow = await openPage({ addsAccount: true });
  await goTo(flow, 'airport.example');
  // Harbour's proof ended in 1970, and airport is in force. goBack() therefore has harbour prove
  // itself again, and then lets ada in without asking for her password.
  const expired = { ...serverProfile('harbour'), trustExpiresAt: new Date(0) };
  await device.servers.saveServers([expired, serverProfile('airport')]);
  await flow.goBack();
  expect([pages, isIn(), inForce()]).toEqual([['/ptt', '/'], true, 'ADA']);
});

it('lets whoever is in go back without a new proof, which their server can not give in the mountains', async () => {
  await signIn(await openPage(), 'ada');
  const flow = await openPage({ addsAccount: true });
  // Forty days on, the one-day proof has long run out. Harbour is still the active server, though,
  // so goBack() goes straight to ada's account; a request for a new proof would fail here.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 40 * 86_400_000 });
  proof = () => Promise.reject(new CustomerBootstrapTrustException('bootstrap_manifest_unavailable'));
  await flow.goBack();
  expect([pages, isIn(), inForce()]).toEqual([['/ptt', '/'], true, 'ADA']);
});
