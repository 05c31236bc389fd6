import { expect, it, onTestFinished } from 'vitest';
import { colleagueCalls } from '../server/calls/verbs.fixture.ts';
import { messagesOf } from '../server/chat/verbs.fixture.ts';
import { operatorSendsNotice } from '../server/notices/verbs.fixture.ts';
import { wakes } from '../server/wake/verbs.fixture.ts';
import { clock, status } from './calling.ts';
import { composer, openConversation } from './chatting.ts';
import { eventually, openTab, press } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, talkButton } from './talking.ts';

const here = practice();
const wide = { viewport: { width: 1440, height: 860 } };

it('opens no microphone for somebody who writes with the cursor in no field', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  const room = server.signaling.roomFor('11');
  const talks = new Set<string>();
  const watching = setInterval(() => room.talk && talks.add(room.talk.member.person.handle), 5);
  onTestFinished(() => clearInterval(watching));
  await openConversation(page, 'Jonas Lindqvist');
  await page.keyboard.type('All is well here', { delay: 120 });
  expect([...talks]).toEqual([]);
  await page.waitForTimeout(1_000);
  // Twice: a key beside the space bar is soon brushed while somebody talks.
  for (const _ of [1, 2]) {
    await page.keyboard.down('Space');
    await eventually(() => room.talk?.member.person.handle).toBe('amara');
    await page.keyboard.press('b');
    await page.keyboard.up('Space');
    await eventually(() => room.talk).toBeNull();
  }
});

it('sends no mark for a space bar that was meant for talking', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  await page.getByTestId('ptt-open-channel-chat').click();
  const marks = () =>
    messagesOf(server, 'jonas', { channel: '11' })
      .map((message) => JSON.stringify(message))
      .filter((text) => text.includes('👍')).length;
  const before = marks();
  // Twice: after Escape, that message has the focus.
  for (const _ of [1, 2]) {
    await page.getByRole('region', { name: 'Chat' }).getByText('Found them at the shelter.').click();
    await page.getByRole('dialog').waitFor();
    await page.waitForTimeout(600);
    await page.keyboard.press('Space', { delay: 500 });
    await page.waitForTimeout(800);
    expect(marks()).toBe(before);
    await page.keyboard.press('Escape');
    await page.getByRole('dialog').waitFor({ state: 'hidden' });
  }
});

it('takes nothing back that was clicked: a colleague stays blocked, and the microphone of a call open', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  await openConversation(page, 'Jonas Lindqvist');
  await press(page, 'View profile');
  await press(page, 'Block');
  const unblock = page.getByRole('button', { name: 'Unblock' });
  await unblock.waitFor();
  await page.keyboard.press('Space');
  await page.waitForTimeout(300);
  await unblock.click();
  await page.getByRole('button', { name: 'Block', exact: true }).waitFor();
  await page.keyboard.press('Escape');

  colleagueCalls(server, 'jonas', 'amara');
  await page.getByRole('button', { name: 'Answer', exact: true }).click();
  await page.getByRole('button', { name: 'Take the call' }).click();
  await status(page, clock);
  const mute = page.getByRole('button', { name: /^Muted?$/ });
  for (const isOff of ['true', 'false']) {
    await mute.click();
    await eventually(() => mute.getAttribute('aria-pressed')).toBe(isOff);
  }
  await page.keyboard.press('Space');
  await page.waitForTimeout(300);
  expect(await mute.getAttribute('aria-pressed')).toBe('false');
});

it('takes nothing back where it is pressed again before the first press is carried out', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  await openConversation(page, 'Jonas Lindqvist');
  await press(page, 'View profile');
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  server.disturb('/chat/block', { after: held });
  const block = page.getByRole('button', { name: 'Block', exact: true });
  await block.waitFor();
  await page.waitForTimeout(600);
  // So the focus comes by the keyboard.
  await page.keyboard.press('Tab');
  await block.press('Space');
  await page.keyboard.down('Space');
  answer();
  const unblock = page.getByRole('button', { name: 'Unblock', disabled: false });
  await unblock.waitFor();
  await page.keyboard.up('Space');
  expect(await unblock.count()).toBe(1);
  await unblock.click();
  await block.waitFor();
});

it('switches nothing in "Audio" once more that was clicked there, and presses the talk button of the map', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  const room = server.signaling.roomFor('11');
  await press(page, 'Quick controls');
  await press(page, 'Audio');
  const isCut = page.getByRole('switch', { name: /^Cut phone speaker/ });
  for (const is of ['true', 'false']) {
    await isCut.click();
    await eventually(() => isCut.getAttribute('aria-checked')).toBe(is);
  }
  await page.keyboard.press('Space', { delay: 700 });
  expect(await isCut.getAttribute('aria-checked')).toBe('false');
  await page.keyboard.press('Escape');
  await isCut.waitFor({ state: 'detached' });

  await openTab(page, 'Map');
  await press(page, 'Not now');
  await talkButton(page).click({ delay: 200 });
  await eventually(() => room.talk).toBeNull();
  await page.keyboard.down('Space');
  await eventually(() => room.talk?.member.person.handle).toBe('amara');
  await page.keyboard.up('Space');
  await eventually(() => room.talk).toBeNull();
});

it('talks by the space bar right after a message was sent, and writes no blank', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  const room = server.signaling.roomFor('11');
  await openConversation(page, 'Jonas Lindqvist');
  await composer(page).click();
  await page.keyboard.type('On my way\n');
  await page.keyboard.down('Space');
  await eventually(() => room.talk?.member.person.handle).toBe('amara');
  await page.keyboard.up('Space');
  await eventually(() => room.talk).toBeNull();
  await page.keyboard.type('Two minutes', { delay: 50 });
  expect([await composer(page).inputValue(), room.talk]).toEqual(['Two minutes', null]);
});

it('talks once the space bar is held under an announcement, which steps aside for that and no tap', async () => {
  const { server } = here;
  const page = await here.newWindow(wide);
  await comeOnTheChannel(page, server, 'amara');
  const title = 'Fog on the fell';
  const data = { notice_id: operatorSendsNotice(server, title) };
  wakes(server, 'amara', { kind: 'broadcast', title, body: '', data });
  const announcement = page.getByRole('dialog', { name: 'Announcements' });
  const talker = () => server.signaling.roomFor('11').talk?.member.person.handle;
  // Twice: it comes back.
  for (const _ of [1, 2]) {
    await announcement.waitFor();
    await page.waitForTimeout(500);
    await page.keyboard.press('Space', { delay: 100 });
    await page.waitForTimeout(300);
    expect([talker(), await announcement.count()]).toEqual([undefined, 1]);
    for (const _ of ['down', 'repeats']) await page.keyboard.down('Space');
    await eventually(talker).toBe('amara');
    await announcement.waitFor({ state: 'hidden' });
    await page.keyboard.down('Space');
    expect(talker()).toBe('amara');
    await page.keyboard.up('Space');
    await eventually(talker).toBeUndefined();
  }
});
