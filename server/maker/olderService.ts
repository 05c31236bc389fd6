import type { FastifyInstance } from 'fastify';
import { buildSettings } from '../../src/network/buildSettings.ts';
import { branchOf } from '../organisation/branches.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';

interface Asked {
  Params: { project: string; platform: string };
}

/** The update and notice service from before the maker's host: its own paths, and an envelope of its own. */
export function olderServiceRoutes(app: FastifyInstance, { maker, organisation }: PracticeServer): void {
  const answer = (path: string, body: () => object) =>
    app.post<Asked>(`/api/customer/project/:project/:platform/${path}`, ({ params }) => {
      if (params.project !== buildSettings.updateProjectId) throw new Refusal('not_found');
      return success({ platform: params.platform, ...body() });
    });

  answer('check_maintenance', () => ({ maintenance: maker.maintenance.on }));
  answer('check_version', () => ({ version: maker.update.version, force_update: maker.update.must }));
  answer('sources', () => {
    const url = (kind: string) => maker.update.downloads.find((one) => one.kind === kind)?.url ?? '';
    return { official: url('store'), direct: url('file') };
  });

  // Notices belong to a branch, and its panel code stands where the others have the project.
  app.post<Asked>('/api/customer/project/:project/:platform/get_notices', ({ params }) =>
    success(branchOf(organisation, params.project).notices),
  );
}

const success = (body: object) => ({ success: true, status: 200, message: '', body, error: null });
