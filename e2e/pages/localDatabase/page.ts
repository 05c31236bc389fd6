/*
 * Gives a test direct access to the app's local database in a real browser, through
 * window.databasePage. The functions share one LocalStore, so raw statements, parallel writes and
 * the channel repository all meet in the same database. Values go back as plain arrays and numbers
 * that can cross from the window to the test.
 */
import { ChannelListRepository } from '../../../src/account/channels/ChannelListRepository.ts';
import { ChannelsLocalDataSource } from '../../../src/account/channels/ChannelsLocalDataSource.ts';
import { CustomerChannelListResponseModel } from '../../../src/account/contract/CustomerChannelListResponseModel.ts';
import { browserBackends } from '../../../src/storage/browserBackends.ts';
import { LocalStore } from '../../../src/storage/database/LocalStore.ts';
import { SharedPrefsStorageService } from '../../../src/storage/SharedPrefsStorageService.ts';

/** What localDatabase.test.ts calls in its windows. */
const page = {
  localStore: new LocalStore(),

  async run(...statements: string[]): Promise<unknown[]> {
    const database = await page.localStore.database;
    // All statements go into a single run call, in the order given.
    return [...(await database.run(...statements.map((sql) => ({ sql }))))];
  },

  // The inserts start together, without one waiting for another, so they compete for the database.
  // With from "a" and times 2 the texts are "a 0" and "a 1". One failure rejects the whole call.
  async write(from: string, times: number): Promise<void> {
    const database = await page.localStore.database;
    const sql = `INSERT INTO quick_messages (channel_id, text, created_at, updated_at) VALUES (1, $text, 0, 0)`;
    await Promise.all(
      Array.from({ length: times }, (_, index) => database.run({ sql, bind: { $text: `${from} ${index}` } })),
    );
  },

  // Removes just the stored key and leaves the database itself alone.
  loseTheKey: async () => (await browserBackends()).secure.remove('corvane_local_db_sqlcipher_key_v1'),

  async syncChannels(count: number): Promise<number> {
    const prefs = await new SharedPrefsStorageService(browserBackends).init();
    const channels = Array.from({ length: count }, (_, index) => ({
      channel_id: crypto.randomUUID(),
      name: `Channel ${index}`,
      permissions: { can_listen: true, can_speak: true },
    }));
    // The repository is the app's own, but its list comes from this stub instead of a server, with
    // new random ids on each call.
    const repository = new ChannelListRepository(new ChannelsLocalDataSource(page.localStore, prefs), {
      listChannels: async () => CustomerChannelListResponseModel.fromJson({ channels, policy_revision: 1 }),
    });
    const list = await repository.getAllChannels();
    // A failed result counts as 0, the same as an empty list.
    return list.ok ? list.value.length : 0;
  },
};

declare global {
  interface Window {
    databasePage: typeof page;
  }
}
window.databasePage = page;
