/*
 * Follows voice notes from the recording finger to the listener, against a practice server whose
 * conversations are emptied before each test. Two windows check the recorded file and its playing,
 * another checks how playing yields to live speech, and a phone window checks that a broken-off
 * recording is never sent. The last test replaces the page's own playing by the phone's player and
 * reads that player's state directly. Playback is mostly watched through the voice line, which
 * stays on the page after the conversation is left.
 */
import type { Locator, Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { sendsVoiceNote } from '../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations, messagesOf, removes } from '../server/chat/verbs.fixture.ts';
import { desktop, leaveConversation, openConversation, touchPhone, use } from './chatting.ts';
import { notes, speak } from './recording.ts';
import { countSound, listen, openMicrophones } from './sound.ts';
import { arriveAt, eventually, openTab, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();
beforeEach(() => emptyAllConversations(here.server));

const button = (within: Page | Locator, name: string) => within.getByRole('button', { name, exact: true });
const line = (page: Page) => page.getByTestId('voice-line');
/**
 * Reads the server's own record, not the page, so it shows what really arrived.
 */
const inTheTeamChat = () => messagesOf(here.server, 'amara', 'team');

async function comeToTheTeamChat(page: Page, handle: string): Promise<void> {
  await countSound(page);
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await openConversation(page, 'Team chat');
}

it('carries a voice from a finger to an ear, and plays on through the notes while tabs change', async () => {
  const [phone, pc] = await Promise.all([here.newWindow(touchPhone), here.newWindow(desktop)]);
  await Promise.all([comeToTheTeamChat(phone, 'amara'), comeToTheTeamChat(pc, 'jonas')]);

  // The finger stays down until the timer shows two to nine seconds; only letting go sends the
  // note.
  await (await speak(phone, /^0:0[2-9]$/)).letGo();
  await eventually(inTheTeamChat).toHaveLength(1);
  expect(await openMicrophones(phone)).toBe(0);
  const sent = inTheTeamChat().map(uploadOf)[0] ?? expect.fail('No file came.');
  // The loudness picture is 56 digits, one digit for each bar's level.
  expect(sent.levels).toMatch(/^\d{56}$/);
  expect(sent.bytes.includes('mp4a')).toBe(true);
  // The file is decoded in the other window, because AudioContext belongs to the browser. The
  // bytes travel there as a plain list of numbers and become a buffer again on arrival.
  const seconds = await pc.evaluate(
    async (bytes) => (await new AudioContext().decodeAudioData(new Uint8Array(bytes).buffer)).duration,
    [...sent.bytes],
  );
  // The decoded sound may fall short of the stated length by less than 300 ms: a note said to last
  // 2500 ms must decode to more than 2200.
  expect(seconds * 1000).toBeGreaterThan(sent.durationMs - 300);

  // Listening begins before Play, so the loudest moment is not missed.
  const loudest = await listen(pc);
  await use(button(notes(pc), 'Play'));
  await eventually(loudest).toBeGreaterThan(0.1);

  await sendsVoiceNote(here.server, 'jonas', 'team');
  await notes(phone).nth(1).waitFor();
  await use(button(notes(phone).first(), 'Play'));
  await use(button(line(phone), 'Pause'));
  await use(button(phone, 'Playing speed 1X'));
  await use(phone.getByRole('menuitemradio', { name: '0.5x Slow' }));
  await phone.getByRole('menu').waitFor({ state: 'detached' });
  // A tap lands in the middle of the slider, hence about 50. A precision of -1 allows a difference
  // of less than 5, so 45 to 55 pass.
  await notes(phone).getByRole('slider').tap();
  await eventually(async () =>
    Number(await notes(phone).getByRole('slider').getAttribute('aria-valuenow')),
  ).toBeCloseTo(50, -1);

  // Play is pressed on the first note, amara's own, after its conversation is closed. The region
  // that then appears names Jonas, so the queue has moved on to the second note by itself, on
  // another tab.
  await leaveConversation(phone);
  await use(button(line(phone), 'Play'));
  await openTab(phone, 'Me');
  await phone.getByRole('region', { name: /^Jonas Lindqvist, voice message, 0:0[1-3] of 0:04$/ }).waitFor();
  await use(button(phone, 'Stop playing'));
  await line(phone).waitFor({ state: 'detached' });
});

it('makes way for the own voice, goes on after it, and ends when it is taken back from everybody', async () => {
  const { server } = here;
  const sent = await sendsVoiceNote(server, 'jonas', 'team');
  const page = await here.newWindow({ ...desktop, hasTouch: true, permissions: ['microphone'] });
  await comeOnTheChannel(page, server, 'amara');
  await openConversation(page, 'Team chat');
  await use(button(notes(page), 'Play'));
  await use(button(page, 'Playing speed 1X'));
  // Half speed makes the note last twice as long, which leaves time to speak in the middle of it.
  await use(page.getByRole('menuitemradio', { name: '0.5x Slow' }));
  await button(line(page), 'Pause').waitFor();
  const letGo = await hold(page);
  await sees(page, 'You are speaking...');
  // The line offers Play while the note is held back and Pause while it runs, so the button's name
  // tells the state: it stops during the talk and resumes without a press.
  await button(line(page), 'Play').waitFor();
  await letGo();
  await button(line(page), 'Pause').waitFor();
  // Now nobody loads its messages.
  await leaveConversation(page);
  // The conversation is closed here, so the line has to learn of the removal in some other way
  // than through the open chat, and within two seconds.
  removes(server, 'jonas', sent);
  await line(page).waitFor({ state: 'detached', timeout: 2000 });
});

it('closes the microphone and sends nothing after sliding away, leaving, and losing the permission', async () => {
  const page = await here.newWindow(touchPhone);
  await comeToTheTeamChat(page, 'amara');
  const longEnough = /^0:0[1-9]$/;
  // Polled, because the microphone is released some time after the gesture that ends the
  // recording.
  const isClosed = () => eventually(() => openMicrophones(page)).toBe(0);

  let finger = await speak(page, longEnough);
  await finger.slideAway();
  await sees(page, 'Release to cancel');
  await finger.letGo();
  await isClosed();

  finger = await speak(page, longEnough);
  // Hiding the page must close the microphone while the finger is still down. Letting go
  // afterwards must not send what was recorded until then.
  await turn(page, 'hidden');
  await isClosed();
  await turn(page, 'visible');
  await finger.letGo();

  finger = await speak(page, longEnough);
  // Going back leaves the conversation in the middle of a recording, which is why it has to be
  // opened again for the next round.
  await page.goBack();
  await isClosed();
  await finger.letGo();

  await openConversation(page, 'Team chat');
  finger = await speak(page, longEnough);
  // Clearing alone leaves this browser's answer at yes; an empty grant refuses all.
  await page.context().clearPermissions();
  await page.context().grantPermissions([]);
  await sees(page, 'The recording stopped.');
  await isClosed();
  await finger.letGo();
  // Nothing empties the chat between the rounds, so this one look covers all four of them.
  expect(inTheTeamChat()).toEqual([]);
});

it("hands the queue to the phone's player, follows it, and finds it again after a reload", async () => {
  const { page, host } = await here.newPhone();
  const player = host.voiceService;
  // Both notes exist before the page arrives, so that pressing Play on the first can hand over
  // both as one queue.
  const first = await sendsVoiceNote(here.server, 'jonas', 'team');
  await sendsVoiceNote(here.server, 'amara', 'team');
  await comeToTheTeamChat(page, 'amara');

  // The phone refuses until the returned function is called. The first press therefore ends in the
  // error with its 'Try again', and the second press succeeds.
  const answersAgain = host.fail('corvane/voice_service', 'playQueue');
  await use(button(notes(page).first(), 'Play'));
  await page.getByTestId('voice-would-not-play').waitFor();
  answersAgain();
  await use(button(page, 'Try again'));
  await button(notes(page).first(), 'Pause').waitFor();
  // Matching a list also checks its length, so the queue holds exactly these two notes, in order;
  // each entry may have more fields than are named here. The second is amara's own and is
  // therefore titled 'You'.
  expect(player.state.queue).toMatchObject([
    {
      url: expect.stringMatching(`^https://.*/chat/attachment/${first.id}$`),
      headers: { Authorization: expect.stringMatching(/^Bearer ./) },
      title: 'Jonas Lindqvist',
    },
    { title: 'You', mine: true },
  ]);

  // Ending the first note on the phone moves the page's Pause button to the last one, without any
  // press in the page.
  player.finishTheNote();
  await button(notes(page).last(), 'Pause').waitFor();
  await eventually(() => [...player.art.values()]).toEqual(
    Array(2).fill(expect.stringMatching(/^data:image/)),
  );
  // A reload throws away what the page knew. The Pause button can come back only because the page
  // asks the phone's player, which went on meanwhile.
  await page.reload();
  await button(line(page), 'Pause').waitFor();
  player.finishTheNote();
  await line(page).waitFor({ state: 'detached' });
});
