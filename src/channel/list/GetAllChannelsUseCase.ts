/*
 * Fetches the channel list from the repository and hands a success on untouched, while a failure
 * of whatever kind comes out as a `DatabaseFailure` that keeps only the message, so callers can't
 * tell the causes apart.
 */
import type { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { ChannelListRepository } from '../../account/channels/ChannelListRepository.ts';
import type { BaseUseCaseNoParams, Result } from '../../account/failure.ts';

export class GetAllChannelsUseCase implements BaseUseCaseNoParams<ChannelEntity[]> {
  private readonly repository: Pick<ChannelListRepository, 'getAllChannels'>;

  constructor(repository: Pick<ChannelListRepository, 'getAllChannels'>) {
    this.repository = repository;
  }

  async execute(): Promise<Result<ChannelEntity[]>> {
    const channels = await this.repository.getAllChannels();
    if (channels.ok) return channels;
    return { ok: false, failure: { kind: 'DatabaseFailure', message: channels.failure.message } };
  }
}
