import { quietly } from '../../network/quietly.ts';
import { clientOf, type SessionToEnd, sayGoodbye } from './sayGoodbye.ts';

export interface RemovedAccount extends SessionToEnd {
  pushToken: string | null;
}

/** An account that was taken off this device must not wake it any more. */
export const ARemovedAccountSignsOut = {
  async tellTheServer(account: RemovedAccount): Promise<void> {
    const token = account.pushToken?.trim();
    if (token && account.token.trim() && account.baseUrl.trim()) {
      await quietly(() => clientOf(account).post('/wake/unsubscribe', { token }));
    }
    await sayGoodbye(account);
  },
};
