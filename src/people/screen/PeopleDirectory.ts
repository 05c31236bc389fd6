/*
 * Holds the state and the wiring of the people screen apart from its rendering. Loading and search
 * share one service, and picking works with the blocked users of the same visit. The constructor
 * just puts the parts together; start() connects them, and whoever calls it must unsubscribe from
 * what it returns, which also stops the search and any whisper. The chosen tab comes from a static
 * holder and so outlasts the instance.
 */
import { BehaviorSubject, type Subscription } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import type { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { BlockedUsers } from '../../chat/BlockedUsers.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerMembersService } from '../CustomerMembersService.ts';
import { lastDirectory } from '../lastDirectory.ts';
import { whisperTargets } from '../liveChannelRoster.ts';
import { BranchSearch } from './BranchSearch.ts';
import { DirectoryLoading } from './DirectoryLoading.ts';
import { GroupCallPicking } from './GroupCallPicking.ts';
import type { ListKind, PeopleList } from './PeopleList.ts';

/** The people screen without its looks: what it loads, finds, picks and whispers. */
export class PeopleDirectory {
  /** The tab that the person chose last, wherever the screen stood. */
  static readonly chosenListOf = perVisit(() => new BehaviorSubject<ListKind | null>(null));

  /** Whoever has never chosen sees who is on their channel, or else the first list with somebody on it. */
  static shownOf(lists: readonly PeopleList[], chosen: ListKind | null): PeopleList | undefined {
    // With no choice and lists of team (just oneself) and branch (two others), 'channel' is not
    // found, team is passed over and branch is shown. A chosen kind whose list has gone takes the
    // same way. No lists at all give undefined.
    const wanted = lists.find(({ kind }) => kind === (chosen ?? 'channel'));
    return wanted ?? lists.find(({ members }) => members.some(({ self }) => !self)) ?? lists[0];
  }

  readonly chosenList: BehaviorSubject<ListKind | null>;
  readonly loading: DirectoryLoading;
  readonly search: BranchSearch;
  readonly picking: GroupCallPicking;
  readonly blocked: BlockedUsers;
  readonly groupChats: GroupChats;
  readonly channel: ParticipantsBloc;
  private isWhispering = false;

  constructor(visit: AccountVisit | null, channel: ParticipantsBloc) {
    const service = new CustomerMembersService(prefs());
    this.chosenList = PeopleDirectory.chosenListOf(visit);
    this.loading = new DirectoryLoading(service);
    this.search = new BranchSearch(service);
    this.blocked = BlockedUsers.of(visit);
    this.picking = new GroupCallPicking(this.blocked);
    this.groupChats = GroupChats.of(visit);
    this.channel = channel;
  }

  start(): Subscription {
    const running = lastDirectory.subscribe((directory) => directory && this.picking.prune(directory));
    // A string in `server` is passed over; anything else is offered to the picking beside the
    // directory's own people.
    running.add(
      this.search.state.subscribe(
        ({ server }) => typeof server !== 'string' && this.picking.offerAlso(server),
      ),
    );
    // Added to the same subscription, so that leaving the screen in the middle of a hold ends the
    // whisper as well.
    running.add(() => {
      this.search.stop();
      this.endWhisper();
    });
    return running;
  }

  /** One at a time. */
  beginWhisper(userId: number): void {
    // The target is looked up at the moment of the press. If there is none, isWhispering stays
    // false and the release that follows does nothing.
    const { state, spoke } = this.channel;
    const socketId = whisperTargets(state.value.participants, spoke).get(userId);
    if (!socketId || this.isWhispering) return;
    this.isWhispering = true;
    this.channel.startWhispering(socketId);
  }

  endWhisper(): void {
    // Both the release and the teardown call this. The flag lets the first through, so the channel
    // hears of one end for each beginning.
    if (!this.isWhispering) return;
    this.isWhispering = false;
    this.channel.endWhispering();
  }
}
