import { rememberingTheLast } from '../../storage/rememberingTheLast.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerChannelListResponseModel } from '../contract/CustomerChannelListResponseModel.ts';

const listIn = rememberingTheLast((text) => CustomerChannelListResponseModel.fromJson(JSON.parse(text)));

/** What the server said last to the account in force; null when there is nothing that can be read. */
export function lastChannelList(store: SharedPrefsStorageService): CustomerChannelListResponseModel | null {
  try {
    return listIn(store.getStringValue('customer_channel_cache') ?? '');
  } catch {
    return null;
  }
}
