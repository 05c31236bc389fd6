/*
 * Opens, renews, checks and ends the sessions kept in organisation.sessions. newTokens makes the
 * tokens and splits them: the plain text goes to the app, the hashes stay in the record, so a
 * request is matched by hashing what it brings. Renewal and whoseSession both go through ownerOf,
 * which judges person, visit and device as they stand at that moment. Signing out deletes the
 * record, while endSessions only marks it, so that the next request can still hear the reason.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { branchOf, panelCodeOn } from '../organisation/branches.ts';
import { banOn } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import { findDevice } from './devices.ts';
import type { Session, SessionEnd } from './records.ts';
import { hashOf, newToken } from './secrets.ts';
import { signInAnswer } from './signInAnswer.ts';

/** As the app gets it; the tokens are nowhere else. */
export interface NewSession {
  access_token: string;
  refresh_token?: string;
  expires_at: string;
  token_type: 'Bearer';
}

interface Asker {
  person: Person;
  session: Session;
}

export function sessionRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  // The token handed in becomes the former one and stays good until a new access token is used. If
  // A is sent and the answer gets lost, the record holds B and, as former, A; sending A again
  // still matches and yields C. The first request with C's access token clears A in whoseSession.
  api.post('/session/refresh', ({ body }) => {
    const asked = hashOf(readText(readObject(body)?.refresh_token) ?? '');
    const session = organisation.sessions.find(
      ({ refreshTokenHash, formerRefreshTokenHash }) =>
        refreshTokenHash === asked || formerRefreshTokenHash === asked,
    );
    if (!session) throw new Refusal('customer_auth_invalid_token');
    const person = ownerOf(organisation, session);
    if (session.renewableUntil.getTime() <= Date.now()) throw new Refusal('session_expired');
    const { sent, kept } = newTokens(organisation, person);
    Object.assign(session, { ...kept, formerRefreshTokenHash: asked });
    return signInAnswer(organisation, person, sent);
  });

  /** Whoever is out already is out: nobody need hear that. */
  api.post('/auth/logout', (request) => {
    const hashes = tokensOn(request).map(hashOf);
    const isOver = ({ accessTokenHash }: Session) => hashes.includes(accessTokenHash);
    // A guest's visit ends with the session, and this has to run before the filter below removes
    // the records it searches. The visit gets a new Date instead of a changed one, because
    // newTokens gives the session the visit's own Date object.
    for (const { personId } of organisation.sessions.filter(isOver)) {
      const visit = organisation.people.find(({ id }) => id === personId)?.visit;
      if (visit) visit.endsAt = new Date();
    }
    organisation.sessions = organisation.sessions.filter((session) => !isOver(session));
    return { ok: true, data: {} };
  });
}

/** A device has one session for each of its people: a new one takes the old one's place. */
export function openSession(organisation: Organisation, person: Person, fingerprintHash: string): NewSession {
  const now = Date.now();
  // Records of anybody that can no longer be renewed are dropped here too, so the list doesn't
  // keep them for good.
  organisation.sessions = organisation.sessions.filter(
    (one) =>
      one.renewableUntil.getTime() > now &&
      !(one.personId === person.id && one.fingerprintHash === fingerprintHash),
  );
  const { sent, kept } = newTokens(organisation, person);
  organisation.sessions.push({ personId: person.id, fingerprintHash, endedBecause: null, ...kept });
  return sent;
}

/** Whose request it is. Nobody gets further who has to choose a new password first. */
export function whoAsks(organisation: Organisation, request: FastifyRequest): Asker {
  const asker = whoseSession(organisation, request);
  if (asker.person.mustChangePassword) throw new Refusal('password_change_required');
  return asker;
}

/** The session may stand in the header, in the body or in both, and then it is the same. */
export function whoseSession(organisation: Organisation, request: FastifyRequest): Asker {
  // The Set folds equal tokens into one, so a second hash is there only when header and body
  // disagree. Without any token the first is undefined and matches no record.
  const [hash, another] = new Set(tokensOn(request).map(hashOf));
  const session = organisation.sessions.find((one) => one.accessTokenHash === hash);
  const device = readObject(readObject(request.body)?.device);
  const isOnItsDevice = !device || device.device_fingerprint_hash === session?.fingerprintHash;
  if (!session || another || !isOnItsDevice) throw new Refusal('customer_auth_invalid_token');
  session.formerRefreshTokenHash = null;
  // This comes before the expiry check, so that a session ended for a reason reports that reason
  // and not a mere session_expired.
  const person = ownerOf(organisation, session);
  if (session.expiresAt.getTime() <= Date.now()) throw new Refusal('session_expired');
  const panelCode = panelCodeOn(request);
  if (panelCode && branchOf(organisation, panelCode).panelCode !== person.panelCode) {
    throw new Refusal('customer_auth_wrong_branch');
  }
  return { person, session };
}

export function endSessions(
  { sessions }: Organisation,
  { id }: Person,
  because: SessionEnd,
  except?: Session,
): void {
  // Ended records stay in the list, since ownerOf reads the reason from them. The exception is
  // compared by identity: it has to be the very object from this list, not a copy.
  for (const session of sessions) {
    if (session.personId === id && session !== except) session.endedBecause = because;
  }
}

function tokensOn({ headers, body }: FastifyRequest): string[] {
  const bearer = /^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1];
  // A missing or blank token becomes an empty list and vanishes in the flattening, so callers get
  // between none and two tokens.
  return [bearer, readText(readObject(body)?.session_token)].flatMap((token) => token?.trim() || []);
}

/** Refuses a session that is over, though its time is not, and says why. */
function ownerOf(organisation: Organisation, session: Session): Person {
  const person = organisation.people.find(({ id }) => id === session.personId);
  if (!person) throw new Refusal('customer_auth_invalid_token');
  if (person.visit && person.visit.endsAt.getTime() <= Date.now()) throw new Refusal('guest_visit_ended');
  const reason = session.endedBecause ?? whyItEnds(organisation, session, person);
  if (reason) throw new Refusal('customer_auth_invalid_token', { reason });
  return person;
}

/**
 * The first reason that holds is the one told. A device without a record counts as removed.
 */
function whyItEnds(organisation: Organisation, session: Session, person: Person): SessionEnd | null {
  if (banOn(person)) return 'access_removed';
  if (person.approval !== 'approved') return 'account_switched_off';
  return findDevice(organisation, session)?.approval === 'approved' ? null : 'device_removed';
}

function newTokens({ sessionMinutes, renewableDays }: Organisation, { visit }: Person) {
  const now = Date.now();
  // A visitor's session ends with the visit and gets no refresh token. For others, 60 minutes and
  // 30 days give now + 3,600,000 ms and now + 2,592,000,000 ms, and each renewal counts both anew
  // from its own moment.
  const expiresAt = visit?.endsAt ?? new Date(now + sessionMinutes * 60_000);
  const renewableUntil = visit?.endsAt ?? new Date(now + renewableDays * 86_400_000);
  const accessToken = newToken('cvses');
  const refreshToken = visit ? null : newToken('cvref');
  const sent: NewSession = {
    access_token: accessToken,
    ...(refreshToken && { refresh_token: refreshToken }),
    expires_at: expiresAt.toISOString(),
    token_type: 'Bearer',
  };
  const accessTokenHash = hashOf(accessToken);
  const refreshTokenHash = refreshToken && hashOf(refreshToken);
  return { sent, kept: { accessTokenHash, expiresAt, refreshTokenHash, renewableUntil } };
}
