import { delay, distinctUntilChanged, map, of, switchMap, timer } from 'rxjs';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { activeChannel } from '../../channel/activeChannel.ts';
import { type ChannelListState, isRead } from '../../channel/bloc/ChannelListBloc.ts';
import { channelToMoveToWhenTakenOff } from '../../channel/list/channelToMoveToWhenTakenOff.ts';
import { leaveChannelThatWasTakenAway } from '../../channel/list/leaveChannelThatWasTakenAway.ts';
import { type LostChannel, lostChannel } from '../../channel/list/lostChannel.ts';
import { ownSosIsOver } from '../../channel/list/ownSosIsOver.ts';
import { sayWhereTheyGo } from '../../channel/list/sayWhereTheyGo.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { isAccessory } from '../../voice/AudioOutputOption.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import type { TunedChannel } from './TunedChannel.ts';
import { TuningState } from './TuningState.ts';
import type { WayToAChannel } from './WayToAChannel.ts';

/** A channel that comes and goes must not take them along each time. */
const oneReturnIn = 60_000;
/** A channel that is gone for a moment comes back, and with it whoever calls for help there. */
const isHeardAgainWithin = 10_000;

/** What the app does by itself for somebody who has lost their channel: it goes to another one, and back when it can. */
export class WayBack {
  private readonly tuned: TunedChannel;
  private readonly way: WayToAChannel;
  private cameBackAt = Number.NEGATIVE_INFINITY;
  private later: ReturnType<typeof setTimeout> | undefined;
  /** They call for help, and the service has let nobody hear them for a while. */
  private callsInVain = false;
  /** The channels that the service has refused them since they call for help. */
  private refused: ReadonlySet<string> = new Set();

  constructor(tuned: TunedChannel, way: WayToAChannel) {
    this.tuned = tuned;
    this.way = way;
  }

  follow(): void {
    const { following, services } = this.tuned;
    const { list, session, turns } = services;
    following.add(list.state.subscribe((channels) => this.hearOfTheChannels(channels)));
    following.add(
      ownSosIsOver(session.ownSos).subscribe(() => {
        this.refused = new Set();
        this.hearOfTheChannels(list.state.value);
      }),
    );
    const callingInVain = session.ownSos.pipe(
      map(({ kind }) => kind === 'unconfirmed' || kind === 'waiting'),
      distinctUntilChanged(),
      switchMap((isUnheard) => (isUnheard ? timer(isHeardAgainWithin).pipe(map(() => true)) : of(false))),
    );
    following.add(
      callingInVain.subscribe((inVain) => {
        this.callsInVain = inVain;
        if (inVain) this.hearOfTheChannels(list.state.value);
      }),
    );
    // Not within the release of the talk button.
    following.add(
      turns
        .turnsOf('wayBack')
        .pipe(delay(0))
        .subscribe(() => this.comeBack()),
    );
    following.add(() => clearTimeout(this.later));
  }

  /** After a call that was taken from the pocket. Whatever keeps them from it leaves them the offer. */
  async comeBackTo(lost: LostChannel): Promise<void> {
    const { sound, session } = this.tuned.services;
    const outputs = await sound.availableOutputs();
    const channel = this.mayGoNow && this.tuned.find(lost);
    if (!channel || !outputs.some(({ route }) => isAccessory(route))) return;
    this.tuned.select(channel);
    if (await session.keepTheAppAwake()) this.goBackTo(channel);
  }

  /**
   * Whoever calls for help doesn't wait for a channel that the service refuses them, though the list still has it. One that
   * does so only for now is given a moment, and is left for no channel that would end the SOS.
   */
  goOnElsewhere({ from, isForNow = false }: { from?: LostChannel; isForNow?: boolean } = {}): boolean {
    const { name, services } = this.tuned;
    const mayPass = OwnSos.isOut(services.session.ownSos.value) && !this.callsInVain;
    if (isForNow && mayPass) return false;
    const lost = from ?? { id: activeChannel(services.store), name, to: 'aRefusal' };
    this.refused = new Set([...this.refused, lost.id]);
    if (this.moveFrom(lost, { takesSos: isForNow })) return true;
    // Where none takes them, they wait for the first.
    const first = lostChannel().value;
    const home = isForNow && first?.to === 'aRefusal' && first.id !== lost.id && this.tuned.find(first);
    if (home) this.goBackTo(home);
    return Boolean(home);
  }

  /** As long as the list is not known, the dial stands where it stood. */
  private hearOfTheChannels(list: ChannelListState): void {
    const { tuned } = this;
    const { channels, failure } = list;
    const isLoading = !isRead(list);
    const isKnown = !isLoading && !failure;
    const id = this.roomTheyWant;
    const isGone = isKnown && id !== '' && !channels.some((one) => ChannelEntity.pttChannelId(one) === id);
    // Only the service takes a channel from somebody who calls for help. Until then the list doesn't count.
    if (isGone && !this.callsInVain && OwnSos.isUnderWay(tuned.services.session.ownSos.value)) return;

    const { name } = tuned;
    tuned.change({ channels, isLoading, failure: failure?.message.trim() || null });
    if (isGone) this.moveOn({ id, name, to: 'theManager' });
    else if (isKnown) this.stayOn(id);
  }

  /** Theirs, or the one that they are on their way to. */
  private get roomTheyWant(): string {
    const { state, services } = this.tuned;
    if (TuningState.isJoined(state.value)) return activeChannel(services.store);
    return this.way.isUnderWay ? state.value.selectedId : '';
  }

  private stayOn(id: string): void {
    const { tuned } = this;
    const { channels } = tuned.state.value;
    const channel = tuned.find({ id }) ?? tuned.entity ?? channels.find(ChannelEntity.canJoinForPtt);
    if (channel) tuned.select(channel);
    else tuned.change({ selected: '', selectedId: '' });

    const lost = lostChannel().value;
    if (lost?.to === 'aRefusal' && !tuned.find(lost)) {
      lostChannel().next({ ...lost, to: 'theManager' });
      if (!id) this.moveOn(lost);
    } else this.comeBack();
  }

  private moveOn(lost: LostChannel): void {
    const { tuned, way } = this;
    if (this.moveFrom(lost)) return;
    tuned.change({ selected: '', selectedId: '' });
    if (way.isUnderWay) {
      way.end();
      tuned.refuse(t('ptt.notOnYourList'), WarningIcon);
    } else leaveChannelThatWasTakenAway(tuned.services.store, () => way.end());
  }

  /** False where no other channel is open to them. */
  private moveFrom(lost: LostChannel, { takesSos = false } = {}): boolean {
    const { state, services } = this.tuned;
    const isClosed = (id: string | null) => id === lost.id || (id !== null && this.refused.has(id));
    const others = state.value.channels.filter(
      (one) => !isClosed(ChannelEntity.pttChannelId(one)) && (one.canSendSos || !takesSos),
    );
    const needsSos = services.session.ownSos.value.kind !== 'none';
    const next = channelToMoveToWhenTakenOff(others, lost.name, { needsSos });
    if (!next) return false;
    const isTheSame = next.name.trim() === lost.name;
    // Whoever is moved on from there as well still wants the first.
    if (!isTheSame) lostChannel().next(lostChannel().value ?? lost);
    VoiceTrace.event('channel.moved_off_taken_channel', {
      from: lost.id,
      to: ChannelEntity.pttChannelId(next),
    });
    if (!isTheSame) sayWhereTheyGo(t('ptt.movedOn', { lost: lost.name, channel: next.name }));
    this.goTo(next);
    return true;
  }

  /** To the channel that a manager had taken from them. */
  private comeBack(): void {
    clearTimeout(this.later);
    const lost = lostChannel().value;
    const channel = lost?.to === 'theManager' && this.mayGoNow && this.tuned.find(lost);
    if (!channel) return;
    const wait = this.cameBackAt + oneReturnIn - Date.now();
    if (wait > 0 && this.tuned.state.value.link !== 'notOnAChannel') {
      this.later = setTimeout(() => this.comeBack(), wait);
      return;
    }
    this.cameBackAt = Date.now();
    this.goBackTo(channel);
  }

  private get mayGoNow(): boolean {
    const { following, services } = this.tuned;
    const isFree = !following.closed && services.turns.turnOf('wayBack') === 'now';
    return isFree && AppPermissions.of(services.store).channelJoin;
  }

  private goBackTo(channel: ChannelEntity): void {
    lostChannel().next(null);
    sayWhereTheyGo(t('ptt.goesBack', { channel: channel.name }));
    this.goTo(channel);
  }

  private goTo(channel: ChannelEntity): void {
    this.tuned.select(channel);
    AudioPlayerHelper.playChannelChg();
    void this.way.setOut({ isBack: true });
  }
}
