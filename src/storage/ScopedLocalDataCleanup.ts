import type { Statement } from './database/LocalDatabase.ts';
import type { LocalStore } from './database/LocalStore.ts';

/** An account's id is unique on its own server only. */
export interface WhoseRows {
  readonly scopeId: string;
  readonly accountId: string;
  readonly serverId: string;
}

/** What becomes of an account's rows in the local database. */
export class ScopedLocalDataCleanup {
  private readonly store: Pick<LocalStore, 'database'>;

  constructor(store: Pick<LocalStore, 'database'>) {
    this.store = store;
  }

  /** Its rows stay, but nothing of it is sent any more. */
  async logoutAccount({ accountId, serverId }: WhoseRows): Promise<void> {
    const bind = { $account: accountId, $server: serverId, $now: Date.now() };
    const database = await this.store.database;
    await database.run(
      {
        sql: `UPDATE account_sessions SET revoked_at = $now WHERE revoked_at IS NULL
          AND account_id IN (SELECT id FROM accounts WHERE id = $account AND customer_server_id = $server)`,
        bind,
      },
      {
        sql: `UPDATE offline_outbox SET status = 'disabled', last_attempted_at = $now
          WHERE account_id = $account AND customer_server_id = $server AND status = 'pending'`,
        bind,
      },
    );
  }

  /**
   * From every table that says whose its rows are: by `account_scope_id`, or by account and server. What belongs to
   * the deleted rows goes with them.
   */
  async deleteAccount({ scopeId, accountId, serverId }: WhoseRows): Promise<void> {
    const database = await this.store.database;
    const tables = async (...columns: string[]) =>
      (await database.run(tablesWith(columns))).map(({ name }) => String(name));
    const bind = { $account: accountId, $server: serverId };
    await database.run(
      ...(await tables('account_scope_id')).map((table) => ({
        sql: `DELETE FROM "${table}" WHERE account_scope_id = $scope`,
        bind: { $scope: scopeId },
      })),
      ...(await tables('account_id', 'customer_server_id')).map((table) => ({
        sql: `DELETE FROM "${table}" WHERE account_id = $account AND customer_server_id = $server`,
        bind,
      })),
      { sql: 'DELETE FROM accounts WHERE id = $account AND customer_server_id = $server', bind },
    );
  }
}

function tablesWith(columns: readonly string[]): Statement {
  return {
    sql: `SELECT t.name FROM sqlite_master t, pragma_table_info(t.name) c
      WHERE t.type = 'table' AND c.name IN (SELECT value FROM json_each($columns))
      GROUP BY t.name HAVING count(*) = json_array_length($columns)`,
    bind: { $columns: JSON.stringify(columns) },
  };
}
