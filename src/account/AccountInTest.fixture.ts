import axios from 'axios';
import { Subscription } from 'rxjs';
import { onTestFinished } from 'vitest';
import { answering, type FakeAnswer } from '../network/answering.fixture.ts';
import { getIt } from '../services.ts';
import { memoryBackends, memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { type PlainStore, SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { signedInPrefs, trustServer } from './signedInPrefs.fixture.ts';
import { AccountVisit } from './visit/AccountVisit.ts';
import type { Shell } from './visit/Shell.ts';
import type { SubjectStart } from './visit/SubjectStart.ts';

export const answerWith = (data: object): FakeAnswer => ({ data: { ok: true, data } });
export const noNetwork: FakeAnswer = { fails: 'ERR_NETWORK' };

/** Those that use `Unfinished`, in the order in which the app begins them. */
const whoTakeUpWhatWasCutOff = async (): Promise<SubjectStart[]> => [
  { accountSettled: (await import('./start.ts')).account.accountSettled ?? {} },
  (await import('../calls/start.ts')).calls,
  (await import('../conversation/start.ts')).conversation,
];

/** Also for tests that set the clock. */
const { setTimeout: inRealTime } = globalThis;

/** For tests: Ada is signed in, on a server that answers what the test wants. It ends with the test. */
export class AccountInTest {
  static async start(): Promise<AccountInTest> {
    const backends = memoryBackends();
    const store = await signedInPrefs(await memoryPrefs(backends));
    await trustServer(store, 'harbour', 365 * 86_400_000);
    getIt.lazySingleton(SharedPrefsStorageService, () => store);
    const account = new AccountInTest(store, backends.plain);
    const { adapter } = axios.defaults;
    axios.defaults.adapter = answering(({ url = '', data }) => {
      const path = url.replace('/chat/', '');
      const body = data instanceof FormData ? Object.fromEntries(data) : JSON.parse(data ?? '{}');
      account.asked.push({ path, body });
      return account.answer(path);
    });
    onTestFinished(() => {
      account.visit.end();
      account.running.unsubscribe();
      AccountVisit.current.next(null);
      getIt.clear();
      Object.assign(axios.defaults, { adapter });
    });
    return account;
  }

  readonly store: SharedPrefsStorageService;
  /** The path of a chat request stands without its `/chat/`. */
  readonly asked: { path: string; body: Record<string, unknown> }[] = [];
  answer: (path: string) => FakeAnswer | Promise<FakeAnswer> = () => answerWith({});
  visit: AccountVisit;
  private readonly disk: PlainStore;
  readonly running = new Subscription();

  private constructor(store: SharedPrefsStorageService, disk: PlainStore) {
    this.store = store;
    this.disk = disk;
    this.visit = visitOf('ada');
  }

  async switchTo(accountId: string): Promise<void> {
    this.visit.end();
    await CustomerAccountScope.setActiveAccountForServer(this.store, accountId, 'harbour');
    await this.store.setSecureStringValue('api_token', `cvses_${accountId}`);
    this.visit = visitOf(accountId);
  }

  /**
   * The phone kills the app's page, and another begins on the same store. What the old one waits for never comes, and
   * whatever it does as its visit ends has not happened.
   */
  async killThePage(): Promise<void> {
    const { disk, store, running, answer, asked } = this;
    const stored = disk.keys().map((key) => ({ key, entry: disk.read(key) }));
    const askedSoFar = asked.length;
    this.answer = () => new Promise(() => {});
    this.visit.end();
    await new Promise((resolve) => inRealTime(resolve));
    for (const key of disk.keys()) await disk.remove(key);
    for (const { key, entry } of stored) if (entry) await disk.write(key, entry);
    asked.length = askedSoFar;
    this.answer = answer;

    this.visit = visitOf(this.visit.accountId);
    const attempt: Shell['attempt'] = async (_source, _name, work) => void (await work());
    const subjects = await whoTakeUpWhatWasCutOff();
    for (const moment of ['accountCame', 'accountSettled'] as const)
      for (const subject of subjects)
        for (const step of Object.values(subject[moment] ?? {}))
          void step(this.visit, { store, running, attempt });
  }

  /** Resolves once the next request has come, with the way to answer it. Later ones are answered as before. */
  holdNextAnswer(): Promise<(answer: FakeAnswer) => void> {
    const before = this.answer;
    return new Promise((hasCome) => {
      this.answer = () => {
        this.answer = before;
        return new Promise(hasCome);
      };
    });
  }
}

function visitOf(accountId: string): AccountVisit {
  const visit = new AccountVisit(CustomerAccountScope.whichAccount(accountId, 'harbour'));
  AccountVisit.current.next(visit);
  return visit;
}
