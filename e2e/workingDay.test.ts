import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { beside } from '../server/map/positions.ts';
import { sendFile } from './attaching.ts';
import { clock, slide, status } from './calling.ts';
import { composer, desktop, leaveConversation, message, openConversation, use, write } from './chatting.ts';
import type { PracticeHost } from './host/PracticeHost.ts';
import { countWatches } from './locating.ts';
import { notes, speak } from './recording.ts';
import { countSound, hearsMore, listen, openMicrophones } from './sound.ts';
import { chooseToHear, waitingIn } from './speaking.ts';
import { eventually, isIn, openAccount, openTab, press, signIn, signOut } from './steps.ts';
import { accountInForce, everythingKeptBy } from './storedBy.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';

const here = practice();

const hut = { latitude: 54.6, longitude: -3.13 };
const plan = { name: 'plan.pdf', mimeType: 'application/pdf', buffer: Buffer.alloc(300_000, 'plan') };

const room = () => here.server.signaling.roomFor('11');
const onTheChannel = () => [...room().members.values()].map(({ person }) => person.handle).sort();

async function comeToWork(page: Page, handle: string): Promise<void> {
  page.setDefaultTimeout(90_000);
  // A phone that is too busy to say that it allows everything is asked for it once.
  await page.addLocatorHandler(page.getByRole('button', { name: 'Not now' }), (later) => later.click());
  await countSound(page);
  await comeOnTheChannel(page, here.server, handle);
}

async function talks(speaker: Page, ...listeners: Page[]): Promise<void> {
  const letGo = await hold(speaker);
  await Promise.all(listeners.map(hearsMore));
  await letGo();
  await eventually(() => room().talk).toBeNull();
}

/** Gives those that are on their way. */
function watchUploads(page: Page): Set<unknown> {
  const running = new Set<unknown>();
  page.on('request', (one) => one.url().endsWith('/chat/send') && running.add(one));
  for (const end of ['requestfinished', 'requestfailed'] as const)
    page.on(end as 'requestfinished', (one) => running.delete(one));
  return running;
}

const runsOn = ({ ringer, callService, talkService, voiceService, speech, notifications }: PracticeHost) => ({
  ring: ringer.tone,
  call: callService.notice,
  channel: talkService.notice,
  voiceNote: voiceService.state.playing,
  reading: speech.isSpeaking,
  notices: notifications.shown,
});
const nothing = { ring: null, call: null, channel: null, voiceNote: false, reading: false, notices: [] };

it('three people get through a working day, and nothing of it is left running', async () => {
  const { server } = here;
  writes(server, 'mei', { to: 'jonas' }, 'Ring me when you can');
  const [{ page: amara, host: amarasPhone }, { page: mei, host: meisPhone }, jonas] = await Promise.all([
    here.newPhone({ geolocation: hut }),
    here.newPhone({ geolocation: beside(hut, 138.4, 0) }),
    here.newWindow({ ...desktop, permissions: ['microphone', 'geolocation'], geolocation: hut }),
  ]);
  const everybody = [amara, mei, jonas];
  const watches = await Promise.all(everybody.map(countWatches));
  const uploads = everybody.map(watchUploads);
  const inAllWindows = (count: (page: Page) => Promise<number>) =>
    eventually(() => Promise.all(everybody.map(count)));
  await Promise.all([comeToWork(amara, 'amara'), comeToWork(mei, 'mei'), comeToWork(jonas, 'jonas')]);
  await talks(jonas, amara, mei);

  // What Jonas writes while Amara talks is read to Mei between this talk and the next.
  await chooseToHear(mei, 'channel');
  for (const page of [jonas, mei]) {
    await openConversation(page, 'Channel chat');
    await message(page, 'Well done.').waitFor();
  }
  const letGo = await hold(amara);
  await hearsMore(mei);
  await write(jonas, 'Soup at noon');
  await eventually(() => waitingIn(mei)).toBe(1);
  expect(meisPhone.speech.said).toEqual([]);
  await letGo();
  await eventually(() => meisPhone.speech.said).toMatchObject([{ text: 'Jonas Lindqvist: Soup at noon' }]);
  await talks(amara, jonas, mei);

  // Amara's network is slow, and gone for a minute when part of her file is out.
  await openConversation(amara, 'Channel chat');
  const devTools = await amara.context().newCDPSession(amara);
  const slow = { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 30_000 };
  await devTools.send('Network.emulateNetworkConditions', slow);
  await sendFile(amara, plan);
  await amara.getByRole('button', { name: /^Stop the upload [1-9]\d?%/ }).waitFor();
  server.breakOffUploads();
  await devTools.detach();
  await amara.context().setOffline(true);
  const aMinute = wait(60_000);

  // Meanwhile a call takes the others' voices from the channel, and gives them back.
  await leaveConversation(jonas);
  await openConversation(jonas, 'Mei Chen');
  await jonas.getByTestId('chat-call').click();
  await jonas.getByRole('dialog', { name: 'Call Mei Chen?' }).getByRole('button', { name: 'Call' }).click();
  await press(jonas, 'Leave and call');
  await status(mei, 'Incoming call');
  await slide(mei, 120);
  await press(mei, 'Take the call');
  await Promise.all([status(jonas, clock), status(mei, clock), hearsMore(jonas), hearsMore(mei)]);
  await eventually(onTheChannel).toEqual([]);
  await press(mei, 'End');
  await Promise.all([press(jonas, 'Rejoin'), press(mei, 'Rejoin')]);

  await aMinute;
  await amara.context().setOffline(false);
  await amara.getByTestId('chat-upload-retry').click();
  await amara.getByTestId('chat-uploading-bubble').waitFor({ state: 'detached' });
  const files = messagesOf(server, 'jonas', { channel: '11' }).flatMap((one) => uploadOf(one)?.name ?? []);
  expect(files).toEqual([plan.name]);
  await eventually(onTheChannel).toEqual(['amara', 'jonas', 'mei']);
  await openTab(mei, 'Talk');
  await talks(mei, amara, jonas);

  await leaveConversation(jonas);
  await openConversation(jonas, 'Channel chat');
  await (await speak(amara, /^0:0[2-9]$/)).letGo();
  await notes(jonas).waitFor();
  const loudest = await listen(jonas);
  await use(notes(jonas).getByRole('button', { name: 'Play' }));
  await eventually(loudest).toBeGreaterThan(0.1);
  await leaveConversation(amara);

  await meisPhone.talkService.press('sosHotkey');
  await mei.getByRole('heading', { name: 'Speak Now' }).waitFor();
  await Promise.all(
    [amara, jonas].map(async (page) => {
      await hearsMore(page);
      await openTab(page, 'Map');
      await page.getByTestId('own-position').waitFor();
      await press(page, 'Go to where I am');
      await page.getByRole('button', { name: 'Mei Chen, SOS' }).waitFor();
    }),
  );
  await press(mei, 'End SOS');
  await eventually(() => room().alerts.size).toBe(0);

  // Leila has the night shift, on Amara's phone.
  writes(server, 'jonas', { to: 'leila' }, 'Have a quiet night');
  await openConversation(amara, 'Jonas Lindqvist');
  await message(amara, 'Good work up there today.').waitFor();
  await composer(amara).fill('See you at the hut');
  await leaveConversation(amara);
  const { scope } = await accountInForce(amara);
  const whereTheDraftIs = async () =>
    (await everythingKeptBy(amara)).filter((text) => text.includes('See you at the hut'));
  await eventually(whereTheDraftIs).toEqual([expect.stringContaining(scope)]);
  await openAccount(amara);
  await press(amara, 'Add account');
  await press(amara, 'Go on');
  await signIn(amara, 'leila');
  await isIn(amara, 'Leila Haddad');
  expect([await openMicrophones(amara), await watches[0]?.(), runsOn(amarasPhone)]).toEqual([0, 0, nothing]);
  await openConversation(amara, 'Jonas Lindqvist');
  await message(amara, 'Have a quiet night').waitFor();
  expect(await composer(amara).inputValue()).toBe('');
  expect(await amara.getByText('Good work up there today.').count()).toBe(0);
  // Amara finds it again.
  expect(await whereTheDraftIs()).toEqual([expect.stringContaining(scope)]);
  await leaveConversation(amara);

  for (const page of [mei, jonas]) {
    await openTab(page, 'Talk');
    await press(page, 'Disconnect');
  }
  await inAllWindows(openMicrophones).toEqual([0, 0, 0]);
  expect([runsOn(amarasPhone), runsOn(meisPhone)]).toEqual([nothing, nothing]);
  await Promise.all(everybody.map(signOut));
  await isIn(amara, 'Amara Okafor');
  await openConversation(amara, 'Jonas Lindqvist');
  await message(amara, 'Good work up there today.').waitFor();
  expect(await amara.getByText('Have a quiet night').count()).toBe(0);
  await leaveConversation(amara);
  await signOut(amara);
  await eventually(() => server.organisation.sessions).toEqual([]);
  await eventually(() => Promise.all(watches.map((count) => count()))).toEqual([0, 0, 0]);
  await inAllWindows(openMicrophones).toEqual([0, 0, 0]);
  expect([runsOn(amarasPhone), runsOn(meisPhone)]).toEqual([nothing, nothing]);
  expect(uploads.map(({ size }) => size)).toEqual([0, 0, 0]);
  expect([...server.signaling.rooms.values()].filter(({ members }) => members.size > 0)).toEqual([]);
  expect(server.organisation.calls.all.filter(({ end }) => !end)).toEqual([]);
}, 600_000);
