import { quietly } from '../../network/quietly.ts';
import type { LocalStore } from '../../storage/database/LocalStore.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import { replaceChannels, rights, type WhoseChannels } from './replaceChannels.ts';

const tileTemplateKey = 'approved_map_tile_url_template';

/** What this device keeps of the channels of the account in force. */
export class ChannelsLocalDataSource {
  private readonly localStore: LocalStore;
  private readonly store: SharedPrefsStorageService;
  private waiting: { whose: WhoseChannels; list: CustomerChannelListResponseModel } | null = null;
  private writing: Promise<void> | null = null;

  constructor(localStore: LocalStore, store: SharedPrefsStorageService) {
    this.localStore = localStore;
    this.store = store;
  }

  async getAllChannels(): Promise<ChannelEntity[]> {
    const database = await this.localStore.database;
    const rows = await database.run({
      sql: `SELECT id, remote_channel_id, name, policy_revision, ${rights} FROM channels
        WHERE account_scope_id = $scope AND deleted_at IS NULL ORDER BY id`,
      bind: { $scope: CustomerAccountScope.databaseScopeId(this.store) },
    });
    return rows.map(ChannelEntity.fromRow);
  }

  /** Of the answers that come while another one is being written, only the newest is written. */
  replaceServerApprovedChannels(list: CustomerChannelListResponseModel): Promise<void> {
    this.waiting = { whose: this.whoseChannels(), list };
    this.writing ??= this.writeWhatWaits();
    return this.writing;
  }

  private async writeWhatWaits(): Promise<void> {
    try {
      while (this.waiting) {
        // To read a long answer has kept the page busy. It may draw before we go on.
        await new Promise((resolve) => setTimeout(resolve));
        const { whose, list } = this.waiting;
        this.waiting = null;
        // An account that has left in the meantime may be deleted, and must not come back.
        if (whose.scopeId === CustomerAccountScope.databaseScopeId(this.store)) await this.keep(whose, list);
      }
    } finally {
      this.writing = null;
    }
  }

  private async keep(whose: WhoseChannels, list: CustomerChannelListResponseModel): Promise<void> {
    const answer = JSON.stringify(CustomerChannelListResponseModel.toJson(list));
    await quietly(() => this.keepForOthers(answer, list.approvedMapTileUrlTemplate));
    const database = await this.localStore.database;
    await this.localStore.timed('replacing the channel list', () =>
      database.run(...replaceChannels(whose, answer)),
    );
  }

  private whoseChannels(): WhoseChannels {
    return {
      scopeId: CustomerAccountScope.databaseScopeId(this.store),
      serverId: CustomerAccountScope.activeServerId(this.store),
      accountId: CustomerAccountScope.activeAccountId(this.store) ?? 'legacy_single_account',
    };
  }

  /** The voice service and the map read these. */
  private async keepForOthers(answer: string, tiles: string | null): Promise<void> {
    await Promise.all([
      this.store.setStringValue('customer_channel_cache', answer),
      tiles ? this.store.setStringValue(tileTemplateKey, tiles) : this.store.removeKey(tileTemplateKey),
    ]);
  }
}
