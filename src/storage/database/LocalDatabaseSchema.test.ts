/*
 * Builds files as earlier versions would have left them, runs prepare on them and looks at the
 * result: unscoped rows are put aside or dropped, while scoped tables gain the columns they lack
 * and keep their rows.
 */
import { expect, it } from 'vitest';
import { LocalDatabaseSchema } from './LocalDatabaseSchema.ts';
import { memoryConnection } from './memoryDatabase.fixture.ts';
import { type Connection, prepare } from './sqlite.ts';

async function fileOfVersion(version: number, sql: string): Promise<Connection> {
  const connection = await memoryConnection();
  connection.exec(`${sql}; PRAGMA user_version = ${version}`);
  return connection;
}

/**
 * The indexes that SQLite makes by itself for a key have no sql, so LIKE passes them over. The
 * pattern fits CREATE UNIQUE INDEX as well.
 */
const indexesOf = (connection: Connection, table: string) =>
  connection.selectValues('SELECT name FROM sqlite_master WHERE tbl_name = ? AND sql LIKE ? ORDER BY name', [
    table,
    'CREATE%INDEX%',
  ]);

/**
 * The missing account_scope_id in channels is enough to send both tables aside. The index has a
 * name that the current schema uses too.
 */
const unscopedChannels = `
  CREATE TABLE channels (id INTEGER PRIMARY KEY, name TEXT NOT NULL);
  INSERT INTO channels VALUES (1, 'Dock 4');
  CREATE TABLE quick_messages (id INTEGER PRIMARY KEY, text TEXT,
    channel_id INTEGER REFERENCES channels(id) ON DELETE CASCADE);
  CREATE INDEX idx_cqm_channel_id ON quick_messages(channel_id);
  INSERT INTO quick_messages VALUES (1, 'On my way', 1)`;

it('puts rows aside that belong to no account, with the texts that point at them', async () => {
  const connection = await fileOfVersion(2, unscopedChannels);
  prepare(connection);

  expect(connection.selectValue('PRAGMA user_version')).toBe(3);
  expect(connection.selectValue('SELECT name FROM legacy_channels_v1')).toBe('Dock 4');
  expect(connection.selectValue('SELECT text FROM legacy_quick_messages_v1')).toBe('On my way');
  expect(connection.selectValue('SELECT count(*) FROM channels')).toBe(0);
  // The first name was taken by the old table's index. It can be on the new table only because the
  // old index was dropped.
  expect(indexesOf(connection, 'quick_messages')).toEqual(['idx_cqm_channel_id', 'idx_cqm_channel_sort']);

  // A new channel takes its own texts along, and nothing of the old ones.
  connection.exec(`
    INSERT INTO channels (id, name, created_at, updated_at) VALUES (1, 'Gate', 0, 0);
    INSERT INTO quick_messages (channel_id, text, created_at, updated_at) VALUES (1, 'Open', 0, 0);
    DELETE FROM channels`);
  // Both the new text and the old one have channel_id 1. Only the new one is deleted, because the
  // old table's foreign key followed the renamed channels.
  expect(connection.selectValue('SELECT count(*) FROM quick_messages')).toBe(0);
  expect(connection.selectValue('SELECT count(*) FROM legacy_quick_messages_v1')).toBe(1);
});

it('drops them where there are older ones aside already', async () => {
  const connection = await fileOfVersion(
    2,
    `${unscopedChannels};
    CREATE TABLE legacy_channels_v1 (name TEXT); INSERT INTO legacy_channels_v1 VALUES ('older');
    CREATE TABLE legacy_quick_messages_v1 (text TEXT)`,
  );
  prepare(connection);
  // 'Dock 4' is not added to what was put aside earlier.
  expect(connection.selectValues('SELECT name FROM legacy_channels_v1')).toEqual(['older']);
  expect(connection.selectValue('SELECT count(*) FROM channels')).toBe(0);
  // The odd spelling checks that case does not matter in column names.
  expect(LocalDatabaseSchema.columnExists(connection, 'quick_messages', 'SORT_order')).toBe(true);
});

it('adds the columns that a table lacks before it needs them, and keeps the rows', async () => {
  const connection = await fileOfVersion(
    3,
    `CREATE TABLE channels (id INTEGER PRIMARY KEY AUTOINCREMENT, account_scope_id TEXT NOT NULL,
      name TEXT NOT NULL, created_at INTEGER NOT NULL, updated_at INTEGER NOT NULL);
    INSERT INTO channels VALUES (7, 'harbour::ada', 'Dock 4', 5, 5);
    CREATE TABLE notices (account_scope_id TEXT NOT NULL, uniqueId TEXT NOT NULL, title TEXT NOT NULL,
      description TEXT NOT NULL, read INTEGER NOT NULL DEFAULT 0, PRIMARY KEY (account_scope_id, uniqueId));
    INSERT INTO notices VALUES ('harbour::ada', 'n1', 'Tide', 'High at six', 1)`,
  );
  // The second run has to find everything in place, as SQLite refuses to add a column twice.
  prepare(connection);
  prepare(connection);

  expect(connection.selectObject('SELECT id, can_speak, icon, deleted_at FROM channels')).toEqual({
    id: 7,
    can_speak: 0,
    icon: '',
    deleted_at: null,
  });
  // received_at has no default in the schema, so the old row gets 0. priority brings its own
  // default.
  expect(connection.selectObject('SELECT read, received_at, cleared_at, priority FROM notices')).toEqual({
    read: 1,
    received_at: 0,
    cleared_at: null,
    priority: 'normal',
  });
  // The file's table had none of the three columns of this index.
  expect(indexesOf(connection, 'channels')).toContain('idx_channels_remote');
});
