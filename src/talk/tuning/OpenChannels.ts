import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { channelToMoveToWhenTakenOff } from '../../channel/list/channelToMoveToWhenTakenOff.ts';
import type { NamedChannel } from '../../channel/NamedChannel.ts';
import type { TunedChannel } from './TunedChannel.ts';

interface Needs {
  /** They have called for help. */
  readonly sos: boolean;
  /** Their own channel may take them again in a moment, and is left for none that would end their SOS. */
  readonly onlyWithSos: boolean;
}

/** The channels that somebody may join: those on their list, but for those that the service keeps them off. */
export class OpenChannels {
  private readonly tuned: TunedChannel;
  /** Until their call for help is over, or until one leaves the list, is chosen again or lets them on. */
  private readonly refused = new Map<string, 'forNow' | 'forGood'>();

  constructor(tuned: TunedChannel) {
    this.tuned = tuned;
  }

  refuse(id: string, how: 'forNow' | 'forGood'): void {
    this.refused.set(id, how);
  }

  isRefusedForGood(id: string): boolean {
    return this.refused.get(id) === 'forGood';
  }

  /** It is chosen again, or has let them on. */
  mayTakeThem(id: string): void {
    this.refused.delete(id);
  }

  /** Once their call for help is over: those that refused them for now may take them again. */
  sosIsOver(): void {
    for (const [id, how] of this.refused) if (how === 'forNow') this.refused.delete(id);
  }

  listIsNew(): void {
    for (const id of this.refused.keys()) if (!this.isListed(id)) this.refused.delete(id);
  }

  isListed(id: string): boolean {
    return this.tuned.state.value.channels.some((one) => ChannelEntity.pttChannelId(one) === id);
  }

  find(one: NamedChannel | null): ChannelEntity | null {
    const channel = one && this.tuned.find(one);
    return channel && !this.refused.has(ChannelEntity.pttChannelId(channel) ?? '') ? channel : null;
  }

  /** In place of one that is closed to them. */
  nextBest(lost: NamedChannel, { sos, onlyWithSos }: Needs): ChannelEntity | null {
    const others = this.tuned.state.value.channels.filter((one) => {
      const id = ChannelEntity.pttChannelId(one) ?? lost.id;
      return id !== lost.id && !this.refused.has(id) && (one.canSendSos || !onlyWithSos);
    });
    return channelToMoveToWhenTakenOff(others, lost.name, { needsSos: sos });
  }

  /** Where none takes whoever calls for help, they wait for one that may yet do so, their own before all others. */
  toWaitFor(lost: NamedChannel, own: NamedChannel | null): ChannelEntity | null {
    const mayYet = [...this.refused].flatMap(([id, how]) => (how === 'forNow' ? id : []));
    const id = mayYet.find((one) => one === own?.id) ?? mayYet[0];
    return (id && id !== lost.id && this.tuned.find({ id })) || null;
  }

  /** Where all have refused whoever calls for help. */
  toAskAgain(own: NamedChannel | null): ChannelEntity | null {
    const takingSos = this.tuned.state.value.channels.filter(({ canSendSos }) => canSendSos);
    const channel = takingSos.find((one) => ChannelEntity.pttChannelId(one) === own?.id);
    return channel ?? channelToMoveToWhenTakenOff(takingSos, own?.name ?? '');
  }
}
