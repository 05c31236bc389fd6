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
  // The window that opens first is the one that speaks. The other is on the channel.
  const first = await here.newWindow({ hasTouch: true });
  const engine = await speaking(first.context());
  const heard = () => engine.said.map(({ text, end }) => (end === 'completed' ? text : `${text} (${end})`));
  const hears = async (...texts: string[]) => {
    await eventually(heard).toEqual(texts);
    await eventually(() => waitingIn(first)).toBe(0);
    expect(heard()).toEqual(texts);
    engine.said.length = 0;
  };
  jonasWrites('Old news');
  await arriveAt(first, here.server);
  await signIn(first, 'amara');
  await sees(first, 'Join a channel to start talking');
  for (const scope of ['team', 'private', 'channel']) await chooseToHear(first, scope);
  const radio = await first.context().newPage();
  await radio.goto(here.server.origin);

  for (const page of [first, radio]) {
    await openConversation(page, 'Team chat');
    await message(page, 'Old news').waitFor();
  }
  jonasWrites('Gate two is open');
  for (const page of [first, radio]) await message(page, 'Gate two is open').waitFor();
  await hears('Jonas Lindqvist: Gate two is open');

  await first.reload();
  await openConversation(first, 'Team chat');
  await message(first, 'Gate two is open').waitFor();
  jonasWrites('Bring the truck به دروازه شمالی بیایید');
  await eventually(() => engine.said.map(({ language }) => language)).toEqual(['en-US', 'fa-IR']);
  await hears('Jonas Lindqvist: Bring the truck', 'به دروازه شمالی بیایید');

  // The reload has passed the lead on. It goes back, so that the holds have to cross between the windows.
  await radio.goto(here.server.origin);
  await openTab(radio, 'Talk');
  await press(radio, 'Join a channel to start talking');
  await talkButton(radio).waitFor();
  const jonas = await MemberInTest.join(here.server, 'jonas');
  await jonas.ask('ptt-message', { message: 'At the north gate' });
  await hears('At the north gate');

  await jonas.speak();
  await jonas.ask('user-pushed-ptt-button', { request_id: 'talk-1' });
  await sees(radio, /^Jonas.* is speaking/i);
  jonasWrites('Lunch is ready');
  await eventually(() => waitingIn(first)).toBe(1);
  systemWrites(here.server, 'amara', 'Clear the ramp', {
    where: 'team',
    speak_requested: true,
    priority: 'critical',
    system_name: 'Dispatch',
  });
  await eventually(heard).toEqual(['Dispatch: Clear the ramp']);
  engine.takesItsTime = true;
  await jonas.ask('user-released-ptt-button', { request_id: 'talk-1' });
  await eventually(heard).toEqual(['Dispatch: Clear the ramp', 'Jonas Lindqvist: Lunch is ready (speaking)']);
  engine.said.shift();

  const lunchWasCut = 'Jonas Lindqvist: Lunch is ready (cancelled)';
  await hold(radio);
  await sees(radio, 'You are speaking...');
  await eventually(heard).toEqual([lunchWasCut]);
  systemWrites(here.server, 'amara', 'Leave the hall', {
    where: 'team',
    emergency_alert: { id: 1, status: 'active' },
  });
  await eventually(() => waitingIn(first)).toBe(2);
  expect(heard()).toEqual([lunchWasCut]);
  // Closed with the finger still on the button.
  engine.takesItsTime = false;
  await radio.close();
  const alert = 'Emergency alert. Leave the hall';
  await hears(lunchWasCut, alert, alert, 'Jonas Lindqvist: Lunch is ready');

  engine.takesItsTime = true;
  await doWith(first, 'Old news', 'Read it out');
  await eventually(heard).toEqual(['Jonas Lindqvist: Old news (speaking)']);
  engine.takesItsTime = false;
  systemWrites(here.server, 'amara', 'Leave the hall', {
    where: 'team',
    emergency_alert: { id: 2, status: 'active' },
  });
  await hears('Jonas Lindqvist: Old news (cancelled)', alert, alert, 'Jonas Lindqvist: Old news');

  await leaveConversation(first);
  writes(here.server, 'mei', { to: 'amara' }, 'Call me');
  await hears('Mei Chen: Call me');
}, 180_000);
