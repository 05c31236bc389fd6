import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { channelToMoveToWhenTakenOff } from '../../channel/list/channelToMoveToWhenTakenOff.ts';
import type { NamedChannel } from '../../channel/NamedChannel.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import type { TunedChannel } from './TunedChannel.ts';

const idOf = (channel: ChannelEntity) => ChannelEntity.pttChannelId(channel) ?? '';

/** The channels that somebody may join: those on their list, but for those that the service keeps them off. */
export class OpenChannels {
  private readonly tuned: TunedChannel;
  /** Until their call for help is over or all are asked again, or until one leaves the list, is chosen or lets them on. */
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
    return this.tuned.state.value.channels.some((one) => idOf(one) === id);
  }

  find(one: NamedChannel | null): ChannelEntity | null {
    const channel = one && this.tuned.find(one);
    return channel && !this.refused.has(idOf(channel)) ? channel : null;
  }

  /** They have all refused whoever calls for help, and are asked again. */
  mayAllTakeThem(): void {
    this.refused.clear();
  }

  /**
   * In place of one that is closed to them, their own before all others. Null where none is open.
   *
   * Whoever calls for help needs one that takes an SOS, and waits for it where it refuses them only for now: any other
   * ends their call. But where there is none, they can at least talk on that.
   */
  nextBest(lost: NamedChannel, own: NamedChannel | null, sos: OwnSos): ChannelEntity | null {
    const { channels } = this.tuned.state.value;
    const home = own && this.tuned.find(own);
    const best = (fits: (channel: ChannelEntity) => boolean) => {
      const fitting = channels.filter(fits);
      return fitting.find((one) => one === home) ?? channelToMoveToWhenTakenOff(fitting, lost.name);
    };
    const isOpen = (one: ChannelEntity) => idOf(one) !== lost.id && !this.refused.has(idOf(one));
    if (sos.kind === 'none') return best(isOpen);
    return (
      best((one) => one.canSendSos && isOpen(one)) ??
      best((one) => one.canSendSos && this.refused.get(idOf(one)) === 'forNow') ??
      best((one) => isOpen(one) && (one.canSpeak || !OwnSos.isUnderWay(sos)))
    );
  }
}
