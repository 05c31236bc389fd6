import { createMemoryRouter } from 'react-router';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith, noNetwork } from '../../account/AccountInTest.fixture.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { AMinuteOfTheirVoice } from '../../chat/AMinuteOfTheirVoice.ts';
import { LocationInTest } from '../../host/LocationInTest.fixture.ts';
import { microphoneInTest } from '../../media/voice/recording/microphoneInTest.fixture.ts';
import { conversationInFront } from '../../navigation/chatOnScreen.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import { askQuestion } from '../../ui/elements/askQuestion.tsx';
import { dismissAllModals, openModals } from '../../ui/layout/modals.ts';
import { dismissPushedPages } from '../../ui/pages/openPages.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { askForHelp } from './askForHelp.tsx';

vi.mock('../../ui/elements/askQuestion.tsx');

const onceSignedIn = [expect.stringContaining('once you are signed in'), 'help-waits', expect.anything()];

it('never says that nobody was told once a call may have arrived, and rings anew for the next one', async () => {
  const account = await AccountInTest.start();
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  account.answer = () => noNetwork;
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  const current = vi.spyOn(Connectivity, 'current');
  const asked: string[] = [];
  async function asks(...networks: ('wifi' | 'none')[]) {
    vi.mocked(askQuestion).mockImplementation(async ({ title }) => {
      asked.push(title);
      const network = networks.shift();
      if (network) current.mockReturnValue(network);
      return network !== undefined;
    });
    await askForHelp({ scope: 'branch' });
    return asked.splice(0);
  }

  const perhaps = 'Perhaps nobody was told';
  expect(await asks('wifi', 'none', 'wifi')).toEqual(['Ask for help?', perhaps, perhaps, perhaps]);
  expect(await asks('none')).toEqual(['Ask for help?', 'Nobody was told']);
  const [first, ...others] = account.asked.map(({ body }) => body.client_key);
  expect(others.map((key) => key === first)).toEqual([true, true, false]);
});

it('says again that nobody was told when that was closed unread, as by a press on a notification', async () => {
  const account = await AccountInTest.start();
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  account.answer = () => noNetwork;
  vi.spyOn(Connectivity, 'current').mockReturnValue('none');
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  const actual = await vi.importActual<typeof import('../../ui/elements/askQuestion.tsx')>(
    '../../ui/elements/askQuestion.tsx',
  );
  vi.mocked(askQuestion).mockImplementation(actual.askQuestion).mockResolvedValueOnce(true);
  const asking = askForHelp({ scope: 'branch' });
  await vi.waitFor(() => expect(openModals.value).toHaveLength(1));
  dismissAllModals();
  await new Promise(setImmediate);
  expect(openModals.value).toHaveLength(1);
  expect(account.store.keys().join()).toContain('unfinished_help');
  // Nobody else is to read it.
  const critical = vi.spyOn(AppNotifications.instance, 'critical');
  account.visit.end();
  dismissAllModals();
  await asking;
  expect(openModals.value).toEqual([]);
  expect(critical.mock.calls).toEqual([onceSignedIn]);
});

it('asks whoever presses again in a call that rang over the question', async () => {
  const account = await AccountInTest.start();
  onTestFinished(() => account.visit.end());
  const { askQuestion: actual } = await vi.importActual<typeof import('../../ui/elements/askQuestion.tsx')>(
    '../../ui/elements/askQuestion.tsx',
  );
  vi.mocked(askQuestion).mockImplementation(actual);
  const asking = askForHelp({ scope: 'branch' });
  void pushPage(() => 'A call', { opensByItself: true });
  expect(openModals.value).toEqual([]);
  void askForHelp({ scope: 'branch' });
  expect(openModals.value).toHaveLength(1);
  dismissPushedPages();
  expect(openModals.value).toHaveLength(1);
  dismissAllModals();
  await asking;
});

it('says what "Try again" comes to once the session has ended, until it goes on by itself', async () => {
  const account = await AccountInTest.start();
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  account.answer = () => {
    account.visit.end();
    return noNetwork;
  };
  vi.mocked(askQuestion).mockResolvedValue(true);
  const critical = vi.spyOn(AppNotifications.instance, 'critical');
  await askForHelp({ scope: 'branch' });
  expect(critical.mock.calls).toEqual([onceSignedIn]);

  const takeBack = vi.spyOn(AppNotifications.instance, 'takeBack');
  account.answer = () => new Promise<never>(() => {});
  await account.killThePage();
  await vi.waitFor(() => expect(account.asked).toHaveLength(2));
  expect(takeBack).toHaveBeenCalledWith('help-waits');
});

it('records for everybody nothing that is said to whoever calls back, but goes on in a call that was up before', async () => {
  const account = await AccountInTest.start();
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  vi.mocked(askQuestion).mockResolvedValue(true);
  account.answer = () => answerWith({ id: 7 });
  const microphone = microphoneInTest();
  const { instance: guard } = ActiveCallGuard;
  onTestFinished(() => guard.reset());
  guard.connected('before');
  void askForHelp({ scope: 'branch' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(microphone.isOpen()).toBe(true);
  guard.ended('before');
  guard.ringing('back');
  expect(microphone.isOpen()).toBe(true);
  guard.connected('back');
  expect(microphone.isOpen()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(account.asked.map(({ path }) => path)).toEqual(['send', 'sos/voice']);

  guard.reset();
  const answer = account.holdNextAnswer();
  void askForHelp({ scope: 'branch' });
  const answerIt = await answer;
  guard.connected('back before the answer');
  answerIt(answerWith({ id: 8 }));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(microphone.isOpen()).toBe(false);
});

it('leaves the words why there is no SOS until they have answered, and takes them back where nobody was asked', async () => {
  const account = await AccountInTest.start();
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  onTestFinished(() => toasts.clear());
  const { askQuestion: actual } = await vi.importActual<typeof import('../../ui/elements/askQuestion.tsx')>(
    '../../ui/elements/askQuestion.tsx',
  );
  vi.mocked(askQuestion).mockImplementation(actual);
  toasts.warning('Your call for help goes to the branch chat instead.', { dedupeKey: 'sos-refused' });
  const asking = askForHelp({ scope: 'branch' });
  await askForHelp({ scope: 'branch' });
  expect(toasts.showing.value).toHaveLength(1);
  dismissAllModals();
  await asking;
  expect([toasts.showing.value, account.asked]).toEqual([[], []]);
});

it.each<[string, { isRecorded: boolean; isInItsChat?: boolean; goes?: boolean }, string[]]>([
  ['and what it lacks', { isRecorded: false }, ['Help asked for. Your voice is not being recorded.', 'Open']],
  ['after their voice was recorded', { isRecorded: true }, ['Help asked for.', 'Open']],
  ['but not where they see it in its chat', { isRecorded: true, isInItsChat: true }, []],
  ['and to nobody else', { isRecorded: true, goes: true }, []],
])('says in one card that help is asked for, %s', async (_when, { isRecorded, isInItsChat, goes }, card) => {
  const account = await AccountInTest.start();
  const toasts = AppNotifications.instance;
  const leave = toasts.hostIsPresent();
  dismissPushedPages();
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  vi.mocked(askQuestion).mockResolvedValue(true);
  const begin = vi.spyOn(AMinuteOfTheirVoice.prototype, 'begin').mockResolvedValue(isRecorded);
  onTestFinished(() => {
    begin.mockRestore();
    conversationInFront.next(null);
    toasts.clear();
    leave();
  });
  account.answer = () => answerWith({ id: 7 });
  if (isInItsChat) conversationInFront.next({ scope: 'branch' });
  const asking = askForHelp({ scope: 'branch' }, { open() {} });
  if (isRecorded) {
    await vi.waitFor(() => expect(Pages.top).toBe('whileTheyAreHeard'));
    if (goes) account.visit.end();
    dismissPushedPages();
  }
  await asking;
  expect(toasts.showing.value.flatMap(({ message, action }) => [message, action?.label])).toEqual(card);
});

describe('after the page was killed', () => {
  const unanswered = () => new Promise<never>(() => {});
  const perhapsNobody = expect.stringContaining('Perhaps nobody');
  const helpIsAsked = expect.stringMatching(/^Help asked for\./);

  /** They say yes, and the page is killed before an answer has come. */
  async function askAndDie(account: AccountInTest, answer: AccountInTest['answer'] = unanswered) {
    Pages.follow(createMemoryRouter([{ path: '*' }]));
    new LocationInTest().now = { latitude: 47, longitude: 11 };
    vi.mocked(askQuestion).mockImplementation(async ({ title }) => title === 'Ask for help?');
    account.answer = answer;
    void askForHelp({ scope: 'branch' });
    await vi.waitFor(() => expect(account.asked).toHaveLength(1));
  }

  it('goes on under its key, as often as that happens, until it is there', async () => {
    const account = await AccountInTest.start();
    const said = vi.spyOn(AppNotifications.instance, 'show');
    await askAndDie(account);
    await account.killThePage();
    await vi.waitFor(() => expect(account.asked).toHaveLength(2));
    account.answer = () => answerWith({ id: 7 });
    await account.killThePage();
    await vi.waitFor(() => expect(said).toHaveBeenCalledWith(helpIsAsked, expect.anything()));
    await account.killThePage();
    await vi.waitFor(() => expect(account.store.keys().join()).not.toContain('unfinished'));
    expect(account.asked).toHaveLength(3);
    expect(new Set(account.asked.map(({ body }) => body.client_key)).size).toBe(1);
  });

  it('rings nobody twice for whoever presses again while it goes on, and rings anew once it is there', async () => {
    const account = await AccountInTest.start();
    vi.spyOn(AMinuteOfTheirVoice.prototype, 'begin').mockResolvedValue(false);
    const said = vi.spyOn(AppNotifications.instance, 'show');
    await askAndDie(account);
    const isAskedAgain = account.holdNextAnswer();
    await account.killThePage();
    const answer = await isAskedAgain;
    account.answer = () => answerWith({ id: 8 });
    await askForHelp({ scope: 'branch' });
    answer(answerWith({ id: 7 }));
    await vi.waitFor(() => expect(said).toHaveBeenCalledWith(helpIsAsked, expect.anything()));
    await askForHelp({ scope: 'branch' });
    const [first, ...others] = account.asked.map(({ body }) => body.client_key);
    expect(others.map((key) => key === first)).toEqual([true, false]);
  });

  it('keeps nobody from calling anew who comes back after minutes', async () => {
    const account = await AccountInTest.start();
    await askAndDie(account);
    vi.setSystemTime(Date.now() + 180_000);
    onTestFinished(() => void vi.useRealTimers());
    const isAskedAgain = account.holdNextAnswer();
    await account.killThePage();
    await isAskedAgain;
    account.answer = () => answerWith({ id: 8 });
    await askForHelp({ scope: 'branch' });
    expect(new Set(account.asked.map(({ body }) => body.client_key)).size).toBe(2);
  });

  it('calls nobody to where they were long ago, and says so', async () => {
    const account = await AccountInTest.start();
    const critical = vi.spyOn(AppNotifications.instance, 'critical');
    await askAndDie(account);
    vi.setSystemTime(Date.now() + 600_000);
    onTestFinished(() => void vi.useRealTimers());
    await account.killThePage();
    // Before they have read it.
    await account.killThePage();
    expect(critical.mock.calls.map(([text]) => text)).toEqual([perhapsNobody, perhapsNobody]);
    critical.mock.lastCall?.[2]?.news?.wasSeen?.();
    await account.killThePage();
    expect(critical).toHaveBeenCalledTimes(2);
    expect(account.asked).toHaveLength(1);
  });

  it.each([
    ['records their voice for the same call', 60_000, 2, []],
    ['says that their voice may be missing', 300_000, 1, ['Your call for help went out, but perhaps']],
    ['says so also much later', 3_600_000, 1, ['Your call for help went out, but perhaps']],
  ])('sends no call again that has arrived, and %s', async (_what, later, recordings, said) => {
    const account = await AccountInTest.start();
    const begin = vi.spyOn(AMinuteOfTheirVoice.prototype, 'begin').mockResolvedValue(true);
    await askAndDie(account, () => answerWith({ id: 7 }));
    await vi.waitFor(() => expect(begin).toHaveBeenCalledWith(7));
    vi.setSystemTime(Date.now() + later);
    onTestFinished(() => void vi.useRealTimers());
    account.answer = () => noNetwork;
    const critical = vi.spyOn(AppNotifications.instance, 'critical');
    await account.killThePage();
    await vi.waitFor(() => expect(begin).toHaveBeenCalledTimes(recordings));
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(critical.mock.calls.map(([words]) => words)).toEqual(
      said.map((words) => expect.stringContaining(words)),
    );
    expect(account.asked).toHaveLength(1);
  });
});
