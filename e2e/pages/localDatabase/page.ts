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
    return [...(await database.run(...statements.map((sql) => ({ sql }))))];
  },

  async write(from: string, times: number): Promise<void> {
    const database = await page.localStore.database;
    const sql = `INSERT INTO quick_messages (channel_id, text, created_at, updated_at) VALUES (1, $text, 0, 0)`;
    await Promise.all(
      Array.from({ length: times }, (_, index) => database.run({ sql, bind: { $text: `${from} ${index}` } })),
    );
  },

  loseTheKey: async () => (await browserBackends()).secure.remove('corvane_local_db_sqlcipher_key_v1'),

  /** Gives how long the page could do nothing else, at most. */
  async syncChannels(count: number): Promise<number> {
    const prefs = await new SharedPrefsStorageService(browserBackends).init();
    const channels = Array.from({ length: count }, (_, index) => ({
      channel_id: crypto.randomUUID(),
      name: `Channel ${index}`,
      permissions: { can_listen: true, can_speak: true },
    }));
    const answer = JSON.stringify({ channels, policy_revision: 1 });
    const repository = new ChannelListRepository(
      new ChannelsLocalDataSource(page.localStore, prefs),
      { listChannels: async () => CustomerChannelListResponseModel.fromJson(JSON.parse(answer)) },
      prefs,
    );
    await page.localStore.database;

    const blocked = [0];
    const observer = new PerformanceObserver((list) => {
      blocked.push(...list.getEntries().map(({ duration }) => duration));
    });
    await new Promise(requestAnimationFrame);
    observer.observe({ type: 'longtask' });
    const list = await repository.getAllChannels();
    await new Promise((resolve) => setTimeout(resolve, 100));
    observer.disconnect();
    if (!list.ok || list.value.length !== count) throw new Error('Not the list that was synced.');
    return Math.max(...blocked);
  },
};

declare global {
  interface Window {
    databasePage: typeof page;
  }
}
window.databasePage = page;
