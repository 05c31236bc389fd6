import { AppInTest } from '../account/AppInTest.fixture.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { MemberInTest } from './MemberInTest.fixture.ts';

/** A guest comes in under whatever name they like, and goes onto the channel for guests. Gives the server's answer. */
export async function guestJoins(server: PracticeServer, name: string) {
  const app = new AppInTest(server);
  const answer = await app.enter('/auth/guest', { guest: { display_name: name } });
  const channel = server.organisation.branches[0]?.guestDoor?.channelId ?? '';
  const requested_scope = { channel_id: channel, operation: 'push_to_talk', media_intent: 'push_to_talk' };
  const { data } = await app.ask('/rtc/admission', { requested_scope });
  const member = new MemberInTest(server, channel, data.rtc_admission_token);
  await member.refusal();
  await member.ask('ptt-join-request', { name });
  await member.hears('joined-room', 30_000);
  return answer;
}
