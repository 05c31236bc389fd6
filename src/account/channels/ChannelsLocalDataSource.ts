import { readJson, readList, readObject, readText } from '../../host/readers.ts';
import { quietly } from '../../network/quietly.ts';
import type { LocalStore } from '../../storage/database/LocalStore.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { CustomerAccountScope, putNews } from '../CustomerAccountScope.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import { inTheKnownOrder, type KnownChannel } from './inTheKnownOrder.ts';
import { replaceChannels, rights, type WhoseChannels } from './replaceChannels.ts';

const tileTemplateKey = 'approved_map_tile_url_template';

/** What this device keeps of the channels of the account in force. */
export class ChannelsLocalDataSource {
  private readonly localStore: LocalStore;
  private readonly store: SharedPrefsStorageService;
  private waiting: { whose: WhoseChannels; answer: string } | null = null;
  private writing: Promise<void> | null = null;

  constructor(localStore: LocalStore, store: SharedPrefsStorageService) {
    this.localStore = localStore;
    this.store = store;
  }

  async getAllChannels(): Promise<ChannelEntity[]> {
    await this.writing;
    const database = await this.localStore.database;
    const rows = await database.run({
      sql: `SELECT id, remote_channel_id, name, policy_revision, ${rights} FROM channels
        WHERE account_scope_id = $scope AND deleted_at IS NULL ORDER BY id`,
      bind: { $scope: CustomerAccountScope.databaseScopeId(this.store) },
    });
    return rows.map(ChannelEntity.fromRow);
  }

  /**
   * Keeps the server's answer to somebody who is still in, and gives its channels in the order of the stored ones. That
   * order stands in the settings too, so that a start need not wait for the database.
   */
  async replaceServerApprovedChannels(
    list: CustomerChannelListResponseModel,
    whose: WhoseChannels,
  ): Promise<CustomerChannelListResponseModel> {
    // A long answer keeps the page busy at each step. It may draw in between.
    await aMoment();
    const known = this.knownChannels(whose) ?? (await this.getAllChannels().catch(() => []));
    const ordered = { ...list, channels: inTheKnownOrder(list.channels, known) };
    await aMoment();
    if (whose.scopeId !== CustomerAccountScope.databaseScopeId(this.store)) return ordered;
    const answer = JSON.stringify(CustomerChannelListResponseModel.toJson(ordered));
    // Readers have it at once; the disk takes its time.
    void quietly(() => this.keepInTheSettings(whose, ordered, answer));
    this.waiting = { whose, answer };
    this.writing ??= this.writeWhatWaits();
    return ordered;
  }

  /** Of the answers that come while another one is being written, only the newest is written. */
  private async writeWhatWaits(): Promise<void> {
    while (this.waiting) {
      await aMoment();
      const { whose, answer } = this.waiting;
      this.waiting = null;
      await quietly(async () => {
        const database = await this.localStore.database;
        // An account that was deleted in the meantime must not come back. Its settings go first.
        if (!this.store.hasKey(orderKey(whose))) return;
        await this.localStore.timed('replacing the channel list', () =>
          database.run(...replaceChannels(whose, answer)),
        );
      });
    }
    this.writing = null;
  }

  /** To be asked before the server is: another account may have come by the time that it answers. */
  whoseChannels(): WhoseChannels {
    return {
      scopeId: CustomerAccountScope.databaseScopeId(this.store),
      serverId: CustomerAccountScope.activeServerId(this.store),
      accountId: CustomerAccountScope.activeAccountId(this.store) ?? 'legacy_single_account',
    };
  }

  /** Null where only the database can tell. */
  private knownChannels(whose: WhoseChannels): KnownChannel[] | null {
    const text = this.store.getStringValue(orderKey(whose));
    if (!text) return null;
    return readList(readJson(text)).map((channel) => {
      const { id, name } = readObject(channel) ?? {};
      return { serverChannelId: readText(id), name: readText(name) ?? '' };
    });
  }

  /** The voice service and the map read the answer. */
  private async keepInTheSettings(
    whose: WhoseChannels,
    { channels, approvedMapTileUrlTemplate: tiles }: CustomerChannelListResponseModel,
    answer: string,
  ): Promise<void> {
    const order = channels.map(({ channelId, name }) => ({ id: channelId, name }));
    await Promise.all([
      putNews(this.store, 'customer_channel_cache', answer),
      putNews(this.store, orderKey(whose), JSON.stringify(order)),
      putNews(this.store, tileTemplateKey, tiles || null),
    ]);
  }
}

const orderKey = ({ scopeId }: WhoseChannels): PlainKey => `channel_order::${scopeId}`;
const aMoment = () => new Promise((resolve) => setTimeout(resolve));
