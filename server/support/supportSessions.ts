/*
 * Runs the sessions in which a person's app sends its technical log. A session starts as
 * `requested`, becomes `active` and finishes as `ended` or `declined`. No timer watches the
 * minutes: `sessionsOf` ends what has run out whenever somebody's sessions are looked up, so
 * lookups should go through it.
 */
import { randomInt, randomUUID } from 'node:crypto';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { readInt, readObject, readText } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import type { SupportRow, SupportSession } from './records.ts';

const categories = 'session headset bluetooth audio ptt floor sos network app test marker'.split(' ');
/**
 * A larger round is refused as a whole.
 */
const rowsInARound = 200;

export function supportRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  /** Somebody else's session is as good as none. */
  function named(request: FastifyRequest) {
    const { person } = whoAsks(organisation, request);
    const id = readObject(request.params)?.id;
    const session = sessionsOf(organisation, person).find((one) => one.id === id);
    if (!session) throw new Refusal('not_found');
    return { session, body: readObject(request.body) ?? {} };
  }

  api.get('/debug/sessions/current', (request) => ({
    ok: true,
    data: { session: currentSupportSession(organisation, whoAsks(organisation, request).person) },
  }));

  api.post('/debug/sessions', (request) => {
    const { person } = whoAsks(organisation, request);
    const body = readObject(request.body);
    // No number gives 30 minutes, 0 gives 1 and 500 gives 120.
    const minutes = Math.min(Math.max(readInt(body?.minutes) ?? 30, 1), 120);
    const session = openSupportSession(organisation, person, { startedFrom: 'app', askedBy: '', minutes });
    session.header = readObject(body?.header);
    // A session begun in the app needs no answer, so it skips the waiting.
    activate(session);
    return { ok: true, data: { session: described(session) } };
  });

  api.post('/debug/sessions/:id/answer', (request) => {
    const { session, body } = named(request);
    // A second yes changes nothing, so it cannot start the minutes anew. Anything but true
    // declines, even when the session is already active.
    if (session.status === 'requested' && body.accept === true) activate(session);
    else if (body.accept !== true && isOpen(session)) session.status = 'declined';
    return { ok: true, data: { session: described(session) } };
  });

  api.post('/debug/sessions/:id/events', (request) => {
    const { session, body } = named(request);
    // Without an end the session was never active. One that has ended passes, and its app learns
    // the status from the answer, but its rows are not stored.
    if (session.endsAt === null) throw new Refusal('debug_session_not_active');
    if (!Array.isArray(body.events) || body.events.length > rowsInARound) {
      throw new Refusal('debug_rows_malformed');
    }
    const rows = body.events.map(readRow).filter((row) => row !== null);
    if (session.status === 'active') {
      session.header = readObject(body.header) ?? session.header;
      // A round whose answer was lost comes again.
      const held = new Set(session.rows.map(({ seq }) => seq));
      // With rows 1 to 3 held, a round of 2 to 5 adds only 4 and 5.
      session.rows.push(...rows.filter(({ seq }) => !held.has(seq)));
    }
    // Read after the rows are added, so `last_seq` covers this round. `rejected` counts unreadable
    // rows, not repeated ones.
    const { last_seq, status } = described(session);
    return {
      ok: true,
      data: { server_now: Date.now(), last_seq, status, rejected: body.events.length - rows.length },
    };
  });

  api.post('/debug/sessions/:id/end', (request) => {
    const { session, body } = named(request);
    endSupportSession(session, readText(body.reason) ?? 'app_stopped');
    return { ok: true, data: {} };
  });
}

/** The one that is asked for or runs, as the app reads it. */
export function currentSupportSession(organisation: Organisation, person: Person) {
  const session = sessionsOf(organisation, person).find(isOpen);
  return session ? described(session) : null;
}

/** A person has one at a time. */
export function openSupportSession(
  organisation: Organisation,
  person: Person,
  asked: Pick<SupportSession, 'startedFrom' | 'askedBy' | 'minutes'>,
): SupportSession {
  // Has to come before the new session is added, or that one would be ended too.
  for (const earlier of sessionsOf(organisation, person)) endSupportSession(earlier, 'replaced');
  // The upper bound of `randomInt` is excluded, so the code has six digits and never starts with a
  // zero.
  const session: SupportSession = {
    ...asked,
    id: randomUUID(),
    personId: person.id,
    code: String(randomInt(100_000, 1_000_000)),
    status: 'requested',
    endsAt: null,
    endedBecause: null,
    header: null,
    rows: [],
  };
  organisation.supportSessions.push(session);
  return session;
}

/**
 * A closed session keeps its first reason, so one that ran out is not later marked as replaced.
 */
export function endSupportSession(session: SupportSession, why: string): void {
  if (!isOpen(session)) return;
  session.status = 'ended';
  session.endedBecause = why;
}

/**
 * Does not look at the status, so callers must make sure that the session is still waiting. Thirty
 * minutes become 1,800,000 milliseconds from now.
 */
export function activate(session: SupportSession): void {
  session.status = 'active';
  session.endsAt = new Date(Date.now() + session.minutes * 60_000);
}

const isOpen = ({ status }: SupportSession) => status === 'requested' || status === 'active';

/**
 * A session that still waits has no end and so does not run out.
 */
function sessionsOf({ supportSessions }: Organisation, person: Person): SupportSession[] {
  const own = supportSessions.filter(({ personId }) => personId === person.id);
  for (const one of own)
    if (one.endsAt && one.endsAt.getTime() < Date.now()) endSupportSession(one, 'ran_out');
  return own;
}

/**
 * Leaves out the rows and the header. `last_seq` is the highest number held, not a count: rows 1,
 * 2 and 5 give 5, and no rows give 0.
 */
function described({ id, code, status, minutes, startedFrom, askedBy, endsAt, rows }: SupportSession) {
  return {
    id,
    code,
    status,
    minutes,
    started_from: startedFrom,
    asked_by: askedBy,
    ends_at: endsAt?.toISOString() ?? null,
    last_seq: rows.reduce((last, { seq }) => Math.max(last, seq), 0),
  };
}

/**
 * Null marks a row to be dropped. A missing number becomes 0 and fails the test, while a missing
 * `t` or `corr` stays null and is accepted.
 */
function readRow(value: unknown): SupportRow | null {
  const row = readObject(value) ?? {};
  const [seq, cat, name] = [readInt(row.seq) ?? 0, readText(row.cat) ?? '', readText(row.name) ?? ''];
  if (seq < 1 || !categories.includes(cat) || !name.trim()) return null;
  const lvl = readText(row.lvl) ?? 'info';
  return {
    seq,
    t: readInt(row.t),
    cat,
    name,
    lvl,
    corr: readText(row.corr),
    data: readObject(row.data) ?? {},
  };
}
