import axios from 'axios';
import { createMemoryRouter } from 'react-router';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../account/AccountInTest.fixture.ts';
import { AMinuteOfTheirVoice } from '../chat/AMinuteOfTheirVoice.ts';
import { Outbox } from '../chat/outbox/Outbox.ts';
import { WaitingToSend } from '../chat/WaitingToSend.ts';
import { askForHelp } from '../conversation/help/askForHelp.tsx';
// Loaded only when needed, it would come later in the first life than in all others.
import '../conversation/help/goOnAskingForHelp.ts';
import { conversation } from '../conversation/start.ts';
import { LocationInTest } from '../host/LocationInTest.fixture.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { answering } from '../network/answering.fixture.ts';
import { askQuestion } from '../ui/elements/askQuestion.tsx';
import { Pages } from '../ui/pages/Pages.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { anyBy, seeds } from './anyBy.fixture.ts';

/**
 * Random lives of two people on one phone, who write and call for help while the phone kills the page, the line breaks and
 * answers get lost.
 */
const steps = 40;

vi.mock('../ui/elements/askQuestion.tsx');

const conversations = [
  { scope: 'private', peer: 2 },
  { scope: 'group', groupId: 5 },
] as const satisfies ConversationId[];
type Line = 'fine' | 'slow' | 'failsSlowly' | 'answersGetLost' | 'down' | 'silent' | 'silentBehindIt';
interface Arrived {
  readonly who: string;
  readonly scope: string;
  readonly key: string;
  readonly text: string;
}

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
const never = () => new Promise<never>(() => {});

beforeEach(() => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
});

async function live(seed: number): Promise<string[]> {
  const any = anyBy(seed);
  const account = await AccountInTest.start();
  const told = [`Life ${seed}`];
  const arrived: Arrived[] = [];
  const written: Omit<Arrived, 'key'>[] = [];
  let line: Line = 'fine';
  let isDying = false;
  let callsForHelp = 0;
  let doubts = 0;

  axios.defaults.adapter = answering(async ({ url = '', data }) => {
    if (!url.includes('/chat/send') || line === 'down') return { fails: 'ERR_NETWORK' };
    const now = line;
    if (isDying || now === 'silent') return never();
    if (now === 'failsSlowly') {
      await pause(any([0, 1, 3, 10]));
      return { fails: 'ERR_NETWORK' };
    }
    const { session_token, scope, client_key: key, kind, body } = JSON.parse(data);
    const message = { who: session_token, scope, key, text: kind === 'sos' ? 'Help' : body };
    const isNew = !arrived.some((one) => one.who === message.who && one.key === key);
    told.push(`  ${isNew ? 'arrives' : 'comes again'}: ${message.text} (${now})`);
    if (isNew) arrived.push(message);
    if (now === 'slow') await pause(2.5);
    if (now === 'silentBehindIt') return never();
    return now === 'answersGetLost' ? { fails: 'ECONNABORTED' } : answerWith({ id: arrived.length });
  });
  Pages.follow(createMemoryRouter([{ path: '*' }]));
  new LocationInTest().now = { latitude: 47, longitude: 11 };
  vi.mocked(askQuestion).mockImplementation(async ({ title }) => {
    const isSure = title === 'Ask for help?';
    if (isSure) callsForHelp += 1;
    // Nobody reads what a killed page still says.
    else if (!isDying) doubts += 1;
    return isSure;
  });
  vi.spyOn(AppNotifications.instance, 'critical').mockImplementation((words, _key, options) => {
    const callsKept = () => account.store.keys().filter((key) => key.startsWith('unfinished_help_')).length;
    const before = callsKept();
    options?.news?.wasSeen?.();
    // One card speaks of all calls that were cut off.
    if (words.startsWith('Perhaps nobody')) doubts += before - callsKept();
  });
  vi.spyOn(AMinuteOfTheirVoice.prototype, 'begin').mockImplementation(async function (
    this: AMinuteOfTheirVoice,
  ) {
    setTimeout(() => this.outcome.next('sent'), 61_000);
    return true;
  });

  async function kill() {
    isDying = true;
    await account.killThePage();
    isDying = false;
    await pass(0.01);
  }
  /** The browser drops what a closing page writes while another write is under way. */
  function whatIsStored() {
    const { store } = account;
    const stored = new Map(store.keys().map((key) => [key, store.getStringValue(key)]));
    return () => {
      for (const key of store.keys()) if (!stored.has(key)) void store.removeKey(key);
      for (const [key, value] of stored) if (value !== null) void store.setStringValue(key, value);
    };
  }
  /** Whoever comes waits for two seconds at most. The clock stands still again once they are let in. */
  async function makeWay() {
    let isDone = false;
    void Promise.resolve(conversation.makingWay?.unsentWords?.()).then(() => {
      isDone = true;
    });
    for (let tenth = 0; tenth < 20 && !isDone; tenth++) await pass(0.1);
  }
  async function becomes(who: string) {
    await account.switchTo(who);
    await kill();
  }
  const acts = {
    async write() {
      const where = any(conversations);
      const text = `${written.length + 1}`;
      written.push({ who: `cvses_${account.visit.accountId}`, scope: where.scope, text });
      const words = { text, reply: null, isPrepared: false, writtenAfter: 0 };
      void Outbox.of(account.visit, where).send(words);
      await pass(any([0, 0.1, 1]));
    },
    async callForHelp() {
      void askForHelp(any(conversations));
      await pass(any([0, 1, 10]));
    },
    wait: () => pass(any([1, 4, 8, 660])),
    async theLineChanges() {
      line = any(['fine', 'slow', 'failsSlowly', 'answersGetLost', 'down']);
    },
    async thePageIsKilled() {
      line = any([line, 'silent', 'silentBehindIt']);
      const putAway = any([null, 'hidden', 'detached'] as const);
      const shell = { store: account.store, running: account.running, attempt: vi.fn() };
      const dropWhatItWrites = any([null, whatIsStored()]);
      if (putAway) void conversation.wentAway?.unsentWords?.(shell, putAway);
      await pass(dropWhatItWrites ? 0 : any([0, 0.1]));
      dropWhatItWrites?.();
      await kill();
      line = 'fine';
    },
    async theOtherIsNotLetIn() {
      await makeWay();
    },
    async theOtherTakesThePhone() {
      await makeWay();
      await becomes(account.visit.accountId === 'ada' ? 'ben' : 'ada');
    },
  };
  const often = ['write', 'write', 'write', 'write', 'write', 'theLineChanges', 'thePageIsKilled'] as const;
  for (let step = 0; step < steps; step++) {
    const act = any([
      ...often,
      'callForHelp',
      'wait',
      'theOtherIsNotLetIn',
      'theOtherTakesThePhone',
    ] as const);
    told.push(`${account.visit.accountId}: ${act}`);
    await acts[act]();
  }
  line = 'fine';
  for (const who of ['ada', 'ben', 'ada', 'ben']) {
    await becomes(who);
    await WaitingToSend.of(account.visit).flush();
    await pass(100);
  }

  const wrong: string[] = [];
  for (const who of ['cvses_ada', 'cvses_ben'])
    for (const { scope } of conversations) {
      const isTheirs = (one: Omit<Arrived, 'key'>) =>
        one.who === who && one.scope === scope && one.text !== 'Help';
      const [meant, came] = [written, arrived].map((all) => all.filter(isTheirs).map(({ text }) => text));
      // What was written quickly may have come as one message.
      if (meant?.join() !== came?.join().replaceAll('\n', ','))
        wrong.push(`${who} wrote ${meant} to ${scope}, and it came as ${came}.`);
    }
  const calls = arrived.filter(({ text }) => text === 'Help').length;
  if (calls > callsForHelp || calls + doubts < callsForHelp)
    wrong.push(`Of ${callsForHelp} calls for help ${calls} arrived, and ${doubts} were doubted.`);
  const left = account.store.keys().filter((key) => /^(chat_unsent|unfinished)_/.test(key));
  if (left.length > 0) wrong.push(`Stored for good: ${left}`);
  return wrong.length > 0 ? [...told, ...wrong] : [];
}

const pause = (seconds: number) => new Promise((resolve) => setTimeout(resolve, seconds * 1000));

it.each(seeds(25))(
  'what is pressed arrives once, in its order and in the right name, whatever kills the page (life %i)',
  async (seed) => expect((await live(seed)).join('\n')).toBe(''),
);
