/*
 * Lets other members act directly on the server while one phone window is hidden, and follows the
 * notification that results. The first press has to open the message and leave its conversation
 * ready for a reply; the second has to lead to the call for help and a way to join it. Both halves
 * run on the same page, so the second starts from the conversation that the first left open.
 */
import { it } from 'vitest';
import { messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { message, write } from './chatting.ts';
import { eventually, press } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel } from './talking.ts';
import { turn } from './visibility.ts';

const here = practice();

it('leads from a message and from a call for help on another channel to where it can be answered', async () => {
  const { server } = here;
  const { page, host } = await here.newPhone();
  // The beginning of the title is enough to find the notification, but the press needs the whole
  // title. While none has come, title() gives an empty string, so the polling goes on instead of
  // failing on undefined.
  const pressTheOneFrom = async (name: string) => {
    const title = () => host.notifications.shown.find((one) => one.title.startsWith(name))?.title ?? '';
    await eventually(title).toContain(name);
    await host.notifications.press(title());
    await turn(page, 'visible');
  };
  await comeOnTheChannel(page, server, 'jonas');
  await turn(page, 'hidden');
  writes(server, 'priya', { channel: '12' }, 'The ford is closed');
  await pressTheOneFrom('Priya Nair');
  await message(page, 'The ford is closed').waitFor();
  await write(page, 'Going round it');
  await eventually(() => messagesOf(server, 'priya', { channel: '12' }).at(-1)?.body).toBe('Going round it');

  await turn(page, 'hidden');
  const amara = await MemberInTest.join(server, 'amara', '12');
  await amara.ask('ptt-start-sos', { request_id: 'hers' });
  await pressTheOneFrom('Amara Okafor');
  await page.getByRole('status', { name: 'Amara Okafor needs help. Valley team.' }).waitFor();
  await press(page, 'Join Valley team');
  await amara.hears('new-participant-joined');
  await page.getByTestId('ptt-emergency').getByText('Amara Okafor').waitFor();
  amara.socket.close();
});
