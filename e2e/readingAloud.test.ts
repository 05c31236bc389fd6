/*
 * Takes one listener through a long story and checks, in the speech engine's record, what was read
 * out, in which order and how each reading ended. The page, the server and the engine keep their
 * state throughout, so each step builds on the one before. hears() closes most steps: it waits for
 * the expected readings and an empty queue, then clears the record.
 */
import { expect, it } from 'vitest';
import { systemWrites, writes } from '../server/chat/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { doWith, leaveConversation, message, openConversation } from './chatting.ts';
import { chooseToHear, speaking, waitingIn } from './speaking.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { hold, talkButton } from './talking.ts';

const here = practice();

const jonasWrites = (text: string) => writes(here.server, 'jonas', 'team', text);

it('reads each message once, in its turn, and never over a voice or the own microphone', async () => {
  const page = await here.newWindow({ hasTouch: true });
  const engine = await speaking(page.context());
  // A completed reading appears as its bare text, any other with its state, so one comparison
  // covers words, order and outcome.
  const heard = () => engine.said.map(({ text, end }) => (end === 'completed' ? text : `${text} (${end})`));
  const hears = async (...texts: string[]) => {
    await eventually(heard).toEqual(texts);
    await eventually(() => waitingIn(page)).toBe(0);
    // Compared again once nothing waits, to catch a reading too many that came after the first
    // match.
    expect(heard()).toEqual(texts);
    engine.said.length = 0;
  };
  // Written before anyone listens. Were it read out on opening the chat, the first hears() would
  // find it beside "Gate two is open".
  jonasWrites('Old news');
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await sees(page, 'Join a channel to start talking');
  for (const scope of ['team', 'private', 'channel']) await chooseToHear(page, scope);

  await openConversation(page, 'Team chat');
  await message(page, 'Old news').waitFor();
  jonasWrites('Gate two is open');
  await message(page, 'Gate two is open').waitFor();
  await hears('Jonas Lindqvist: Gate two is open');

  await page.reload();
  await openConversation(page, 'Team chat');
  await message(page, 'Gate two is open').waitFor();
  jonasWrites('Bring the truck به دروازه شمالی بیایید');
  // One message in two scripts becomes two readings, each in its own language; the sender's name
  // goes with the first.
  await eventually(() => engine.said.map(({ language }) => language)).toEqual(['en-US', 'fa-IR']);
  await hears('Jonas Lindqvist: Bring the truck', 'به دروازه شمالی بیایید');

  await leaveConversation(page);
  await openTab(page, 'Talk');
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  const jonas = await MemberInTest.join(here.server, 'jonas');
  await jonas.ask('ptt-message', { message: 'At the north gate' });
  await hears('At the north gate');

  await jonas.speak();
  await jonas.ask('user-pushed-ptt-button', { request_id: 'talk-1' });
  await sees(page, /^Jonas.* is speaking/i);
  jonasWrites('Lunch is ready');
  await eventually(() => waitingIn(page)).toBe(1);
  // This one is read while Jonas still speaks, whereas his lunch message stays in the queue.
  systemWrites(here.server, 'amara', 'Clear the ramp', {
    where: 'team',
    speak_requested: true,
    priority: 'critical',
    system_name: 'Dispatch',
  });
  await eventually(heard).toEqual(['Dispatch: Clear the ramp']);
  // Set before Jonas lets go, so that the lunch message starts and stays unfinished for the
  // microphone to cut.
  engine.takesItsTime = true;
  await jonas.ask('user-released-ptt-button', { request_id: 'talk-1' });
  await eventually(heard).toEqual(['Dispatch: Clear the ramp', 'Jonas Lindqvist: Lunch is ready (speaking)']);
  engine.said.shift();

  const lunchWasCut = 'Jonas Lindqvist: Lunch is ready (cancelled)';
  const letGo = await hold(page);
  await sees(page, 'You are speaking...');
  await eventually(heard).toEqual([lunchWasCut]);
  systemWrites(here.server, 'amara', 'Leave the hall', {
    where: 'team',
    emergency_alert: { id: 1, status: 'active' },
  });
  // The alert counts once although it is read twice; the other is the lunch message, which was cut
  // and waits to be read from its start.
  await eventually(() => waitingIn(page)).toBe(2);
  expect(heard()).toEqual([lunchWasCut]);
  engine.takesItsTime = false;
  await letGo();
  const alert = 'Emergency alert. Leave the hall';
  await hears(lunchWasCut, alert, alert, 'Jonas Lindqvist: Lunch is ready');

  await openConversation(page, 'Team chat');
  engine.takesItsTime = true;
  await doWith(page, 'Old news', 'Read it out');
  await eventually(heard).toEqual(['Jonas Lindqvist: Old news (speaking)']);
  engine.takesItsTime = false;
  // With the microphone closed, an alert cuts the reading under way, is read twice, and then the
  // cut message starts over.
  systemWrites(here.server, 'amara', 'Leave the hall', {
    where: 'team',
    emergency_alert: { id: 2, status: 'active' },
  });
  await hears('Jonas Lindqvist: Old news (cancelled)', alert, alert, 'Jonas Lindqvist: Old news');

  await leaveConversation(page);
  writes(here.server, 'mei', { to: 'amara' }, 'Call me');
  await hears('Mei Chen: Call me');
}, 180_000);
