/*
 * Seats Amara in a real browser window while Jonas sends what is out of range, oversized or far
 * too much: over a socket of his own, by an upload, or as messages written straight into the
 * server's chat. The tests then look at both ends. The page has to stay responsive and show what
 * matters, and where talking is at stake, room `11` on the server has to name Amara as its
 * speaker. Mei joins where an ordinary message has to get through the noise.
 */
import sharp from 'sharp';
import { beforeAll, expect, it, onTestFinished } from 'vitest';
import { AppInTest } from '../server/account/AppInTest.fixture.ts';
import { writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { openConversation } from './chatting.ts';
import { eventually, openTab, sees } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, talkButton } from './talking.ts';

/** Whoever has an account can write to the server with a program of their own, which sends what the app never would. */
const here = practice();

let hugePicture: Buffer<ArrayBuffer>;
beforeAll(async () => {
  // These are 256 million pixels, about a gigabyte once decoded at four bytes each. A single
  // colour and a palette keep the file itself under 400,000 bytes, so its length doesn't give it
  // away.
  const create = { width: 16_000, height: 16_000, channels: 3, background: 'navy' } as const;
  hugePicture = Buffer.from(
    await sharp({ create, limitInputPixels: false }).png({ palette: true }).toBuffer(),
  );
  expect(hugePicture.length).toBeLessThan(400_000);
});

/** Jonas, under a name that he has typed. */
async function jonasAs(name: string): Promise<MemberInTest> {
  const jonas = await MemberInTest.connect(here.server, 'jonas');
  // Registered before the join, so the socket is closed even if joining fails.
  onTestFinished(() => void jonas.socket.disconnect());
  await jonas.ask('ptt-join-request', { name });
  await jonas.hears('joined-room', 30_000);
  return jonas;
}

const speaker = () => here.server.signaling.rooms.get('11')?.talk?.member.person.handle;

it('a call for help with a place that can’t be is shown without one, and the channel goes on', async () => {
  const page = await here.newWindow();
  await comeOnTheChannel(page, here.server, 'amara');
  const jonas = await jonasAs('Jonas');
  // 1e300 is finite and survives JSON, though a longitude ends at 180. The latitude is in order,
  // so one bad half has to be enough to leave the place out.
  await jonas.ask('ptt-start-sos', { location: { latitude: 54, longitude: 1e300 }, request_id: 'a' });
  const alarm = page.getByTestId('ptt-emergency');
  await alarm.waitFor();
  await jonas.ask('send-my-location', { location: { latitude: 1e15, longitude: 10 } });
  // The first round looks at the page that saw the alarm arrive, the second at a freshly loaded
  // one, which has to show it again.
  for (const isAnew of [false, true]) {
    if (isAnew) await page.reload();
    await alarm.waitFor();
    // Where the map hung, it did within three seconds.
    await page.waitForTimeout(3000);
    // A page whose main thread hangs can't answer at all, so what counts here is that an answer
    // comes.
    expect(await page.evaluate(() => document.title)).toBe('Corvane');
  }
  await jonas.ask('ptt-end-sos', { request_id: 'a' });
  await alarm.waitFor({ state: 'hidden' });
  await talkButton(page).waitFor();
  const lift = await hold(page);
  await eventually(speaker).toBe('amara');
  await lift();
});

it('a face that would take a gigabyte is not drawn, and costs nobody their channel', async () => {
  const { server } = here;
  const stranger = new AppInTest(server);
  await stranger.signIn('jonas');
  const picture = new FormData();
  picture.append('avatar', new File([hugePicture], 'me.png', { type: 'image/png' }));
  // The server has to accept the picture, or the page would have nothing to cope with.
  expect((await stranger.ask('/profile/avatar', picture)).status).toBe(200);

  const page = await here.newWindow();
  const { id } = personCalled(server.organisation, 'jonas');
  // The wait begins before the page joins, because a response that came before it would be missed.
  const fetched = page.waitForResponse((answer) => answer.url().includes(`/profile/avatar/${id}?`));
  await comeOnTheChannel(page, server, 'amara');
  await openTab(page, 'Users');
  await page.getByRole('tab', { name: /^Branch/ }).click();
  await fetched;
  await page.waitForTimeout(1000);
  // `naturalWidth` doesn't depend on the size in the layout, so a huge picture shown as a small
  // face would still be found.
  const widths = () =>
    page.locator('img').evaluateAll((all) => all.map((one) => Reflect.get(one, 'naturalWidth')));
  expect(await widths()).not.toContain(16_000);
  await openTab(page, 'Talk');
  await sees(page, 'Nobody is speaking.');
});

it('a conversation full of letters that take long to draw opens on a slow phone', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await comeOnTheChannel(page, server, 'amara');
  for (let count = 0; count < 80; count++) writes(server, 'jonas', 'team', 'ﷺ '.repeat(1999));
  const devTools = await page.context().newCDPSession(page);
  // Slowed down six times only after joining and writing, so that the limit below applies to
  // opening the conversation.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 6 });
  await openConversation(page, 'Team chat');
  // It stood still for half a minute.
  await page.getByTestId('chat-thread').locator('bdi').last().waitFor({ timeout: 20_000 });
});

it('a conversation full of links draws those near the screen, and the others when they are reached', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await comeOnTheChannel(page, server, 'amara');
  for (let count = 0; count < 80; count++)
    writes(server, 'jonas', 'team', 'https://x.example/a?b=c '.repeat(150));
  await openConversation(page, 'Team chat');
  const rows = page.getByTestId('chat-messages').getByRole('article');
  // Without this wait, a count of 0 taken before anything is drawn would pass. At 150 links a
  // message, fewer than 300 is less than two messages' worth.
  await rows.last().locator('a').first().waitFor();
  // All 2,400 would stop a slow phone for more than a second.
  expect(await rows.locator('a').count()).toBeLessThan(300);
  await rows.first().scrollIntoViewIfNeeded();
  await rows.first().locator('a').first().waitFor();
});

it('nobody speaks under another’s name, or keeps a colleague’s message from the screen', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  // Ranks are set before anybody joins. The larger number wins: with 9 against 1, Jonas takes the
  // channel while Amara still holds the button.
  Object.assign(personCalled(server.organisation, 'amara'), { rank: 1, team: null });
  Object.assign(personCalled(server.organisation, 'jonas'), { rank: 9, team: null });
  await comeOnTheChannel(page, server, 'amara');
  const jonas = await jonasAs('Control Room');
  const lift = await hold(page);
  await eventually(speaker).toBe('amara');
  await jonas.ask('user-pushed-ptt-button', { request_id: '1' });
  // The text has to begin with the name of the account, although Jonas joined as `Control Room`.
  await sees(page, /^Jonas.* took over the channel\. They rank higher than you\.$/);
  await eventually(() => host.talkService.notice?.content).toMatch(/^Jonas.* is talking\.$/);
  await lift();
  await jonas.ask('user-released-ptt-button', { request_id: '1' });

  let count = 0;
  // The count makes each text a new one, so they can't be taken for repeats. At one every 400 ms,
  // about twenty are sent before Mei joins, and they go on until the test ends.
  const chatter = setInterval(
    () => jonas.socket.emit('ptt-message', { message: `This failed ${count++}` }),
    400,
  );
  onTestFinished(() => clearInterval(chatter));
  await page.waitForTimeout(8000);
  const mei = await MemberInTest.join(server, 'mei');
  onTestFinished(() => void mei.socket.disconnect());
  await mei.ask('ptt-message', { message: 'Avalanche on the north face' });
  await page.getByText(/Avalanche on the north face/).waitFor({ timeout: 12_000 });
  expect(await page.getByText(/Control Room/).count()).toBe(0);
});

it('a program that floods the channel takes nobody off it, on a slow phone either', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await comeOnTheChannel(page, server, 'amara');
  const jonas = await jonasAs('Jonas');
  await jonas.speak();
  const mei = await MemberInTest.join(server, 'mei');
  onTestFinished(() => void mei.socket.disconnect());
  // The empty array drops everybody but Amara. A new connection would have a new socket id, so an
  // equal list at the end shows that she was not cut off and brought back.
  const linesOfAmara = () =>
    [...(server.signaling.rooms.get('11')?.members.values() ?? [])].flatMap(({ person, socket }) =>
      person.handle === 'amara' ? socket.id : [],
    );
  const before = linesOfAmara();
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 6 });

  let count = 0;
  // Six events every 15 ms come to about 400 a second. The hand goes up and down in turn, so each
  // status is a change.
  const flood = setInterval(() => {
    const request_id = `${count++}`;
    const [target] = before;
    jonas.socket.emit('user-pushed-ptt-button', { request_id });
    jonas.socket.emit('ptt-reaction', { reaction: 'like' });
    jonas.socket.emit('ptt-hand-status', { status: count % 2 === 0 });
    jonas.socket.emit('user-released-ptt-button', { request_id });
    jonas.socket.emit('ptt-whispering', { target });
    jonas.socket.emit('ptt-end-whispering', {});
  }, 15);
  onTestFinished(() => clearInterval(flood));
  await page.waitForTimeout(8000);
  // The flood goes on until both tabs have been opened, so the message, the alarm and the
  // navigation all have to get through it.
  await mei.ask('ptt-message', { message: 'Avalanche on the north face' });
  await page.getByText(/Avalanche on the north face/).waitFor({ timeout: 12_000 });
  await mei.ask('ptt-start-sos', { request_id: 'a' });
  await page.getByTestId('ptt-emergency').waitFor({ timeout: 12_000 });
  await mei.ask('ptt-end-sos', { request_id: 'a' });
  await openTab(page, 'Users');
  await page.getByRole('tab', { name: /^Branch/ }).click({ timeout: 12_000 });
  await openTab(page, 'Talk');
  // Stopped before Amara's turn, so that the channel falls quiet and her press doesn't compete
  // with those of Jonas.
  clearInterval(flood);

  await sees(page, 'Nobody is speaking.');
  const lift = await hold(page);
  await eventually(speaker).toBe('amara');
  await lift();
  expect(linesOfAmara()).toEqual(before);
});
