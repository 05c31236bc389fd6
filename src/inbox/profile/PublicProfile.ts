import { BehaviorSubject } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { sayIfCutOff } from '../../account/visit/sayIfCutOff.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { CustomerChatService } from '../../chat/CustomerChatService.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { type PeerCard, rememberStanding } from '../../messages/PeerCard.ts';
import { PeerProfileCache } from '../../people/PeerProfileCache.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { sayNotBlocked } from './sayNotBlocked.ts';

export interface PublicProfileState {
  /** Null while it loads, and when none could be had. */
  readonly card: PeerCard | null;
  readonly loading: boolean;
  /** A block or an unblock is on its way. */
  readonly busy: boolean;
}

/** One colleague's card for as long as it is looked at, and the blocking of them. */
export class PublicProfile {
  readonly state: BehaviorSubject<PublicProfileState>;
  private readonly visit: AccountVisit;
  private readonly userId: number;
  private loads = 0;

  constructor(visit: AccountVisit, userId: number) {
    this.visit = visit;
    this.userId = userId;
    const card = PeerProfileCache.of(visit).read(String(userId));
    this.state = new BehaviorSubject<PublicProfileState>({ card, loading: card === null, busy: false });
  }

  /** A failure keeps the card that is shown. */
  async load(): Promise<void> {
    const turn = ++this.loads;
    const result = await new CustomerChatService(this.visit).peerProfile(this.userId);
    // A card that was asked for before a block would undo it on the screen.
    if (turn !== this.loads || this.visit.isOver) return;
    if (result.kind === 'ok') this.show(result.value);
    this.set({ loading: false });
  }

  async toggleBlock(): Promise<void> {
    const { card, busy } = this.state.value;
    if (!card || busy) return;
    const { userId } = this;
    const blockedUsers = BlockedUsers.of(this.visit);
    this.set({ busy: true });
    const result = await (card.blocked
      ? blockedUsers.unblock(userId)
      : sayIfCutOff(this.visit, { thing: 'block' }, () => blockedUsers.block(userId)));
    this.set({ busy: false });
    if (this.visit.isOver) return;

    if (result.kind === 'ok') {
      this.show({ ...card, blocked: !card.blocked });
      AppNotifications.instance.success(t(card.blocked ? 'profile.unblocked' : 'profile.blocked'));
    } else sayNotBlocked(card, result);
    await this.load();
  }

  private show(card: PeerCard): void {
    PeerProfileCache.of(this.visit).write(String(this.userId), card);
    rememberStanding(card);
    DirectoryNames.instance.rememberAll([{ ...card, id: card.userId, name: card.sentName }]);
    this.set({ card });
  }

  private set(change: Partial<PublicProfileState>): void {
    this.state.next({ ...this.state.value, ...change });
  }
}
