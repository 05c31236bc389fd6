/*
 * Answers the app's older update requests from the same maker state that the newer routes read, so
 * both tell one story. Each path goes through one helper, which checks the project and wraps the
 * result in the older envelope.
 */
import type { FastifyInstance } from 'fastify';
import { buildSettings } from '../../src/network/buildSettings.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';

export interface Asked {
  Params: { project: string; platform: string };
}

/** The update service from before the maker's host: its own paths, and an envelope of its own. */
export function olderServiceRoutes(app: FastifyInstance, { maker }: PracticeServer): void {
  // The body is a function so that it is worked out at each request and shows later changes to the
  // maker's state.
  const answer = (path: string, body: () => object) =>
    app.post<Asked>(`/api/customer/project/:project/:platform/${path}`, ({ params }) => {
      if (params.project !== buildSettings.updateProjectId) throw new Refusal('not_found');
      return success({ platform: params.platform, ...body() });
    });

  answer('check_maintenance', () => ({ maintenance: maker.maintenance.on }));
  answer('check_version', () => ({ version: maker.update.version, force_update: maker.update.must }));
  answer('sources', () => {
    // The first download of the kind counts; without one the address is empty text.
    const url = (kind: string) => maker.update.downloads.find((one) => one.kind === kind)?.url ?? '';
    return { official: url('store'), direct: url('file') };
  });
}

export const success = (body: object) => ({ success: true, status: 200, message: '', body, error: null });
