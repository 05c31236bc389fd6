import { AxiosError } from 'axios';
import { whatCameBack } from '../../network/ServerAnswer.ts';
import type { UpdateClient } from '../../reporting/updates/UpdateClient.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { NoticeItemEntity } from '../NoticeItemEntity.ts';

/** `refused`: the server was heard, but gave none. */
export type WhyNoNotices = 'refused' | 'noAnswer';

/** The notices of the branch in force, as the older update and notice service lists them. */
export class NoticesRemoteDataSource {
  private readonly client: UpdateClient;
  private readonly store: SharedPrefsStorageService;

  constructor(client: UpdateClient, store: SharedPrefsStorageService) {
    this.client = client;
    this.store = store;
  }

  /** A list that can't be read whole is none: half of one would delete the other half here. */
  async getNotices(): Promise<NoticeItemEntity[] | WhyNoNotices> {
    try {
      const { data } = await this.client.getNotices(WhichBranchIsAsking.from(this.store), 'android');
      return data?.map(NoticeItemEntity.fromJson) ?? 'refused';
    } catch (error) {
      return error instanceof AxiosError && whatCameBack(error).kind !== 'answered' ? 'noAnswer' : 'refused';
    }
  }
}

const WhichBranchIsAsking = {
  from(store: SharedPrefsStorageService): string {
    const code = store.getStringValue('active_customer_panel_code')?.trim() ?? '';
    // However they are encoded, one dot or two are steps in a path.
    return ['', '.', '..'].includes(code) ? 'unknown-branch' : code;
  },
};
