/*
 * Uses the chat next to the talk button in a wide window and checks that neither gets in the
 * other's way: messages arrive during a talk, a draft outlives a change of layout, the space bar
 * talks although a row has the focus, and the panel follows to another channel. The server's own
 * state is read to prove who holds the floor or raised an alarm. In the first test a second member
 * takes part over a bare socket, without a page.
 */
import { expect, it, onTestFinished } from 'vitest';
import { messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { composer, openConversation } from './chatting.ts';
import { arriveAt, eventually, openTab, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, openParticipants } from './talking.ts';

const here = practice();

it('lets somebody write beside the talk button, to the channel and to one of its people', async () => {
  const { server } = here;
  const page = await here.newWindow({ viewport: { width: 1440, height: 860 } });
  await comeOnTheChannel(page, server, 'amara');
  const jonas = await MemberInTest.join(server, 'jonas');
  onTestFinished(() => void jonas.socket.disconnect());

  await page.getByTestId('ptt-open-channel-chat').click();
  const panel = page.getByRole('region', { name: 'Chat' });
  await panel.getByText('Found them at the shelter.').waitFor();
  await panel.getByRole('textbox', { name: 'Message' }).pressSequentially('On our way down\n');
  await eventually(() => messagesOf(server, 'jonas', { channel: '11' }).at(-1)?.body).toBe('On our way down');

  const letGo = await hold(page);
  await eventually(() => server.signaling.roomFor('11').talk?.member.person.handle).toBe('amara');
  writes(server, 'mei', { channel: '11' }, 'The kettle is on');
  await panel.getByText('The kettle is on').waitFor();
  writes(server, 'mei', { to: 'amara' }, 'I need help here');
  // The open panel belongs to the channel, so the private message has to show as a mark on these
  // two buttons.
  for (const name of ['Talk', 'Back']) {
    await page.getByRole('button', { name, exact: true, description: 'Unread messages' }).waitFor();
  }
  // Neither message may have taken the floor from the held button.
  expect(server.signaling.roomFor('11').talk).not.toBeNull();
  await letGo();

  jonas.socket.emit('ptt-message', { message: 'Mind the ice' });
  await sees(page, /^Jonas.*: Mind the ice$/i);

  await openParticipants(page);
  await press(page, 'Private chat');
  await sees(page, 'Say hello to start this private conversation.');
  // Listened for before the text is written, or the event could pass unheard. Its socket_id is the
  // address for the reply.
  const arrived = new Promise<{ socket_id: string }>((take) =>
    jonas.socket.once('ptt-private-message', take),
  );
  await page.getByRole('textbox', { name: 'Type a message' }).pressSequentially('Are you warm?\n');
  expect(await arrived).toMatchObject({ message: 'Are you warm?' });
  jonas.socket.emit('ptt-private-message', { message: '<b>Nearly</b>', receiver: (await arrived).socket_id });
  // Found as literal text: markup in a message is shown, not rendered.
  await page.getByRole('log').getByText('<b>Nearly</b>').waitFor();
  await page.keyboard.press('Escape');
  await page.waitForURL('**/participants');
  await page.goBack();

  const { permissions } = personCalled(server.organisation, 'amara');
  permissions.chat_channel = false;
  // The permission belongs to the account on the server and not to the page, so it is given back
  // when the test ends.
  onTestFinished(() => void delete permissions.chat_channel);
  await press(page, "This channel's messages, closed by your manager");
  await sees(page, "This channel's messages is closed for your account.");
});

it('keeps a conversation open, with what is being written there, while the window is narrow for a while', async () => {
  const { server } = here;
  const wide = { width: 1440, height: 860 };
  const page = await here.newWindow({ viewport: wide });
  await arriveAt(page, server);
  await signIn(page, 'amara');
  // A locator searches anew at each use, so it also finds the field that is built after the change
  // of width.
  const words = composer(page);
  await openConversation(page, 'Jonas Lindqvist');
  await words.fill('Half a sen');
  await page.setViewportSize({ ...wide, width: 720 });
  await words.waitFor({ state: 'detached' });
  await openTab(page, 'Chat');
  await eventually(() => words.inputValue()).toBe('Half a sen');
  await words.fill('Half a sentence');
  await page.setViewportSize(wide);
  await eventually(() => words.inputValue()).toBe('Half a sentence');
});

it('leads on with Tab from the row of a conversation that was closed, and leaves the space bar to talking', async () => {
  const page = await here.newWindow({ viewport: { width: 1440, height: 860 } });
  await comeOnTheChannel(page, here.server, 'amara');
  const row = (name: RegExp) => page.getByRole('button', { name });
  await row(/^Team chat/).press('Enter');
  // The first one leaves the field.
  await composer(page).press('Escape');
  await page.keyboard.press('Escape');
  await row(/^Team chat/).waitFor();
  // The row has the focus again, where a space would normally press it; here it has to start
  // talking instead.
  await page.keyboard.down('Space');
  await eventually(() => here.server.signaling.roomFor('11').talk?.member.person.handle).toBe('amara');
  await page.keyboard.up('Space');
  await page.keyboard.press('Tab');
  // Tab goes on from the row that was closed to the one after it, and not from the top of the
  // page.
  await eventually(() =>
    row(/^Branch chat/)
      .and(page.locator(':focus'))
      .count(),
  ).toBe(1);
});

it('goes on to the next channel with them, where a call for help counts down before they are there', async () => {
  const { server } = here;
  const page = await here.newWindow({ viewport: { width: 1440, height: 860 } });
  await comeOnTheChannel(page, server, 'amara');
  await page.getByTestId('ptt-open-channel-chat').click();
  const panel = page.getByRole('region', { name: 'Chat' });
  await panel.getByText('Found them at the shelter.').waitFor();
  writes(server, 'priya', { channel: '12' }, 'The bridge is open');

  // Replaced on the next line, since a promise runs its executor while it is built. Until admit is
  // called, answers to admission requests are held back.
  let admit = () => {};
  const admitted = new Promise<void>((resolve) => (admit = resolve));
  server.disturb('/rtc/admission', { after: admitted, times: Infinity });
  await page.getByTestId('ptt-channel-quick-pick').click();
  await page.getByRole('dialog', { name: 'Channels' }).getByText('Valley team').click();
  await press(page, 'Join Valley team');
  await panel.getByText('The bridge is open').waitFor();
  await press(page, 'SOS');
  await page.getByRole('timer').waitFor();
  admit();
  // The alarm was raised while the admission was pending, and has to land in the room of the new
  // channel, 12, once that is through.
  await eventually(() => [...server.signaling.roomFor('12').alerts.values()].map(({ name }) => name)).toEqual(
    ['Amara Okafor'],
  );
});
