/*
 * Lets people report something to their managers and read back their own reports. `take` checks a
 * request and stores the report, and `listed` turns a stored one into what the app reads.
 */
import type { FastifyInstance } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import type { UserReport } from './records.ts';

const kinds = ['app', 'channel', 'conversation', 'user', 'other'];

const statusWords = {
  open: 'Waiting for a manager.',
  under_review: 'A manager is looking at it.',
  resolved: 'A manager has dealt with it.',
};

/** What people report to their managers. */
export function userReportRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  api.post('/reports', (request, reply) => {
    const { person } = whoAsks(organisation, request);
    const { reference } = take(organisation, person, readObject(request.body) ?? {});
    reply.code(202);
    return { ok: true, data: { reference } };
  });

  api.get('/reports/mine', (request) => {
    const { person } = whoAsks(organisation, request);
    const own = organisation.userReports.filter(({ personId }) => personId === person.id);
    // Reports are stored in order of arrival; the reversed copy puts the newest first and leaves
    // the stored list alone.
    return { ok: true, data: { reports: own.toReversed().map(listed) } };
  });
}

function take(
  { people, userReports }: Organisation,
  person: Person,
  asked: Record<string, unknown>,
): UserReport {
  const text = (key: string) => readText(asked[key])?.trim() ?? '';
  const kind = text('kind');
  // Both another kind and an unknown person end up as null.
  const about = (kind === 'user' && people.find(({ id }) => id === asked.reported_user_id)) || null;
  // A report about a user needs that user, and any other needs a title or a body.
  const saysSomething = kind === 'user' ? about !== null : Boolean(text('title') || text('body'));
  if (!kinds.includes(kind) || !saysSomething) throw new Refusal('request_malformed');
  const stillStands = (one: UserReport) =>
    one.personId === person.id && one.about?.id === about?.id && one.status !== 'resolved';
  // `about` is tested first, since two reports about nobody would otherwise count as the same.
  if (about && userReports.some(stillStands)) throw new Refusal('customer_report_duplicate');

  // The reference follows from the list's length: the first is R-1001, and with four stored the
  // next is R-1005. Removing a report would make a reference come twice. The name is copied, so it
  // stays as it was when reported.
  const report: UserReport = {
    reference: `R-${1001 + userReports.length}`,
    personId: person.id,
    kind,
    title: text('title'),
    body: text('body'),
    reason: text('reason'),
    channelId: text('channel_id'),
    about: about && { id: about.id, name: about.name },
    picture: asked.image instanceof File ? asked.image : null,
    sentAt: new Date(),
    status: 'open',
    answer: null,
  };
  userReports.push(report);
  return report;
}

function listed({
  reference,
  kind,
  title,
  body,
  reason,
  status,
  about,
  picture,
  answer,
  sentAt,
}: UserReport) {
  return {
    ...{ reference, kind, title, body, status },
    reason: reason.replaceAll('_', ' '),
    status_words: statusWords[status],
    about: about?.name,
    has_picture: picture !== null,
    answer: answer?.text,
    answered_at: answer?.at,
    sent_at: sentAt,
  };
}
