import type { FastifyInstance } from 'fastify';
import type { Organisation } from './organisation/records.ts';
import type { PracticeServer } from './PracticeServer.ts';
import type { Refusals } from './Refusal.ts';

/** The two made-up organisations: that of the main server, and that of every other name. */
export type Workplace = 'mountainRescue' | 'harbour';

type Routes = (app: FastifyInstance, server: PracticeServer) => void;

/** What a folder adds to the practice server. */
export interface Subject {
  /** Its own records as a new server has them. Those of the subjects before it in the list are there already. */
  startingData?(organisation: Organisation, workplace: Workplace): Partial<Organisation>;
  /** Of the customer API, named without their common beginning. */
  routes?: Routes[];
  /** Those with a whole path of their own. */
  otherRoutes?: Routes[];
  /** Its codes, with the status that each travels under. */
  refusals?: Partial<Refusals>;
}
