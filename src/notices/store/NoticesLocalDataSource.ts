/*
 * Keeps the notices of one account in the local database, along with the marks for read, shown and
 * cleared. A sync brings the rows in line with a fetched list, while the other writes touch only
 * the marks or remove a single row. Every statement passes through `run`, which binds the
 * account's scope that the shared condition relies on.
 */
import { ServerClock } from '../../account/requests/ServerClock.ts';
import type { WhichAccount } from '../../account/visit/AccountVisit.ts';
import type { Row, Statement } from '../../storage/database/LocalDatabase.ts';
import type { LocalStore } from '../../storage/database/LocalStore.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { NoticeModel } from './NoticeModel.ts';

const own = 'account_scope_id = $scope';
/**
 * The ids travel as one JSON array, so a single parameter serves for any number of them. An empty
 * array matches no row.
 */
const listed = 'uniqueId IN (SELECT value FROM json_each($ids))';

/** One account's notices on this device, with what the person has done with each. */
export class NoticesLocalDataSource {
  private readonly localStore: LocalStore;
  private readonly account: WhichAccount;

  constructor(localStore: LocalStore, account: WhichAccount) {
    this.localStore = localStore;
    this.account = account;
  }

  async getAllNotices(): Promise<NoticeItemEntity[]> {
    // Cleared rows are still in the table and must be filtered out here.
    const rows = await this.run({
      sql: `SELECT * FROM notices WHERE ${own} AND cleared_at IS NULL ORDER BY uniqueId DESC`,
    });
    return rows.map(NoticeModel.fromMap);
  }

  /** What the server no longer lists goes, and so does what has run out. */
  async syncNotices(notices: readonly NoticeItemEntity[]): Promise<void> {
    const $now = Date.now();
    // An empty list deletes all rows of this account, so a failed fetch must not be passed in as
    // one. Expired rows go last, which also removes a notice that arrived already expired. Those
    // without an end stay, since a comparison with NULL is not true.
    await this.run(
      {
        sql: `DELETE FROM notices WHERE ${own} AND NOT ${listed}`,
        bind: { $ids: JSON.stringify(notices.map(({ uniqueId }) => uniqueId)) },
      },
      ...notices.map((notice) => this.insertOrUpdate(notice, $now)),
      { sql: `DELETE FROM notices WHERE ${own} AND expires_at <= $now`, bind: { $now: ServerClock.at() } },
    );
  }

  async markAsRead($id: string): Promise<void> {
    await this.run({ sql: `UPDATE notices SET read = 1 WHERE ${own} AND uniqueId = $id`, bind: { $id } });
  }

  async markAllAsRead(): Promise<void> {
    await this.run({ sql: `UPDATE notices SET read = 1 WHERE ${own}` });
  }

  async countAShowing(ids: readonly string[]): Promise<void> {
    // `IS NOT` also holds against NULL, so the first showing is counted. With `!=`, a row never
    // shown before would be skipped.
    await this.run({
      // The last condition keeps a statement that is run twice from counting twice.
      sql: `UPDATE notices SET shown_count = shown_count + 1, last_shown_at = $now
        WHERE ${own} AND ${listed} AND last_shown_at IS NOT $now`,
      bind: { $ids: JSON.stringify(ids), $now: Date.now() },
    });
  }

  /** The rows stay: without them, the next fetch would bring the notices back as new ones. */
  async clearForThisPerson(ids: readonly string[]): Promise<void> {
    // A notice that must be read can't be cleared, and one cleared earlier keeps its first time.
    await this.run({
      sql: `UPDATE notices SET cleared_at = $now
        WHERE ${own} AND ${listed} AND cleared_at IS NULL AND show_style != 'must_read'`,
      bind: { $ids: JSON.stringify(ids), $now: Date.now() },
    });
  }

  /**
   * Unlike clearing, this removes the row and its marks: if the server lists the notice again, it
   * is inserted as a new one.
   */
  async forgetOne($id: string): Promise<void> {
    await this.run({ sql: `DELETE FROM notices WHERE ${own} AND uniqueId = $id`, bind: { $id } });
  }

  /** A row that is there keeps its time and the person's marks. */
  private insertOrUpdate(notice: NoticeItemEntity, $now: number): Statement {
    // The keys of `toMap` serve as columns and parameters alike: `title` gives the column `title`
    // and the parameter `$title`. Only names go into the SQL text, joined by commas; the values
    // are bound.
    const values = Object.entries(NoticeModel.toMap(notice));
    const columns = values.map(([column]) => column);
    return {
      sql: `INSERT INTO notices (account_scope_id, customer_server_id, account_id, received_at, ${columns})
        VALUES ($scope, $server, $account, $now, ${columns.map((column) => `$${column}`)})
        ON CONFLICT (account_scope_id, uniqueId)
        DO UPDATE SET ${columns.map((column) => `${column} = $${column}`)}`,
      bind: {
        ...Object.fromEntries(values.map(([column, value]) => [`$${column}`, value])),
        $server: this.account.serverId,
        $account: this.account.accountId,
        $now,
      },
    };
  }

  private async run(...statements: Statement[]): Promise<readonly Row[]> {
    const database = await this.localStore.database;
    const $scope = this.account.scopeId;
    // `$scope` is spread in last, so no statement can put another account's scope in its place.
    return database.run(...statements.map(({ sql, bind }) => ({ sql, bind: { ...bind, $scope } })));
  }
}
