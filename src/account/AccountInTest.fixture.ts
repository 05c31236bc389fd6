import axios from 'axios';
import { onTestFinished } from 'vitest';
import { answering, type FakeAnswer } from '../network/answering.fixture.ts';
import { getIt } from '../services.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { signedInPrefs, trustServer } from './signedInPrefs.fixture.ts';
import { AccountVisit } from './visit/AccountVisit.ts';

export const answerWith = (data: object): FakeAnswer => ({ data: { ok: true, data } });
export const noNetwork: FakeAnswer = { fails: 'ERR_NETWORK' };

/** For tests: Ada is signed in, on a server that answers what the test wants. It ends with the test. */
export class AccountInTest {
  static async start(): Promise<AccountInTest> {
    const store = await signedInPrefs();
    await trustServer(store, 'harbour', 365 * 86_400_000);
    getIt.lazySingleton(SharedPrefsStorageService, () => store);
    const account = new AccountInTest(store);
    const { adapter } = axios.defaults;
    axios.defaults.adapter = answering(({ url = '', data }) => {
      const path = url.replace('/chat/', '');
      const body = data instanceof FormData ? Object.fromEntries(data) : JSON.parse(data ?? '{}');
      account.asked.push({ path, body });
      return account.answer(path);
    });
    onTestFinished(() => {
      account.visit.end();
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

  private constructor(store: SharedPrefsStorageService) {
    this.store = store;
    this.visit = visitOf('ada');
  }

  async switchTo(accountId: string): Promise<void> {
    this.visit.end();
    await CustomerAccountScope.setActiveAccountForServer(this.store, accountId, 'harbour');
    await this.store.setSecureStringValue('api_token', `cvses_${accountId}`);
    this.visit = visitOf(accountId);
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
