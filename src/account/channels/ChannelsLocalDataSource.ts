import { quietly } from '../../network/quietly.ts';
import type { LocalStore } from '../../storage/database/LocalStore.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope, putNews } from '../CustomerAccountScope.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import { lastChannelList } from './lastChannelList.ts';
import { replaceChannels, rights, type WhoseChannels } from './replaceChannels.ts';

/**
 * What this device keeps of the channels: those of the account in force in the settings, where the voice service and the
 * map read them too, and those of every account in the database, for when it comes back.
 */
export class ChannelsLocalDataSource {
  private readonly localStore: LocalStore;
  private readonly store: SharedPrefsStorageService;
  private waiting: { whose: WhoseChannels; answer: string } | null = null;
  private isWriting = false;

  constructor(localStore: LocalStore, store: SharedPrefsStorageService) {
    this.localStore = localStore;
    this.store = store;
  }

  /** Those of the account in force. A start finds them in the settings, and doesn't wait for the database. */
  async getAllChannels(): Promise<ChannelEntity[]> {
    const last = lastChannelList(this.store);
    if (last) return ChannelEntity.fromAnswer(last);
    const database = await this.localStore.database;
    const rows = await database.run({
      sql: `SELECT id, remote_channel_id, name, policy_revision, ${rights} FROM channels
        WHERE account_scope_id = $scope AND deleted_at IS NULL ORDER BY id`,
      bind: { $scope: this.whoseChannels().scopeId },
    });
    return rows.map(ChannelEntity.fromRow);
  }

  /** Readers have the list at once; the disk takes its time. */
  replaceServerApprovedChannels(list: CustomerChannelListResponseModel, whose: WhoseChannels): void {
    if (!this.isInForce(whose)) return;
    const answer = JSON.stringify(CustomerChannelListResponseModel.toJson(list));
    void putNews(this.store, 'customer_channel_cache', answer);
    void putNews(this.store, 'approved_map_tile_url_template', list.approvedMapTileUrlTemplate || null);
    this.waiting = { whose, answer };
    if (!this.isWriting) void this.writeWhatWaits();
  }

  whoseChannels(): WhoseChannels {
    return {
      scopeId: CustomerAccountScope.databaseScopeId(this.store),
      serverId: CustomerAccountScope.activeServerId(this.store),
      accountId: CustomerAccountScope.activeAccountId(this.store) ?? 'legacy_single_account',
    };
  }

  isInForce({ scopeId }: WhoseChannels): boolean {
    return scopeId === CustomerAccountScope.databaseScopeId(this.store);
  }

  /** Of the answers that come while another one is being written, only the newest is written. */
  private async writeWhatWaits(): Promise<void> {
    this.isWriting = true;
    while (this.waiting) {
      await quietly(() => this.localStore.database);
      const { whose, answer } = this.waiting;
      this.waiting = null;
      // An account that has left may be deleted, and must not come back.
      if (this.isInForce(whose)) await quietly(() => this.write(whose, answer));
    }
    this.isWriting = false;
  }

  private async write(whose: WhoseChannels, answer: string): Promise<void> {
    const database = await this.localStore.database;
    await this.localStore.timed('replacing the channel list', () =>
      database.run(...replaceChannels(whose, answer)),
    );
  }
}
