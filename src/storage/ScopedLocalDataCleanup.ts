import type { LocalStore } from './database/LocalStore.ts';

const tablesOfAnAccount = [
  'offline_outbox',
  'asset_cache',
  'customer_branding',
  'notices',
  'user_preferences',
  'user_profile',
  'sync_state',
  'paired_accessories',
  'channels',
];

/** What becomes of an account's rows in the local database. */
export class ScopedLocalDataCleanup {
  private readonly store: Pick<LocalStore, 'database'>;

  constructor(store: Pick<LocalStore, 'database'>) {
    this.store = store;
  }

  /** Its rows stay, but nothing of it is sent any more. */
  async logoutAccount(accountId: string): Promise<void> {
    const bind = { $account: accountId, $now: Date.now() };
    const database = await this.store.database;
    await database.run(
      {
        sql: 'UPDATE account_sessions SET revoked_at = $now WHERE account_id = $account AND revoked_at IS NULL',
        bind,
      },
      {
        sql: `UPDATE offline_outbox SET status = 'disabled', last_attempted_at = $now
          WHERE account_id = $account AND status = 'pending'`,
        bind,
      },
    );
  }

  /** What belongs to the deleted rows goes with them. */
  async deleteAccount(accountId: string): Promise<void> {
    const bind = { $account: accountId };
    const database = await this.store.database;
    await database.run(
      ...tablesOfAnAccount.map((table) => ({
        sql: `DELETE FROM ${table} WHERE account_id = $account`,
        bind,
      })),
      { sql: 'DELETE FROM accounts WHERE id = $account', bind },
    );
  }
}
