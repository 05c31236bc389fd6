/*
 * Offers the invitations over HTTP: one route for what waits for the asker, one for what they
 * sent, one to send, and two to answer. Each handler first finds out who asks, then works through
 * invitationsNow or invite, so overdue invitations have expired before anything is chosen or
 * changed.
 */
import type { FastifyInstance } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { invitationAnswer, invitationsNow, invite, settle } from './invitations.ts';
import type { Invitation } from './records.ts';

/** How long after its end the one who asked is still told of an invitation. */
const toldFor = 5 * 60_000;

export function inviteRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;
  const answerFor = (invitation: Invitation) => invitationAnswer(organisation, invitation);

  api.post('/channel-invites/incoming', (request) => {
    const { person } = whoAsks(organisation, request);
    // New invitations go to the end of the list, so the last match is the newest when several
    // people have asked.
    const latest = invitationsNow(server).findLast(
      (one) => one.inviteeId === person.id && one.status === 'pending',
    );
    return { ok: true, data: latest ? answerFor(latest) : null };
  });

  api.post('/channel-invites/sent', (request) => {
    const { person } = whoAsks(organisation, request);
    // Counted from endsAt, not from the answer: an invitation of 60 seconds is listed for six
    // minutes after it was sent, even if it was declined after ten seconds. For a pending one the
    // difference is negative, so it is in the list too.
    const recent = invitationsNow(server).filter(
      ({ inviterId, endsAt }) => inviterId === person.id && Date.now() - endsAt.getTime() < toldFor,
    );
    return { ok: true, data: { invitations: recent.map(answerFor) } };
  });

  api.post('/channel-invites/send', (request) => {
    const { person } = whoAsks(organisation, request);
    const { user_id, channel_id } = readObject(request.body) ?? {};
    return { ok: true, data: answerFor(invite(server, person, user_id, readText(channel_id) ?? '')) };
  });

  for (const [word, status] of [
    ['accept', 'accepted'],
    ['decline', 'declined'],
  ] as const) {
    api.post<{ Params: { id: string } }>(`/channel-invites/:id/${word}`, (request) => {
      const { person } = whoAsks(organisation, request);
      // Compared as text, so "07" does not find invitation 7.
      const invitation = invitationsNow(server).find(({ id }) => String(id) === request.params.id);
      // An unknown id and somebody else's invitation get the same refusal, so the answer does not
      // tell which it was.
      if (invitation?.inviteeId !== person.id) throw new Refusal('not_found');
      // If it was settled before, this changes nothing, and the reply carries the status that
      // stands.
      settle(server, invitation, status, readText(readObject(request.body)?.reason) ?? '');
      return { ok: true, data: answerFor(invitation) };
    });
  }
}
