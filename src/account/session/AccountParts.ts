import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { AccountLocalDataSource } from '../saved/AccountLocalDataSource.ts';
import type { ServerProfileEntity } from '../servers/ServerProfileEntity.ts';
import type { ServerProfileLocalDataSource } from '../servers/ServerProfileLocalDataSource.ts';
import type { AccountHooks } from './AccountHooks.ts';
import type { CustomerAuthRemoteDataSource } from './CustomerAuthRemoteDataSource.ts';
import type { CustomerSessionStore } from './CustomerSessionStore.ts';

/** What every side of the account repository works with. */
export interface AccountParts {
  readonly store: SharedPrefsStorageService;
  readonly accounts: AccountLocalDataSource;
  readonly servers: ServerProfileLocalDataSource;
  readonly remote: CustomerAuthRemoteDataSource;
  readonly sessions: CustomerSessionStore;
  readonly hooks: AccountHooks;
}

/** Asked for something that can't be done now. The message can be shown as it is. */
export class AccountStateError extends Error {
  override readonly name = 'AccountStateError';
}

export function requireServer({ servers }: AccountParts): ServerProfileEntity {
  const server = servers.getActiveServer();
  if (!server) throw new AccountStateError('Active server is not configured.');
  return server;
}
