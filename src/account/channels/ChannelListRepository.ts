import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { serverProductName } from '../../ui/texts/serverProductName.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import type { PlainFailure, Result } from '../failure.ts';
import type { CustomerAuthRemoteDataSource } from '../session/CustomerAuthRemoteDataSource.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import type { ChannelsLocalDataSource } from './ChannelsLocalDataSource.ts';

/** The channels the signed-in person may use: as the server says, and without a network as it said last. */
export class ChannelListRepository {
  private readonly local: ChannelsLocalDataSource;
  private readonly remote: Pick<CustomerAuthRemoteDataSource, 'listChannels'>;
  private readonly store: SharedPrefsStorageService;

  constructor(
    local: ChannelsLocalDataSource,
    remote: Pick<CustomerAuthRemoteDataSource, 'listChannels'>,
    store: SharedPrefsStorageService,
  ) {
    this.local = local;
    this.remote = remote;
    this.store = store;
  }

  /** As the server named them last. */
  storedChannels(): Promise<ChannelEntity[]> {
    return this.local.getAllChannels();
  }

  async getAllChannels(): Promise<Result<ChannelEntity[]>> {
    const asked = CustomerAccountScope.databaseScopeId(this.store);
    const channels = await this.channelsNow();
    const isStillThere = CustomerAccountScope.databaseScopeId(this.store) === asked;
    return isStillThere ? channels : this.getAllChannels();
  }

  private async channelsNow(): Promise<Result<ChannelEntity[]>> {
    const synced = await this.sync();
    // Where the server has refused, the stored list must not be used either.
    if (synced.ok || synced.failure.kind !== 'NetworkFailure') return synced;
    try {
      const stored = await this.local.getAllChannels();
      return stored.length > 0 ? { ok: true, value: stored } : synced;
    } catch {
      return failed('DatabaseFailure', 'The channels could not be read on this device.');
    }
  }

  private async sync(): Promise<Result<ChannelEntity[]>> {
    try {
      const whose = this.local.whoseChannels();
      const answer = await this.remote.listChannels();
      const kept = await this.local.replaceServerApprovedChannels(answer, whose);
      return { ok: true, value: ChannelEntity.fromAnswer(kept) };
    } catch (error) {
      return whyNotSynced(error);
    }
  }
}

function whyNotSynced(error: unknown): { ok: false; failure: PlainFailure } {
  if (!(error instanceof AccountRepositoryException)) {
    return failed('NetworkFailure', `Your channels could not be fetched from ${serverProductName}.`);
  }
  if (error.code === 'malformed_channels_response') {
    return failed('ServerFailure', `${serverProductName} returned an unreadable channel list.`);
  }
  switch (error.userState) {
    case 'signInAgain':
    case 'checkCredentials':
      return failed('UnAuthorizedFailure', 'Sign in again to refresh your channel list.');
    case 'waitingForApproval':
    case 'accessDisabled':
    case 'policyDenied':
      return failed(
        'ForbiddenFailure',
        `${serverProductName} denied access to channels for this account or device.`,
      );
    default:
      return failed(
        'NetworkFailure',
        error.message.trim() || `Could not sync channels from ${serverProductName}.`,
      );
  }
}

function failed(kind: PlainFailure['kind'], message: string): { ok: false; failure: PlainFailure } {
  return { ok: false, failure: { kind, message } };
}
