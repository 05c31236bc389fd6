/*
 * Decides whether a signed-in person may open a channel by voice, and hands out a short-lived
 * token if so. The route reads the wanted scope, lets `denialOf` judge it, and on success stores a
 * record in the organisation's `admissions`. `VoiceService` searches that same list when a socket
 * connects, comparing hashes, so both sides must use `hashOf`.
 */
import type { FastifyInstance } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { hashOf, newToken } from '../account/secrets.ts';
import { whoAsks } from '../account/sessions.ts';
import { partyInRoom } from '../calls/callRooms.ts';
import { channelsOf } from '../channels/channels.ts';
import { signalingUrl } from '../organisation/manifest.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal, type RefusalCode } from '../Refusal.ts';

/**
 * In milliseconds, so five minutes: an admission granted at 12:00 is refused to new connections
 * from 12:05 on.
 */
const lasts = 300_000;

/** The way to the voice service leads past here: each admission opens one channel to one person. */
export function admissionRoutes(api: FastifyInstance, server: PracticeServer): void {
  const { organisation } = server;

  api.post('/rtc/admission', (request) => {
    const { person, session } = whoAsks(organisation, request);
    const scope = readObject(readObject(request.body)?.requested_scope) ?? {};
    const channelId = readText(scope.channel_id)?.trim() ?? '';
    const policy_revision = organisation.policyRevision;
    const denial_code = denialOf(organisation, person, channelId, scope.operation);
    // A denial is still an answer with `ok: true`. Only an operation that is not known leaves by
    // way of a thrown `Refusal`.
    if (denial_code) return { ok: true, data: { decision: 'denied', denial_code, policy_revision } };

    const token = newToken('cvrtc');
    const expiresAt = new Date(Date.now() + lasts);
    // The voice service still knows those that have just run out, and says so.
    const anHourAgo = new Date(Date.now() - 3_600_000);
    // Old records go only when a new one is granted. One that ran out at 12:05 is kept until the
    // first grant at 13:05 or later; until then its token gets `expired_rtc_admission` instead of
    // `invalid_rtc_admission`.
    organisation.admissions = organisation.admissions.filter((one) => one.expiresAt > anHourAgo);
    // Only the hash is kept; the token itself leaves in the answer below and cannot be read back
    // from here.
    organisation.admissions.push({
      tokenHash: hashOf(token),
      personId: person.id,
      fingerprintHash: session.fingerprintHash,
      channelId,
      expiresAt,
    });
    return {
      ok: true,
      data: {
        decision: 'granted',
        rtc_admission_token: token,
        expires_at: expiresAt.toISOString(),
        signaling_url: signalingUrl(server),
        policy_revision,
      },
    };
  });
}

/** `presence` is no channel: over it the account hears its news. */
export function denialOf(
  organisation: Organisation,
  person: Person,
  channelId: string,
  operation: unknown,
): RefusalCode | null {
  // Has to come before the check of the operation, which would throw for `presence`.
  if (operation === 'presence' && channelId === 'presence') return null;
  if (operation !== 'push_to_talk') throw new Refusal('request_malformed');
  // Being a party to a call is enough, even for somebody whose `channel_join` is false, because
  // this comes first.
  if (partyInRoom(organisation, person, channelId)) return null;
  // Only an explicit `false` denies; a permission that is not set counts as given.
  if (person.permissions.channel_join === false) return 'rtc_admission_denied';
  const channel = channelsOf(organisation, person).find(({ id }) => id === channelId);
  return channel?.permissions.can_listen || channel?.permissions.can_speak ? null : 'channel_denied';
}
