/*
 * Checks how arriving messages are read aloud, by the browser and by the phone. The browser test
 * pits server recordings against the browser's own voice, which steps in when a recording cannot
 * be played. The phone test follows the runs handed to its engine, by language and in order. Both
 * begin with an earlier message on screen before hearing is switched on, and then let mei write
 * more.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { writes } from '../server/chat/verbs.fixture.ts';
import { withARecording } from '../server/speech/verbs.fixture.ts';
import { doWith, message, openConversation } from './chatting.ts';
import { chooseToHear, speaking } from './speaking.ts';
import { arriveAt, eventually, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

/**
 * Hands back the written message, so that a recording can be attached to it and its id used.
 */
const meiWrites = (text: string) => writes(here.server, 'mei', { to: 'amara' }, text);

async function amaraChatsWithMei(page: Page, earlier: string): Promise<void> {
  meiWrites(earlier);
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await openConversation(page, 'Mei Chen');
  await message(page, earlier).waitFor();
  await chooseToHear(page, 'private');
}

it("plays the server's recording, and has the browser's voice stand in for one that fails", async () => {
  const page = await here.newWindow();
  const engine = await speaking(page.context());
  await amaraChatsWithMei(page, 'Good morning');

  withARecording(meiWrites('The ford is open'));
  const { id } = withARecording(meiWrites('The bridge is shut'));
  here.server.disturb(`/messages/conversation/${id}/speech`, { body: 'This is no sound.' });
  // Only the spoiled message reaches the browser's voice. The other one is played from its
  // recording, which the next line finds with a length of about 1.4: precision 0 accepts anything
  // less than 0.5 away.
  await eventually(() => engine.texts).toEqual(['Mei Chen: The bridge is shut']);
  expect(engine.recordings).toEqual([expect.closeTo(1.4, 0)]);

  engine.blocks = true;
  meiWrites('Bring ropes');
  // Index 1 is this message's first attempt, after the bridge message at 0. Once the block is
  // lifted the same words are said again, without a new message or a press.
  await eventually(() => engine.said[1]?.end).toBe('blocked');
  engine.blocks = false;
  await eventually(() => engine.said.at(-1)).toMatchObject({
    text: 'Mei Chen: Bring ropes',
    end: 'completed',
  });
});

it("reads with the phone's engine, a voice for each run, and cuts it off", async () => {
  const { page, host } = await here.newPhone();
  await amaraChatsWithMei(page, 'Good evening');

  // Now a run lasts until finish is called, which lets the test stop in the middle of a message.
  host.speech.takesItsTime = true;
  meiWrites('Come to دروازه شمالی at once');
  await eventually(() => host.speech.isSpeaking).toBe(true);
  // Ends the first English run, so the Persian one starts and is still being spoken when the other
  // message is asked for.
  host.speech.finish();
  await eventually(() => host.speech.said.length).toBe(2);
  host.speech.takesItsTime = false;
  await doWith(page, 'Good evening', 'Read it out');
  // The first two entries are the interrupted reading. The requested message goes next, and then
  // the interrupted one starts over from its beginning, now with all three runs.
  await eventually(() => host.speech.said.map(({ language, text }) => `${language} ${text}`)).toEqual([
    'en-US Mei Chen: Come to',
    'fa-IR دروازه شمالی',
    'en-US Mei Chen: Good evening',
    'en-US Mei Chen: Come to',
    'fa-IR دروازه شمالی',
    'en-US at once',
  ]);
  expect(host.told('corvane/speech', 'stop')).toHaveLength(1);
});
