import type { LocalStore } from '../../storage/database/LocalStore.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import { replaceChannels, rights, type WhoseChannels } from './replaceChannels.ts';

interface Waiting {
  whose: WhoseChannels;
  answer: CustomerChannelListResponseModel;
}

/** The channels of the account in force, as the local database has them. */
export class ChannelsLocalDataSource {
  private readonly localStore: LocalStore;
  private readonly store: SharedPrefsStorageService;
  private waiting: Waiting | null = null;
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
  replaceServerApprovedChannels(answer: CustomerChannelListResponseModel): Promise<void> {
    this.waiting = { whose: this.whoseChannels(), answer };
    this.writing ??= this.writeWhatWaits();
    return this.writing;
  }

  private async writeWhatWaits(): Promise<void> {
    try {
      const database = await this.localStore.database;
      while (this.waiting) {
        const { whose, answer } = this.waiting;
        this.waiting = null;
        // Whoever has left in the meantime may be deleted, and must not come back.
        if (whose.scopeId !== CustomerAccountScope.databaseScopeId(this.store)) continue;
        const statements = replaceChannels(whose, CustomerChannelListResponseModel.toJson(answer));
        await this.localStore.timed('replacing the channel list', () => database.run(...statements));
      }
    } finally {
      this.writing = null;
    }
  }

  private whoseChannels(): WhoseChannels {
    return {
      scopeId: CustomerAccountScope.databaseScopeId(this.store),
      serverId: CustomerAccountScope.activeServerId(this.store),
      accountId: CustomerAccountScope.activeAccountId(this.store) ?? 'legacy_single_account',
    };
  }
}

declare module '../../services.ts' {
  interface ServiceTypes {
    ChannelsLocalDataSource: ChannelsLocalDataSource;
  }
}
