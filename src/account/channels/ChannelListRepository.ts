import { serverProductName } from '../../ui/texts/serverProductName.ts';
import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';
import type { PlainFailure, Result } from '../failure.ts';
import type { CustomerAuthRemoteDataSource } from '../session/CustomerAuthRemoteDataSource.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { ChannelEntity } from './ChannelEntity.ts';
import type { ChannelsLocalDataSource } from './ChannelsLocalDataSource.ts';
import { type ChannelPlace, inTheKnownOrder } from './inTheKnownOrder.ts';
import type { WhoseChannels } from './replaceChannels.ts';

/** The channels the signed-in person may use: as the server says, and without a network as it said last. */
export class ChannelListRepository {
  private readonly local: ChannelsLocalDataSource;
  private readonly remote: Pick<CustomerAuthRemoteDataSource, 'listChannels'>;
  private last: { readonly scopeId: string; readonly places: readonly ChannelPlace[] } | null = null;

  constructor(local: ChannelsLocalDataSource, remote: Pick<CustomerAuthRemoteDataSource, 'listChannels'>) {
    this.local = local;
    this.remote = remote;
  }

  /** As the server named them last. */
  storedChannels(): Promise<ChannelEntity[]> {
    return this.local.getAllChannels();
  }

  async getAllChannels(): Promise<Result<ChannelEntity[]>> {
    const whose = this.local.whoseChannels();
    const channels = await this.channelsOf(whose);
    return this.local.isInForce(whose) ? channels : this.getAllChannels();
  }

  private async channelsOf(whose: WhoseChannels): Promise<Result<ChannelEntity[]>> {
    const visit = AccountVisit.current.value;
    // Before the server: the database may have to be opened for it.
    const stored = this.stored();
    try {
      const answer = await this.remote.listChannels();
      const known = await stored;
      // A long answer keeps the page busy at each step. It may draw in between.
      await aMoment();
      const before = this.last?.scopeId === whose.scopeId ? this.last.places : known.ok ? known.value : [];
      const { channels, places } = inTheKnownOrder(answer.channels, before);
      this.last = { scopeId: whose.scopeId, places };
      const list = { ...answer, channels };
      await aMoment();
      // Whoever is leaving must not leave them to the next account.
      if (!visit?.isOver) this.local.replaceServerApprovedChannels(list, whose);
      return { ok: true, value: ChannelEntity.fromAnswer(list) };
    } catch (error) {
      const notSynced = whyNotSynced(error);
      // Where the server has refused, the stored list must not be used either.
      if (notSynced.failure.kind !== 'NetworkFailure') return notSynced;
      const known = await stored;
      return known.ok && known.value.length === 0 ? notSynced : known;
    }
  }

  private async stored(): Promise<Result<ChannelEntity[]>> {
    try {
      return { ok: true, value: await this.local.getAllChannels() };
    } catch {
      return failed('DatabaseFailure', 'The channels could not be read on this device.');
    }
  }
}

const aMoment = () => new Promise((resolve) => setTimeout(resolve));

function whyNotSynced(error: unknown): { ok: false; failure: PlainFailure } {
  if (!(error instanceof AccountRepositoryException)) {
    return failed('NetworkFailure', `Your channels could not be fetched from ${serverProductName}.`);
  }
  if (error.code === 'malformed_channels_response') {
    return failed('ServerFailure', `${serverProductName} returned an unreadable channel list.`);
  }
  // Where nobody has decided anything, the stored list holds.
  switch (error.means.about === 'nothing' ? null : error.userState) {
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
