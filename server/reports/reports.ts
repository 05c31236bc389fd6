/*
 * Takes in what apps report by themselves and holds it in `organisation.reports`. Routes name the
 * person, shape the body and pass it to `keep`, which drops repeats and the oldest surplus. The
 * configured paths are read once, when the routes are registered.
 */
import type { FastifyInstance } from 'fastify';
import { readList, readObject, readText } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { currentSupportSession } from '../support/supportSessions.ts';
import type { Report } from './records.ts';

const keptReports = 5000;

/** What the app tells of itself. */
export function reportRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  function keep(report: Report): void {
    const { kind, personId, key } = report;
    const { reports } = organisation;
    // Kind, person and key must all match. A report without a key is never taken for a repeat.
    if (key && reports.some((one) => one.kind === kind && one.personId === personId && one.key === key))
      return;
    reports.push(report);
    // Up to the limit the count is zero or negative and nothing goes; with 5001 reports the oldest
    // one does.
    reports.splice(0, reports.length - keptReports);
  }

  for (const [kind, path] of Object.entries(organisation.config.report_endpoints)) {
    api.post(path, (request) => {
      const { person } = whoAsks(organisation, request);
      // Takes the session token out, so that it is not stored with the report.
      const { session_token: _, ...body } = readObject(request.body) ?? {};
      keep({ kind, personId: person.id, key: readText(request.headers['idempotency-key']), body });
      return { ok: true, data: {} };
    });
  }

  api.post('/presence/events', (request) => {
    const { person } = whoAsks(organisation, request);
    const accepted = readList(readObject(request.body)?.events).flatMap((event) => {
      const body = readObject(event) ?? {};
      const key = readText(body.event_key);
      if (key) keep({ kind: 'coming_and_going', personId: person.id, key, body });
      // A repeated event is accepted again; one without a key is left out.
      return key || [];
    });
    return { ok: true, data: { accepted } };
  });

  api.post('/telemetry/location', (request) => {
    const { person } = whoAsks(organisation, request);
    const body = readObject(readObject(request.body)?.telemetry) ?? {};
    keep({ kind: 'telemetry', personId: person.id, key: null, body });
    return { ok: true, data: {} };
  });

  /** Also from people who could not sign in. */
  api.post('/reports/client-actions', () => ({ ok: true, data: {} }));

  api.post('/presence/here', (request) => {
    const { person } = whoAsks(organisation, request);
    return { ok: true, data: { debug: currentSupportSession(organisation, person) } };
  });
}
