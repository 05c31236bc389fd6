/*
 * Checks what becomes of a camera photo when the page is killed before it has the picture. take()
 * begins one for a private conversation, killThePage() ends that page and lets the work be taken
 * up again, and the tests compare the words shown with the requests that went to 'send'. The
 * camera is mocked on both sides: takePhoto answers the page that asked, and takeKept hands over
 * what the phone still holds.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { cameraChannel } from '../../host/channels/cameraChannel.ts';
import '../../ui/texts/homeTexts.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ChatThread } from '../thread/ChatThread.ts';
import { PhotoUnderWay } from './PhotoUnderWay.ts';

let account: AccountInTest;
let said: string[];
const photo = new File([Uint8Array.of(0xff, 0xd8)], 'hut.jpg', { type: 'image/jpeg' });
const noneWasSent = 'No photo was sent from the camera. If you took one, take it again.';
const sent = () => account.asked.filter(({ path }) => path === 'send').map(({ body }) => body);

beforeEach(async () => {
  account = await AccountInTest.start();
  account.answer = () => answerWith({ id: 7 });
  said = [];
  vi.spyOn(AppNotifications.instance, 'show').mockImplementation((words) => void said.push(words));
});

function take(): Promise<File | null> {
  const conversation = { scope: 'private', peer: 2 } as const;
  const thread = new ChatThread(account.visit, { conversation, mayRead: true, openPerson() {} });
  return PhotoUnderWay.take(thread);
}

it.each<[string, File | null, string, number]>([
  ['goes where it was taken for', photo, 'The photo that you took is being sent.', 1],
  ['is missed where the phone has none', null, noneWasSent, 0],
])('a photo behind which the phone killed the page %s', async (_what, kept, words, times) => {
  // A promise that never settles keeps take() from reaching its finally block, so the note of the
  // unfinished photo survives the page.
  vi.spyOn(cameraChannel, 'takePhoto').mockReturnValue(new Promise(() => {}));
  vi.spyOn(cameraChannel, 'takeKept').mockResolvedValueOnce(kept).mockResolvedValue(null);
  void take();
  await account.killThePage();
  await vi.waitFor(() => expect(said).toEqual([words]));
  await vi.waitFor(() => expect(sent()).toHaveLength(times));
  for (const body of sent()) expect(body).toMatchObject({ scope: 'private', recipient_user_id: '2' });
});

it('a photo that comes back too late to be sent is not said to be missing, also when that page is killed, too', async () => {
  // Only Date is faked, so that the photo can grow old while real timers go on running.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(cameraChannel, 'takePhoto').mockReturnValue(new Promise(() => {}));
  vi.spyOn(cameraChannel, 'takeKept').mockResolvedValueOnce(photo).mockResolvedValue(null);
  void take();
  vi.setSystemTime(Date.now() + 900_000);
  // The first warning is never read, so the second kill brings it again: one line in the first
  // round, two in the second.
  for (const times of [1, 2]) {
    await account.killThePage();
    await vi.waitFor(() => expect(said).toEqual(Array(times).fill(noneWasSent)));
  }
  expect(sent()).toEqual([]);
});

it('asks the phone for none where the page has got it', async () => {
  // Once takePhoto has settled, take() drops its note, and the next page finds nothing to ask the
  // phone for.
  vi.spyOn(cameraChannel, 'takePhoto').mockResolvedValue(photo);
  const takeKept = vi.spyOn(cameraChannel, 'takeKept');
  expect(await take()).toBe(photo);
  await account.killThePage();
  expect([takeKept.mock.calls, said]).toEqual([[], []]);
});

it('tells of each that the phone has not kept, until that was read', async () => {
  const cards = AppNotifications.instance;
  // The spy from beforeEach would swallow the cards, and this test needs real ones that can be
  // removed.
  vi.mocked(cards.show).mockRestore();
  onTestFinished(cards.hostIsPresent());
  vi.spyOn(cameraChannel, 'takePhoto').mockReturnValue(new Promise(() => {}));
  const takeKept = vi.spyOn(cameraChannel, 'takeKept').mockResolvedValue(null);
  void take();
  void take();
  await account.killThePage();
  await vi.waitFor(() => expect(cards.showing.value).toHaveLength(2));
  // Removing a card counts as reading it. Both notes are then gone, so the second kill adds no
  // call to the two of the first.
  for (const { id } of cards.showing.value) cards.remove(id);
  await account.killThePage();
  expect(takeKept).toHaveBeenCalledTimes(2);
});
