import type { FastifyInstance } from 'fastify';
import { type Asked, success } from '../maker/olderService.ts';
import { branchOf } from '../organisation/branches.ts';
import type { PracticeServer } from '../PracticeServer.ts';

export function noticeRoutes(app: FastifyInstance, { organisation }: PracticeServer): void {
  // A path of the older service. Notices belong to a branch: its panel code stands in the project's place.
  app.post<Asked>('/api/customer/project/:project/:platform/get_notices', ({ params }) =>
    success(organisation.notices[branchOf(organisation, params.project).panelCode] ?? []),
  );
}
