/*
 * Tests what reportOrBlock sends, in which order, and what the person is told when it fails or the
 * page is killed. The server is played by a function that fails, answers on demand or never
 * answers, which lets a test stop between two steps.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith, noNetwork } from '../account/AccountInTest.fixture.ts';
import { LivePlaceKeeper } from '../chat/LivePlaceKeeper.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { reportOrBlock } from './reportOrBlock.ts';

const jonas = { userId: 12, displayName: 'Jonas', canBlock: true, blockRefusedBecause: 'neither' } as const;

it('names each colleague who could not be blocked, since that may be read hours later', async () => {
  const toasts = AppNotifications.instance;
  onTestFinished(toasts.hostIsPresent());
  const account = await AccountInTest.start();
  account.answer = () => noNetwork;
  // Jonas fails twice and Mei once in between. Repeats are counted per person, so two toasts
  // remain, with counts 2 and 1.
  for (const person of [jonas, { ...jonas, userId: 3, displayName: 'Mei' }, jonas])
    await reportOrBlock(person, { action: 'block', reason: '', note: '' });
  expect(toasts.showing.value.map(({ title, repeatCount }) => [title, repeatCount.value])).toEqual([
    ['Jonas', 2],
    ['Mei', 1],
  ]);
  toasts.clear();
});

it('lets nobody who is reported and blocked go on following while the report is on its way', async () => {
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
  const chat = await AccountInTest.start();
  const places = LivePlaceKeeper.of(chat.visit);
  places.sent(places.begin({ scope: 'private', peer: 12 }, 900, 'a'), 1);
  // Holds each request open under its path until the test calls the stored function.
  const answers = new Map<string, () => void>();
  chat.answer = (path) => new Promise((answer) => answers.set(path, () => answer(answerWith({}))));
  const done = reportOrBlock(jonas, { action: 'blockAndReport', reason: 'threat', note: '' });
  // The exact list shows that the report does not wait for the stop to be answered, and that the
  // block has not been sent yet.
  await vi.waitFor(() => expect([...answers.keys()]).toEqual(['live-location/stop', '/reports']));
  expect(places.running).toEqual([]);
  answers.get('/reports')?.();
  // The stored function returns undefined, so the expect runs on every try and fails until 'block'
  // has been asked for.
  await vi.waitFor(() => answers.get('block')?.() ?? expect(answers.has('block')).toBe(true));
  expect(await done).toBe(true);
});

it.each([
  ['blockAndReport', ['the block on a colleague', 'your report']],
  ['block', ['the block on a colleague']],
  ['report', ['your report']],
] as const)('names all that %s was to do, if the page is killed first', async (action, things) => {
  const show = vi.spyOn(AppNotifications.instance, 'show').mockImplementation(() => {});
  const account = await AccountInTest.start();
  account.answer = () => new Promise(() => {});
  void reportOrBlock(jonas, { action, reason: 'threat', note: '' });
  // Drops whatever was said before, so that only the words caused by the killed page are counted.
  show.mockClear();
  await account.killThePage();
  const said = show.mock.calls.map(([words]) => /^This may not have arrived: (.*)\.$/.exec(words)?.[1]);
  // A message may name several things, parted by commas. They are sorted within each message, so
  // the order in which it names the block and the report does not matter.
  expect(said.flatMap((words) => words?.split(', ').sort() ?? [])).toEqual(things);
});
