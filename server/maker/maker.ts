import type { FastifyInstance } from 'fastify';
import packageJson from '../../package.json' with { type: 'json' };
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import type { Maker } from './records.ts';

/** What the maker says until a test has it say something else: all is well, and this is the newest version. */
export function practiceMaker(): Maker {
  const [version = '', build] = packageJson.version.split('+');
  return {
    panelCodes: {},
    maintenance: { on: false, title: '', message: '', back_by: null },
    update: { needed: false, must: false, version, build: Number(build), notes: '', downloads: [] },
  };
}

/** The maker's own host. The app asks it whose panel code this is, and whether its version may open. */
export function makerRoutes(app: FastifyInstance, server: PracticeServer): void {
  const { maker, organisation } = server;

  app.get<{ Params: { code: string } }>('/api/v1/resolve/:code', ({ params }) => {
    const own = organisation.branches.some((branch) => branch.panelCode === params.code.toUpperCase());
    const domain = own ? new URL(server.origin).host : maker.panelCodes[params.code];
    if (!domain) throw new Refusal('not_found');
    return { ok: true, data: { customer_domain: domain } };
  });

  app.get('/api/v1/app/update', () => ({
    ok: true,
    data: { maintenance: maker.maintenance, update: maker.update },
  }));

  app.get('/account-deletion/', () => 'This practice server forgets every account when it ends.');
}
