import { filter, merge, type Observable, Subject, skip } from 'rxjs';
import JoinIcon from '~icons/material-symbols/podcasts-rounded';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { ago } from '../../host/ago.ts';
import { appCameBack, appLifecycle } from '../../host/appLifecycle.ts';
import { quietly } from '../../network/quietly.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { getIt } from '../../services.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';
import { TurnedDown } from '../interruptions/TurnedDown.ts';
import { turnOf, turnsOf } from '../interruptions/turnOf.ts';
import { ChannelInvite } from './ChannelInvite.ts';
import { ChannelInviteNotifications } from './ChannelInviteNotifications.ts';
import { ChannelInvitesService } from './ChannelInvitesService.ts';
import { InviteOutcomeSaid } from './InviteOutcomeSaid.ts';
import { InvitePress, pendingActionKey } from './InvitePress.ts';
import { JoinUnderWay } from './JoinUnderWay.ts';
import { sayWhyNotJoined } from './sayWhyNotJoined.ts';
import { TheirJoin } from './TheirJoin.ts';

const looksEvery = 10_000;
/** Later, to be taken onto the channel would be a surprise. */
const goesOnWithin = 60_000;
const notices = ChannelInviteNotifications.instance;
const toasts = AppNotifications.instance;
const cardKey = 'invitation-beside';

/** The id of an invitation that the person wants to see, also if it was shown before. */
export const invitationAskedFor = new Subject<number>();

/**
 * Ends when its page is closed, which may have made way without an answer. `isSettled` tells that it was answered, on
 * another device perhaps, or taken back, and `makeWay` that the page hides somebody who needs help, or that whoever asks
 * has asked again. It gives a "Join" of which nobody knows whether the server has taken it.
 */
type OpenInvitation = (
  invite: ChannelInvite,
  isSettled: Observable<unknown>,
  makeWay: Observable<unknown>,
) => Promise<'madeWay' | TheirJoin | undefined>;

/** Shows invitations as they come, acts on presses of their notification, and says what became of those sent. */
export class InvitationWatch {
  private readonly visit: AccountVisit;
  private readonly store: SharedPrefsStorageService;
  private readonly openPage: OpenInvitation;
  private readonly service: ChannelInvitesService;
  /** Opened or answered: they are not shown again. */
  private readonly seen = new Set<number>();
  private noticed: ChannelInvite | null = null;
  /** The invitation whose card was shown last; 0 for none. */
  private cardFor = 0;
  /** That card has had its whole time. One that is cut short comes back. */
  private hadItsTime = false;
  /** An invitation has come that has to wait, as while the person speaks. */
  private waitsForItsTurn = false;
  /** A "Join" of which nobody knows whether the server has taken it. */
  private unanswered: TheirJoin | null = null;
  /** The invitation whose page is open. */
  private shown: ChannelInvite | null = null;
  private readonly askedAgain = new Subject<void>();
  private readonly nothingIsPending = new Subject<void>();
  private looking: Promise<void> = Promise.resolve();
  private isNextLookDue = false;

  constructor(visit: AccountVisit, store: SharedPrefsStorageService, openPage: OpenInvitation) {
    this.visit = visit;
    this.store = store;
    this.openPage = openPage;
    this.service = new ChannelInvitesService({ visit, store });
  }

  /** `news` tells that the server has something to say about an invitation. */
  start(news: Observable<unknown>): void {
    const pressed = notices.pressed.pipe(skip(1));
    this.visit.add(invitationAskedFor.subscribe((id) => this.seen.delete(id)));
    const itsTurn = turnsOf('invitation').pipe(filter((turn) => turn !== 'later' && this.waitsForItsTurn));
    const makesWay = turnsOf('invitation').pipe(filter((turn) => turn === 'later' && !this.hadItsTime));
    this.visit.add(makesWay.subscribe(() => this.takeTheCardBack()));
    const { state } = getIt.get(SocketBloc);
    const chosen = state.pipe(filter((now) => now.kind === 'SocketConnecting' && now.isTheirWish));
    this.visit.add(chosen.subscribe(() => this.forgetTheirEarlierJoin()));
    const reasons = merge(news, appCameBack, pressed, invitationAskedFor, itsTurn);
    this.visit.add(reasons.subscribe(() => this.look()));
    new SteadyPoll({ every: looksEvery, round: () => this.look(), atStart: true }).startFor(this.visit);
  }

  /** One at a time, and one more for all that happened meanwhile. */
  look(): Promise<void> {
    if (this.isNextLookDue) return this.looking;
    this.isNextLookDue = true;
    this.looking = this.looking.then(() =>
      quietly(async () => {
        this.isNextLookDue = false;
        if (!this.visit.isOver) await this.takeUpPresses();
        if (!this.visit.isOver) await this.showWhatCame();
        if (!this.visit.isOver && isOnScreen()) await this.sayOutcomes();
      }),
    );
    return this.looking;
  }

  /** Neither this page nor the next must take them from the channel that they have chosen since. */
  private forgetTheirEarlierJoin(): void {
    JoinUnderWay.isSettled(this.visit);
    // This "Join" was not sent yet, so the invitation is offered again.
    const waits = InvitePress.waiting(this.store)?.action === 'invite-join';
    if (waits) void this.store.setStringValue(pendingActionKey, '');
  }

  private async takeUpPresses(): Promise<void> {
    const { store } = this;
    const cutOff = JoinUnderWay.cutOff(this.visit);
    const press = InvitePress.waiting(store) ?? cutOff;
    // A newer press counts: without this, the next page would go on with the one that was cut off.
    if (cutOff && press !== cutOff) JoinUnderWay.isSettled(this.visit);
    if (!press) return;
    await store.setStringValue(pendingActionKey, '');
    if (InvitePress.isAnAnswer(press)) await this.answer(press);
    else this.seen.delete(press.invitationId);
  }

  private async answer(press: InvitePress): Promise<void> {
    const { visit, noticed } = this;
    const { invitationId } = press;
    this.unanswered = null;
    JoinUnderWay.isSettled(visit);
    if (press.action === 'invite-join') {
      const channel = noticed?.invitationId === invitationId ? noticed.channelName : '';
      const joining = this.join(new TheirJoin(visit, press, channel));
      if (ActiveCallGuard.instance.canStartCall) return joining;
      // They are asked whether their call may end, and may take their time: meanwhile they see who else asks them.
      return void joining.then(() => this.look());
    }
    // Not awaited: on a bad line it takes long.
    void InvitePress.decline(press, this.service, this.store);
    this.seen.add(invitationId);
  }

  private async join(theirs: TheirJoin): Promise<void> {
    // Otherwise the invitation's page would open over the question about their call.
    this.seen.add(theirs.invitationId);
    const mayJoin = await theirs.begin();
    // They may have accepted another invitation meanwhile, and ended the call for that.
    if (mayJoin && !JoinUnderWay.isOn(this.visit)) await this.tell(theirs);
    else this.seen.delete(theirs.invitationId);
  }

  private async tell(theirs: TheirJoin): Promise<void> {
    this.unanswered = null;
    const outcome = await theirs.tell();
    if (outcome === 'unreachable') this.unanswered = theirs;
    // One that did not get through is offered again, for as long as the invitation stands.
    if (outcome !== 'taken') this.seen.delete(theirs.invitationId);
    theirs.actOn(outcome);
  }

  /**
   * The server lists no invitation any more, so it may have taken the "Join" that got no answer: that is sent again. It
   * waits while the person speaks or hears a call for help.
   */
  private async goOnWithTheirJoin(): Promise<void> {
    const { unanswered } = this;
    if (!unanswered || unanswered.isOvertaken || this.visit.isOver) return;
    if (ago(unanswered.pressedAt) > goesOnWithin) return;
    this.waitsForItsTurn = turnOf('invitation') !== 'now';
    if (!this.waitsForItsTurn) await this.tell(unanswered);
  }

  private async showWhatCame(): Promise<void> {
    const { unanswered } = this;
    const { invite, reachable } = await this.service.incomingOrUnreachable();
    if (!reachable) return;
    this.waitsForItsTurn = false;
    if (invite?.status !== 'pending') {
      this.nothingIsPending.next();
      this.takeTheCardBack();
      await notices.takeDown(this.store);
      return this.goOnWithTheirJoin();
    }
    // Since this was asked, a page has closed with a "Join" that got no answer. The next look, which is due, sees to it.
    if (this.unanswered !== unanswered) return;
    this.unanswered = null;
    const id = invite.invitationId;
    if (this.seen.has(id) || InvitePress.waiting(this.store)?.invitationId === id) return;
    const turn = turnOf('invitation');
    this.waitsForItsTurn = turn !== 'now';
    if (turn === 'later') return;
    if (isOnScreen()) {
      if (this.shown) {
        // Its notification was pressed, and its page is there already.
        if (this.shown.invitationId === id) this.seen.add(id);
        // The same colleague asks again, which ends the invitation on the page.
        else if (ChannelInvite.whoAsks(this.shown) === ChannelInvite.whoAsks(invite)) this.askedAgain.next();
        return;
      }
      const isOneOfMany = TurnedDown.of(this.visit).isAskingOnAndOn(ChannelInvite.whoAsks(invite));
      if (turn === 'now' && !isOneOfMany) void this.open(invite);
      else this.showTheCard(invite, isOneOfMany);
    } else if (this.noticed?.invitationId !== id) {
      // First, since showing it may fail, and each further try would chime again.
      this.noticed = invite;
      await notices.show(invite, this.store);
    }
  }

  /**
   * Shown once, since it covers the channel's name: the page opens later. For whoever asks again and again no page
   * follows, so their card stays longer, but makes way for everybody else's.
   */
  private showTheCard(invite: ChannelInvite, isOneOfMany: boolean): void {
    const { invitationId, inviterName, channelName, channelId } = invite;
    if (this.cardFor === invitationId) return;
    // So that a card for another invitation is no repeat of the last one.
    this.takeTheCardBack();
    this.cardFor = invitationId;
    const cameAt = Date.now();
    void notices.takeDown(this.store);
    toasts.show(`${inviterName} is asking you to join ${channelName || channelId}`, {
      icon: JoinIcon,
      dedupeKey: cardKey,
      from: `${ChannelInvite.whoAsks(invite)}`,
      duration: isOneOfMany ? 15_000 : 6_000,
      priority: isOneOfMany ? 'passing' : 'normal',
      news: {
        isKnown: () => false,
        wasSeen: () => {
          this.hadItsTime = true;
        },
      },
      whenLocked: true,
      actionLabel: t('call.open'),
      onAction: () => this.openFromItsCard(invite, cameAt),
    });
  }

  /** The card may have stood for a while, so the invitation has less time left, or none. */
  private openFromItsCard(invite: ChannelInvite, cameAt: number): void {
    const expiresIn = invite.expiresIn - Math.round(ago(cameAt) / 1000);
    if (expiresIn > 0) void this.open({ ...invite, expiresIn });
    else sayWhyNotJoined(this.visit, 'ended');
  }

  private takeTheCardBack(): void {
    this.cardFor = 0;
    this.hadItsTime = false;
    toasts.takeBack(cardKey);
  }

  private async open(invite: ChannelInvite): Promise<void> {
    this.takeTheCardBack();
    this.seen.add(invite.invitationId);
    this.shown = invite;
    void notices.takeDown(this.store);
    const makeWay = merge(anotherCallsForHelp(), this.askedAgain);
    const end = await this.openPage(invite, this.nothingIsPending, makeWay).catch(() => 'failed' as const);
    this.shown = null;
    if (!end) return;
    this.seen.delete(invite.invitationId);
    if (end === 'failed') return;
    if (end !== 'madeWay') this.unanswered = end;
    void this.look();
  }

  private async sayOutcomes(): Promise<void> {
    for (const invite of await this.service.sent()) {
      const { invitationId, status } = invite;
      const line = ChannelInvite.outcomeLine(invite);
      if (!line || !InviteOutcomeSaid.firstTime(invitationId, status, this.store)) continue;
      const type = status === 'accepted' ? 'success' : 'info';
      toasts[type](line, {
        dedupeKey: `invite-outcome-${invitationId}`,
        waitsForThem: true,
      });
    }
  }
}

const isOnScreen = () => appLifecycle.value === 'resumed';

/** Tells of new calls for help only: whoever opens an invitation during an SOS wants to see it. */
function anotherCallsForHelp(): Observable<unknown> {
  const { sosCalls } = getIt.get(SocketBloc);
  const known = new Set(sosCalls.value.map(({ socketId }) => socketId));
  return sosCalls.pipe(filter((calls) => calls.some(({ socketId }) => !known.has(socketId))));
}
