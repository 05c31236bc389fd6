import { personCalled } from '../organisation/people.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { invite } from './invitations.ts';
import type { Invitation } from './records.ts';

/** A colleague asks somebody onto a channel; both go by their handles. `settle` answers for them. */
export function asksOnto(server: PracticeServer, from: string, to: string, channelId: string): Invitation {
  const { organisation } = server;
  return invite(server, personCalled(organisation, from), personCalled(organisation, to).id, channelId);
}
