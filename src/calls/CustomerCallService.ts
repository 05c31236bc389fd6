import { askTheServer } from '../account/requests/askTheServer.ts';

/** One refusal may have crossed a renewal on its way. */
const refusalsThatEndASession = 3;

/** What the customer's server knows of calls. */
export class CustomerCallService {
  private refusalsInARow = 0;

  /** True once the server has refused the session several times in a row, renewed or not. */
  async sessionRevoked(): Promise<boolean> {
    const answer = await askTheServer('/calls/incoming', { token: 'both' });
    const isRefused = answer.kind === 'answered' && answer.status === 401;
    this.refusalsInARow = isRefused ? this.refusalsInARow + 1 : 0;
    return this.refusalsInARow >= refusalsThatEndASession;
  }
}
