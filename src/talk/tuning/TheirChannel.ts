import { delay, distinctUntilChanged, first, map, merge, of, switchMap, timer } from 'rxjs';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { type ChannelListState, isRead } from '../../channel/bloc/ChannelListBloc.ts';
import type { SocketState } from '../../channel/bloc/SocketBloc.ts';
import { currentOrNextChannel } from '../../channel/currentOrNextChannel.ts';
import { isTheWayInClosed } from '../../channel/isTheWayInClosed.ts';
import { leaveChannelThatWasTakenAway } from '../../channel/list/leaveChannelThatWasTakenAway.ts';
import { ownSosIsOver } from '../../channel/list/ownSosIsOver.ts';
import { sayWhereTheyGo, takeBackWhereTheyGo } from '../../channel/list/sayWhereTheyGo.ts';
import { whyTheyAreOffIt } from '../../channel/list/whyTheyAreOffIt.ts';
import type { NamedChannel } from '../../channel/NamedChannel.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { ago } from '../../host/ago.ts';
import { appCameBack } from '../../host/appLifecycle.ts';
import { somebodyLooks } from '../../host/somebodyLooks.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { mayTakeTheVoiceFromACall } from '../mayTakeTheVoiceFromACall.ts';
import { OpenChannels } from './OpenChannels.ts';
import { StoredChoice } from './StoredChoice.ts';
import type { TunedChannel } from './TunedChannel.ts';
import { TuningState } from './TuningState.ts';
import type { WayToAChannel } from './WayToAChannel.ts';

/** A channel that comes and goes must not take them along each time. */
const oneReturnIn = 60_000;
/** A channel that is gone for a moment comes back, and with it whoever calls for help there. */
const isHeardAgainWithin = 10_000;
const asksAgainAfter = 10_000;

const idOf = ChannelEntity.pttChannelId;

/**
 * The channel that somebody has chosen. Only their own acts change it: whatever takes them off their channel says whether
 * that was their wish (`SocketBloc.goTo`, `SocketBloc.leave`). Where they should be is worked out from it anew with each
 * thing that happens, and the app brings them there:
 *
 * | they are                                        | then                                           |
 * | ----------------------------------------------- | ---------------------------------------------- |
 * | on a channel that is closed to them by now      | to their choice, or to the next best, at once  |
 * | elsewhere, and their choice is open             | back, when it is their turn                    |
 * | on none, and their choice has left their list   | to the next best, when it is their turn        |
 * | on none, and the service refuses their choice   | they stay off: they have read why              |
 * | calling for help, and no channel takes them     | all are asked again and again                  |
 * | off for a call                                  | nowhere, until `comeBackTo`, or they set out   |
 * | offered it back, and have not said no           | back, when it is their turn                    |
 */
export class TheirChannel {
  private readonly tuned: TunedChannel;
  private readonly way: WayToAChannel;
  private readonly open: OpenChannels;
  /** Null where they want to be on none. */
  private choice: NamedChannel | null = null;
  /** They are brought nowhere until they are offered it back, or set out again. */
  private isLeftForACall = false;
  /** The one that was offered back to them since, until they are on a channel, say no or choose anew. */
  private offered: NamedChannel | null = null;
  /** They had chosen it before this page began, and are led there or nowhere. Where it is closed by now, they are told once. */
  private fromBefore: 'untold' | 'told' | null = null;
  private cameBackAt = Number.NEGATIVE_INFINITY;
  private later: ReturnType<typeof setTimeout> | undefined;
  private askingAgain: ReturnType<typeof setTimeout> | undefined;
  /** The channel from which the app leads them to another one, as long as they have not heard of that. */
  private lost: string | null = null;
  /** They call for help, and the service has let nobody hear them for a while. */
  private callsInVain = false;

  constructor(tuned: TunedChannel, way: WayToAChannel) {
    this.tuned = tuned;
    this.way = way;
    this.open = new OpenChannels(tuned);
  }

  follow(): void {
    const { following, services } = this.tuned;
    const { list, session, turns } = services;
    following.add(list.state.subscribe((channels) => this.hearOfTheChannels(channels)));
    following.add(
      ownSosIsOver(session.ownSos).subscribe(() => {
        this.open.sosIsOver();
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
    const mayGoAgain = merge(
      turns.turnsOf('wayBack'),
      turns.turnsOf('wayToHelp'),
      AppPermissions.changes,
      appCameBack,
      ThePhoneIsLocked.instance.locked,
    ).pipe(delay(0));
    following.add(mayGoAgain.subscribe(() => this.look()));
    following.add(() => {
      clearTimeout(this.later);
      clearTimeout(this.askingAgain);
    });
  }

  /** A page that begins anew brings them back to what they had chosen before it. */
  async takeUpTheStored(): Promise<void> {
    const { session, store, scopeId } = this.tuned.services;
    const stored = () => StoredChoice.read(store, scopeId);
    // Before the session changes what an earlier version has left.
    StoredChoice.keep(store, scopeId, stored());
    if (!stored()) return session.restoreJoinedSession();
    await session.whileTheySetOut(async () => {
      await session.restoreJoinedSession();
      if (this.choice || this.tuned.following.closed) return;
      // They may have left it by the phone's notice.
      this.choice = stored();
      this.fromBefore = this.choice && 'untold';
      this.look();
      await this.theChannelsAreKnown();
    });
  }

  /** Or until they want to be on none. */
  private theChannelsAreKnown(): Promise<void> {
    const { state, following, services } = this.tuned;
    const isClear = () => TuningState.isKnown(state.value) || !this.choice;
    return new Promise((resolve) => {
      following.add(
        merge(state, services.session.state)
          .pipe(first(isClear))
          .subscribe(() => resolve()),
      );
      following.add(resolve);
    });
  }

  /** By their own wish, to the channel that the dial stands on. */
  async setOut(): Promise<void> {
    await this.tuned.services.session.whileTheySetOut(async () => {
      await this.way.setOut({ isLed: false });
      // What has happened during the checks.
      this.look();
    });
  }

  /** They want to be on none. */
  giveUp(): void {
    this.choose(null);
  }

  /** Whoever calls for help doesn't try again where the service has refused them. True where another channel is tried. */
  goOnElsewhere(channel: ChannelEntity | undefined): boolean {
    const id = channel && idOf(channel);
    const isInVain = id && this.open.isRefusedForGood(id) && OwnSos.isUnderWay(this.ownSos);
    return Boolean(isInVain && this.moveFrom({ id, name: channel.name }));
  }

  /** For good. Nobody in distress, or where the app has brought them, is left there while another channel is open. */
  isRefused(refusal: AccountRepositoryException): void {
    const { here, tuned, way, open } = this;
    const isTheChannels = refusal.means.about === 'theChannel';
    this.askAgainLater();
    if (here) open.refuse(here.id, 'forGood');
    // No other one would take them either.
    if (!isTheChannels && this.choice) open.refuse(this.choice.id, 'forGood');
    // They are about to leave it.
    if (way.isBeingChecked) return;
    const mayGoOn = isTheChannels && (way.isLed || OwnSos.isUnderWay(this.ownSos));
    if (here && mayGoOn && (this.moveFrom(here) || OwnSos.isUnderWay(this.ownSos))) return;
    const { store } = tuned.services;
    leaveChannelThatWasTakenAway(store, () => this.comeOff(), whyTheyAreOffIt(store, refusal));
  }

  /** For now, while they call for help. The service may take them again in a moment. */
  isKeptOut(): void {
    const { here } = this;
    if (!here || this.way.isBeingChecked || (OwnSos.isOut(this.ownSos) && !this.callsInVain)) return;
    this.askAgainLater();
    this.open.refuse(here.id, 'forNow');
    this.moveFrom(here);
  }

  leaveForACall(): void {
    this.isLeftForACall = true;
    this.offered = null;
    this.way.end({ isTheirWish: false });
  }

  /**
   * After a call, for somebody who does not look. True as soon as the phone keeps the app awake for it, and false where
   * nothing leads there now.
   */
  async comeBackTo(left: NamedChannel): Promise<boolean> {
    const { session } = this.tuned.services;
    const known = this.home ?? this.open.find(left);
    const channel = this.mayGoNow && (known ?? this.open.nextBest(left, this.choice, this.ownSos));
    if (!channel) return false;
    if (!this.hasSetOut) this.tuned.select(channel);
    const staysAwake = await session.keepTheAppAwake();
    // They may have chosen one, during the call or since, and another call may ring.
    if (this.hasSetOut) return true;
    if (!staysAwake) return false;
    if (!this.mayGoNow) {
      this.way.end({ isTheirWish: false });
      return false;
    }
    if (known) this.goBack(channel);
    else this.moveOn(channel, left);
    return true;
  }

  /** After a call, the offer of this one has passed. */
  nobodyAnswers(left: NamedChannel): void {
    // They may have turned the dial during the call.
    this.choose(this.choice ?? left, left);
    this.look();
  }

  /** After a call, by their own wish. It is no new choice. */
  async goBackTo(left: NamedChannel): Promise<void> {
    const { tuned } = this;
    const { store, questions } = tuned.services;
    const channel = tuned.find(left);
    // Where it is closed by now, the app leads them there as soon as it is open.
    this.choose(this.choice ?? left, left);
    if (isTheWayInClosed(store)) return;
    if (!channel) return void tuned.refuse(t('ptt.notOnYourList'), WarningIcon);
    // The app may be on the way there by itself.
    if (this.hasSetOut || !(await mayTakeTheVoiceFromACall(channel.name, questions))) return;
    if (!this.hasSetOut) void this.goTo(channel);
  }

  hear(state: SocketState): void {
    // They are on a way again, on a channel or on none.
    clearTimeout(this.askingAgain);
    switch (state.kind) {
      case 'SocketConnecting':
        this.isLeftForACall = false;
        if (state.isTheirWish) this.takeBackTheMove();
        if (state.isTheirWish || !this.choice) this.choose(this.here);
        break;
      case 'SocketJoinedRoom':
        if (state.joined) this.arrived();
        break;
      case 'SocketError':
        this.choose(null);
        break;
      case 'LeaveState':
        this.takeBackTheMove();
        if (state.isTheirWish) this.choose(null);
        this.look();
        break;
    }
  }

  private arrived(): void {
    const { here, choice, tuned } = this;
    this.offered = null;
    this.fromBefore = null;
    if (here) {
      this.open.mayTakeThem(here.id);
      this.tellOfTheMove(here.name);
    }
    // One that was made anew has another id.
    const chosen = choice && tuned.find(choice);
    if (!choice || (chosen && idOf(chosen) === here?.id)) this.choose(here);
    this.look();
  }

  /** The one that they may be led to next is asked anew, though it had refused them. */
  private choose(choice: NamedChannel | null, offered: NamedChannel | null = null): void {
    const { store, scopeId } = this.tuned.services;
    const next = offered ?? choice;
    this.choice = choice;
    this.offered = offered;
    this.fromBefore = null;
    StoredChoice.keep(store, scopeId, choice);
    if (next) this.open.mayTakeThem(next.id);
  }

  /** As long as the list is not known, the dial stands where it stood. */
  private hearOfTheChannels(list: ChannelListState): void {
    const { tuned, way, here } = this;
    const { channels, failure } = list;
    const isLoading = !isRead(list);
    const isKnown = !isLoading && !failure;
    // Only the service takes a channel from somebody who calls for help. Until then the list doesn't count.
    const isGone = isKnown && here !== null && !channels.some((one) => idOf(one) === here.id);
    if (isGone && !this.callsInVain && OwnSos.isUnderWay(this.ownSos)) return;

    tuned.change({ channels, isLoading, failure: failure?.message.trim() || null });
    if (!isKnown) return;
    this.open.listIsNew();
    if (!isGone && !way.isBeingChecked) {
      const channel =
        (here ? tuned.find(here) : this.home) ?? tuned.entity ?? channels.find(ChannelEntity.canJoinForPtt);
      if (channel) tuned.select(channel);
      else tuned.change({ selected: '', selectedId: '' });
    }
    this.look();
  }

  /** Where they should be, after whatever has happened. */
  private look(): void {
    clearTimeout(this.later);
    const { tuned, way, open, here, choice } = this;
    // Before a way of theirs has begun, their old choice still stands.
    const isKnown = TuningState.isKnown(tuned.state.value) && !tuned.following.closed;
    if (!isKnown || way.isBeingChecked || this.staysOff) return;
    const home = this.home ?? open.find(this.offered);
    const isClosed = here && (!open.isListed(here.id) || open.isRefusedForGood(here.id));
    if (isClosed) this.moveOff(here);
    else if (home && idOf(home) !== here?.id) this.comeBack(home);
    else if (choice && !here && !tuned.find(choice) && this.mayGoNow) {
      if (this.moveFrom(choice) || this.fromBefore !== 'untold') return;
      this.fromBefore = 'told';
      sayWhereTheyGo(t('ptt.takenOffChannel'));
    }
  }

  private comeBack(home: ChannelEntity): void {
    if (!this.mayGoNow) return;
    const wait = oneReturnIn - ago(this.cameBackAt);
    if (wait > 0 && this.here) {
      this.later = setTimeout(() => this.look(), wait);
      return;
    }
    this.cameBackAt = Date.now();
    this.goBack(home);
  }

  private moveOff(from: NamedChannel): void {
    const { tuned, way } = this;
    // Nobody's call for help ends because no channel takes them: one may open again.
    if (this.moveFrom(from) || OwnSos.isUnderWay(this.ownSos)) return;
    tuned.change({ selected: '', selectedId: '' });
    if (way.isUnderWay) {
      this.comeOff();
      tuned.refuse(t('ptt.notOnYourList'), WarningIcon);
    } else leaveChannelThatWasTakenAway(tuned.services.store, () => this.comeOff());
  }

  /** Whoever calls for help, and is still refused by then, has been refused by every channel. */
  private askAgainLater(): void {
    clearTimeout(this.askingAgain);
    this.askingAgain = setTimeout(() => {
      if (this.way.isBeingChecked) this.askAgainLater();
      else if (OwnSos.isUnderWay(this.ownSos)) this.askAllAgain();
    }, asksAgainAfter);
  }

  private askAllAgain(): void {
    const { tuned, open, choice, ownSos } = this;
    open.mayAllTakeThem();
    const channel = open.nextBest({ id: '', name: '' }, choice, ownSos);
    if (channel) tuned.select(channel);
    tuned.services.session.lookForTheChannel();
  }

  /** Whoever only tried to join one chooses anew when they like. */
  private comeOff(): void {
    this.way.end({ isTheirWish: this.way.isOnlyATry });
  }

  /** False where they stay: no other channel is open to them, or theirs is the best to wait for. */
  private moveFrom(from: NamedChannel): boolean {
    if (this.fromBefore && this.ownSos.kind === 'none') return false;
    const next = this.open.nextBest(from, this.choice, this.ownSos);
    if (!next || idOf(next) === from.id) return false;
    VoiceTrace.event('channel.moved_off_taken_channel', { from: from.id, to: idOf(next) });
    this.moveOn(next, from);
    return true;
  }

  private goBack(channel: ChannelEntity): void {
    this.tell(t('ptt.goesBack', { channel: channel.name }));
    void this.goTo(channel);
  }

  private moveOn(channel: ChannelEntity, { name }: NamedChannel): void {
    this.lost ??= name;
    takeBackWhereTheyGo();
    void this.goTo(channel);
  }

  private async goTo(channel: ChannelEntity): Promise<void> {
    this.tuned.select(channel);
    // Whoever calls for help hears of it once they are there. Until then, this one may refuse them too.
    if (!OwnSos.isUnderWay(this.ownSos)) {
      this.tellOfTheMove(channel.name);
      AudioPlayerHelper.playChannelChg();
    }
    const id = idOf(channel);
    // Where this one is closed by now, another may take them.
    await this.tuned.services.session.whileTheySetOut(async () => {
      const isKeptOff = !(await this.way.setOut({ isLed: true }));
      // One that has left the list meanwhile may come back to it.
      if (isKeptOff && id && this.open.isListed(id)) this.open.refuse(id, 'forGood');
      this.look();
    });
  }

  /** One that was made anew under the same name is no other one for them. */
  private tellOfTheMove(channel: string): void {
    const { lost } = this;
    this.lost = null;
    if (lost && channel.trim() !== lost.trim()) this.tell(t('ptt.movedOn', { lost, channel }));
  }

  /** After a call, a press on the headset talks to nobody there before they have heard of it. */
  private tell(words: string): void {
    // At a desk, their screen is on, and they may hear nothing else of it.
    const looks = somebodyLooks() && !this.isLeftForACall;
    void ActiveCallGuard.instance.isTold(sayWhereTheyGo(words, looks));
  }

  private takeBackTheMove(): void {
    this.lost = null;
    takeBackWhereTheyGo();
  }

  /** Where they are, or are on their way to. */
  private get here(): NamedChannel | null {
    const { tuned, way } = this;
    const { session, store } = tuned.services;
    const { selected: name, selectedId } = tuned.state.value;
    if (way.isUnderWay && !way.isBeingChecked) return { id: selectedId, name };
    const id = session.channelLink.value === 'notOnAChannel' ? '' : currentOrNextChannel(store);
    return id ? { id, name: tuned.stored('active_channel_name') || id } : null;
  }

  /** Until they are offered it back. From a pocket `comeBackTo` leads them: first the phone has to keep the app awake. */
  private get staysOff(): boolean {
    return this.isLeftForACall && !(this.offered && somebodyLooks());
  }

  private get hasSetOut(): boolean {
    return this.way.isUnderWay || this.here !== null;
  }

  /** Their choice, if it is open to them. */
  private get home(): ChannelEntity | null {
    return this.open.find(this.choice);
  }

  private get mayGoNow(): boolean {
    const { following, services } = this.tuned;
    const isLost = !this.here && OwnSos.isUnderWay(this.ownSos);
    const isFree = !following.closed && services.turns.turnOf(isLost ? 'wayToHelp' : 'wayBack') === 'now';
    return isFree && AppPermissions.of(services.store).channelJoin;
  }

  private get ownSos(): OwnSos {
    return this.tuned.services.session.ownSos.value;
  }
}
