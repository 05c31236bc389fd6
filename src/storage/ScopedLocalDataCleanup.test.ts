/*
 * Signs accounts out and deletes them through ScopedLocalDataCleanup, then reads the tables back
 * with plain SQL. Each test starts from twoAccounts, which gives two accounts on one server the
 * same set of rows, so that a change to one shows against the other. The cleanup takes from its
 * store only a promise of the database, so a resolved one is enough here.
 */
import { expect, it } from 'vitest';
import type { LocalDatabase } from './database/LocalDatabase.ts';
import { memoryDatabase } from './database/memoryDatabase.fixture.ts';
import { ScopedLocalDataCleanup } from './ScopedLocalDataCleanup.ts';

/**
 * The scope is the server's id, `::` and the account's id, which begins with the server's name
 * itself. It must equal what the channels below get from `'harbour::' || $account`.
 */
const ada = { scopeId: 'harbour::harbour:ada', accountId: 'harbour:ada', serverId: 'harbour' };
const people = ['harbour:ada', 'harbour:ben'];

/**
 * Each account gets an open and a revoked session, a pending and a sent outbox row, and a channel
 * with one message. The message names only its channel, not its account.
 */
async function twoAccounts() {
  const database = await memoryDatabase();
  await database.run(
    {
      sql: "INSERT INTO customer_servers VALUES ('harbour', 'Harbour', '', '', NULL, NULL, 0, '', NULL, 0, 0)",
    },
    ...people.flatMap((account, index) => {
      // SQLite joins the text and the number in `$account || 1`, so Ada's rows become
      // `harbour:ada1` and `harbour:ada2`.
      const bind = { $account: account };
      const channel = index + 1;
      return [
        {
          sql: `INSERT INTO accounts (id, customer_server_id, display_name, auth_mode, approval_status, created_at,
            updated_at) VALUES ($account, 'harbour', '', '', '', 0, 0)`,
          bind,
        },
        {
          sql: `INSERT INTO account_sessions (id, account_id, revoked_at, created_at)
            VALUES ($account || 1, $account, NULL, 0), ($account || 2, $account, 5, 0)`,
          bind,
        },
        {
          sql: `INSERT INTO offline_outbox (id, customer_server_id, account_id, active_account_id_at_enqueue, kind,
            endpoint_path, payload_json, idempotency_key, expires_at, status, created_at)
            VALUES ($account || 1, 'harbour', $account, $account, '', '', '', $account || 1, 9, 'pending', 0),
              ($account || 2, 'harbour', $account, $account, '', '', '', $account || 2, 9, 'sent', 0)`,
          bind,
        },
        {
          sql: `INSERT INTO channels (id, account_scope_id, account_id, name, created_at, updated_at)
            VALUES (${channel}, 'harbour::' || $account, $account, 'Dock 4', 0, 0)`,
          bind,
        },
        {
          sql: `INSERT INTO quick_messages (channel_id, text, created_at, updated_at) VALUES (${channel}, '', 0, 0)`,
        },
      ];
    }),
  );
  return { database, cleanup: new ScopedLocalDataCleanup({ database: Promise.resolve(database) }) };
}

const read = (database: LocalDatabase, sql: string) => database.run({ sql });

it('stops what an account would still send when it signs out, and keeps its rows', async () => {
  const { database, cleanup } = await twoAccounts();
  await cleanup.logoutAccount(ada);
  const revoked = await read(database, 'SELECT id, revoked_at FROM account_sessions ORDER BY id');
  expect(revoked).toEqual([
    { id: 'harbour:ada1', revoked_at: expect.any(Number) },
    { id: 'harbour:ada2', revoked_at: 5 },
    { id: 'harbour:ben1', revoked_at: null },
    { id: 'harbour:ben2', revoked_at: 5 },
  ]);
  // Ordered by id, Ada's two rows come before Ben's. Only her pending row changes; the sent one
  // keeps its status.
  const outbox = await read(database, 'SELECT status FROM offline_outbox ORDER BY id');
  expect(outbox.map(({ status }) => status)).toEqual(['disabled', 'sent', 'pending', 'sent']);

  // A second sign-out must not move the time of the first: only sessions without `revoked_at` are
  // stamped.
  await cleanup.logoutAccount(ada);
  expect(await read(database, 'SELECT id, revoked_at FROM account_sessions ORDER BY id')).toEqual(revoked);
});

it("deletes an account's rows and what hangs on them, and nobody else's", async () => {
  const { database, cleanup } = await twoAccounts();
  await cleanup.deleteAccount(ada);
  // The counts are what remains of both accounts' rows: two of four sessions, one of two channels.
  // One message left shows that Ada's went with her channel, and the server's row stays.
  for (const [table, left] of [
    ['accounts', 1],
    ['account_sessions', 2],
    ['offline_outbox', 2],
    ['channels', 1],
    ['quick_messages', 1],
    ['customer_servers', 1],
  ]) {
    expect(await read(database, `SELECT count(*) AS left FROM ${table}`), String(table)).toEqual([{ left }]);
  }
});

it('finds a table that it never heard of, and spares the same id on another server', async () => {
  const { database, cleanup } = await twoAccounts();
  // No statement in the cleanup names this table, so its row can go only if the schema is searched
  // for the `account_scope_id` column.
  await database.run(
    { sql: 'CREATE TABLE drafts (account_scope_id TEXT)' },
    { sql: "INSERT INTO drafts VALUES ('harbour::harbour:ada'), ('airport::harbour:ada')" },
  );
  // The account id is the same as Ada's, and only scope and server differ. A condition on the
  // account id alone would hit her rows too.
  const namesake = { ...ada, scopeId: 'airport::harbour:ada', serverId: 'airport' };
  await cleanup.logoutAccount(namesake);
  await cleanup.deleteAccount(namesake);
  expect(await read(database, 'SELECT * FROM drafts')).toEqual([{ account_scope_id: ada.scopeId }]);
  // Each entry is pasted behind FROM, so the last can bring its own WHERE. Two pending rows show
  // that signing out the namesake disabled nothing.
  for (const rows of ['accounts', 'channels', "offline_outbox WHERE status = 'pending'"]) {
    expect(await read(database, `SELECT * FROM ${rows}`), rows).toHaveLength(2);
  }
});
