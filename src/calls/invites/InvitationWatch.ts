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
  private hadACard = 0;
  /** That card has stood for its whole time. One that is cut short comes back. */
  private hadItsTime = false;
  /** Somebody has asked, while the person was speaking for example. */
  private waitsForItsTurn = false;
  /** A "Join" of which nobody knows whether the server has taken it. */
  private unanswered: TheirJoin | null = null;
  /** On its page. */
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
    // Nobody has read that they come: the invitation is offered again.
    const waits = InvitePress.waiting(this.store)?.action === 'invite-join';
    if (waits) void this.store.setStringValue(pendingActionKey, '');
  }

  private async takeUpPresses(): Promise<void> {
    const { store } = this;
    const cutOff = JoinUnderWay.cutOff(this.visit);
    const press = InvitePress.waiting(store) ?? cutOff;
    // Else the next page would go on with it.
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
    // It may take long to get through.
    void InvitePress.decline(press, this.service, this.store);
    this.seen.add(invitationId);
  }

  private async join(theirs: TheirJoin): Promise<void> {
    // Its page would open over the question.
    this.seen.add(theirs.invitationId);
    const mayJoin = await theirs.begin();
    // The call may have ended for another one that they have accepted meanwhile.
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
   * Nothing is pending any more, so the colleague may have read that they come. Whoever speaks is left to finish, and
   * whoever hears a call for help stays with it.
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
    // A page has left a "Join" since this was asked: the next look, which is due, knows more.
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
        // By asking again, they have ended the one on the page.
        else if (ChannelInvite.whoAsks(this.shown) === ChannelInvite.whoAsks(invite)) this.askedAgain.next();
        return;
      }
      const isOneOfMany = TurnedDown.of(this.visit).isAskingOnAndOn(ChannelInvite.whoAsks(invite));
      if (turn === 'now' && !isOneOfMany) void this.open(invite);
      else this.showTheCard(invite, isOneOfMany);
    } else if (this.noticed?.invitationId !== id) {
      // Also where it can't be shown: each further try would chime again.
      this.noticed = invite;
      await notices.show(invite, this.store);
    }
  }

  /**
   * Once it has gone, it stays away until the page may open: it covers the channel's name. Where no page will follow,
   * there has to be time to reach it. But whoever asks on and on holds up no colleague's line.
   */
  private showTheCard(invite: ChannelInvite, isOneOfMany: boolean): void {
    const { invitationId, inviterName, channelName, channelId } = invite;
    if (this.hadACard === invitationId) return;
    // Another one is news, however soon it comes.
    this.takeTheCardBack();
    this.hadACard = invitationId;
    const cameAt = Date.now();
    void notices.takeDown(this.store);
    toasts.show(`${inviterName} is asking you to join ${channelName || channelId}`, {
      icon: JoinIcon,
      dedupeKey: cardKey,
      from: `${ChannelInvite.whoAsks(invite)}`,
      duration: isOneOfMany ? 15_000 : 6_000,
      priority: isOneOfMany ? 'passing' : 'normal',
      waitsForThem: true,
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

  /** The card may have waited for them. */
  private openFromItsCard(invite: ChannelInvite, cameAt: number): void {
    const expiresIn = invite.expiresIn - Math.round(ago(cameAt) / 1000);
    if (expiresIn > 0) void this.open({ ...invite, expiresIn });
    else sayWhyNotJoined(this.visit, 'ended');
  }

  private takeTheCardBack(): void {
    this.hadACard = 0;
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

/** Not those who do already: whoever opens an invitation beside their SOS wants to see it. */
function anotherCallsForHelp(): Observable<unknown> {
  const { sosCalls } = getIt.get(SocketBloc);
  const known = new Set(sosCalls.value.map(({ socketId }) => socketId));
  return sosCalls.pipe(filter((calls) => calls.some(({ socketId }) => !known.has(socketId))));
}
