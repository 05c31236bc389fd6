import { BehaviorSubject, Subscription } from 'rxjs';
import { type PttReaction, pttReactionById } from '../../channel/pttReactions.ts';
import type { PttReactionEvent } from '../../channel/records/channelEvents.ts';
import type { SocketService } from '../../channel/SocketService.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { ChannelTuning } from '../ChannelTuning.ts';
import { TuningState } from '../tuning/TuningState.ts';
import { FloatingReactionsController } from './FloatingReactionsController.ts';

type Session = Pick<SocketService, 'reactions' | 'sendReaction'>;

/** What people say on the channel without a word: this person from the tray, and the others. */
export class ChannelReactions {
  readonly floating = new FloatingReactionsController();
  readonly isTrayOpen = new BehaviorSubject(false);

  private readonly session: Session;
  private readonly tuning: Pick<ChannelTuning, 'state'>;
  private readonly following = new Subscription();

  constructor(session: Session, tuning: Pick<ChannelTuning, 'state'>) {
    this.session = session;
    this.tuning = tuning;
  }

  open(): void {
    this.following.add(this.session.reactions.subscribe((heard) => this.hear(heard)));
    this.following.add(
      this.tuning.state.subscribe((now) => {
        if (!TuningState.isJoined(now)) this.closeTray();
      }),
    );
  }

  close(): void {
    this.following.unsubscribe();
  }

  toggleTray(): void {
    if (TuningState.isJoined(this.tuning.state.value)) this.isTrayOpen.next(!this.isTrayOpen.value);
  }

  closeTray(): void {
    if (this.isTrayOpen.value) this.isTrayOpen.next(false);
  }

  send(reaction: PttReaction): void {
    this.closeTray();
    this.session.sendReaction(reaction.id);
    this.floating.add(reaction, t('ptt.you'));
  }

  private hear({ reaction: id, name, socketId }: PttReactionEvent): void {
    const reaction = pttReactionById(id);
    if (!reaction) return;
    this.floating.add(reaction, DirectoryNames.instance.nameOver(socketId, name));
    AudioPlayerHelper.playNotif();
  }
}
