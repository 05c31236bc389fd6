/*
 * Checks, for a plain query and for the full scan alike, that an intact file stays in use and that
 * a damaged one gives way to a newly opened one.
 */
import { expect, it } from 'vitest';
import { DatabaseInUse } from './DatabaseInUse.ts';
import { memoryConnection } from './memoryDatabase.fixture.ts';
import type { Connection } from './sqlite.ts';

const count = (connection: Connection) => connection.selectValue('SELECT count(*) FROM notes');

it.each([
  ['a question that meets damage', (database: DatabaseInUse) => database.run(count)],
  ['the look at everything', (database: DatabaseInUse) => database.lookForDamage()],
])('goes on in a new file after %s', async (_what, find) => {
  const made: Connection[] = [];
  // Every opening adds to made, so its length tells how many files there have been.
  const open = async () => {
    const connection = await memoryConnection();
    connection.exec('CREATE TABLE notes (text); CREATE INDEX by_text ON notes(text)');
    made.push(connection);
    return connection;
  };
  const database = new DatabaseInUse(open, await open());
  await database.run((connection) => connection.exec("INSERT INTO notes VALUES ('Dock')"));
  await find(database);
  // One row and one opening: a search that finds nothing must not cost the stored note.
  expect([await database.run(count), made.length]).toEqual([1, 1]);

  // The table is said to begin where its index does.
  made[0]?.exec(`PRAGMA writable_schema = ON;
    UPDATE sqlite_master SET rootpage = 3 WHERE name = 'notes'; PRAGMA writable_schema = RESET`);
  await find(database);
  expect(made.length).toBe(2);
  // The note went with the first file. A count of 0 instead of an error shows that the new file
  // answers.
  expect(await database.run(count)).toBe(0);
});
