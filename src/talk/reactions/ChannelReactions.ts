/*
 * Joins the reactions of a channel to what rises on the screen, and keeps the tray's open state.
 * Those of others come in through the session, pass a check for known ids and for pace, then rise
 * with a sound. The person's own go out and rise at once, past that check and without the sound.
 * Nothing from others arrives until open() is called.
 */
import { BehaviorSubject, Subscription } from 'rxjs';
import { type PttReaction, pttReactionById } from '../../channel/pttReactions.ts';
import type { PttReactionEvent } from '../../channel/records/channelEvents.ts';
import type { SocketService } from '../../channel/SocketService.ts';
import { ago } from '../../host/ago.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { ChannelTuning } from '../ChannelTuning.ts';
import { TuningState } from '../tuning/TuningState.ts';
import { FloatingReactionsController } from './FloatingReactionsController.ts';

type Session = Pick<SocketService, 'reactions' | 'sendReaction'>;

/** In milliseconds. Nobody taps faster, but a program does, and a hundred a second would stop the page. */
const fastest = 300;

/** What people say on the channel without a word: this person from the tray, and the others. */
export class ChannelReactions {
  readonly floating = new FloatingReactionsController();
  readonly isTrayOpen = new BehaviorSubject(false);

  private readonly session: Session;
  private readonly tuning: Pick<ChannelTuning, 'state'>;
  /**
   * Once unsubscribed, it ends at once whatever is added to it, so an instance that was closed
   * cannot be opened again.
   */
  private readonly following = new Subscription();
  /** When each person's last one rose. */
  private readonly heardFrom = new Map<string, number>();

  constructor(session: Session, tuning: Pick<ChannelTuning, 'state'>) {
    this.session = session;
    this.tuning = tuning;
  }

  open(): void {
    this.following.add(this.session.reactions.subscribe((heard) => this.hear(heard)));
    this.following.add(
      this.tuning.state.subscribe((now) => {
        // Runs at once on subscribing too, as the state is a BehaviorSubject.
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
    const from = DirectoryNames.instance.nameOver(socketId, name);
    // Somebody without an entry counts as heard endlessly long ago. A dropped reaction does not
    // renew the time: of taps at 0, 200 and 400 ms, the first and the third rise.
    if (!reaction || ago(this.heardFrom.get(from) ?? Number.NEGATIVE_INFINITY) < fastest) return;
    // The key is the name shown, so two sockets that go by one name share one pace.
    this.heardFrom.set(from, Date.now());
    this.floating.add(reaction, from);
    AudioPlayerHelper.playNotif();
  }
}
