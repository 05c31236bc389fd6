import { PersonPictureStore } from '../account/pictures/PersonPictureStore.ts';
import { AccountChoices } from '../account/profile/AccountChoices.ts';
import { MyAccount } from '../account/profile/MyAccount.ts';
import { askTheServer } from '../account/requests/askTheServer.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { noCallsOnAChannel } from '../calls/noCallsOnAChannel.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import { KnownRanks } from '../channel/KnownRanks.ts';
import { readObject } from '../host/readers.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import type { JsonObject } from '../network/contractReaders.ts';
import { InFlight } from '../network/InFlight.ts';
import { readOnce } from '../network/readOnce.ts';
import { bodyOfSuccess, isForbidden, type ServerAnswer } from '../network/ServerAnswer.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import type { DirectoryMember } from './DirectoryMember.ts';
import { lastDirectory } from './lastDirectory.ts';
import { type MembersDirectory, meIn, readMembersDirectory } from './MembersDirectory.ts';

const pageSize = 50;
export const largestPage = 200;

const readDirectory = readOnce(readMembersDirectory);

const fetching = new InFlight<MembersDirectory | null>();
const loadingMore = new InFlight<boolean>();

/** Requests are counted, since the answer to an earlier one may come after that to a later one. */
let asked = 0;
let newestAnswered = 0;

/** The people menu is turned off for this account. */
export class MembersMenuClosed extends Error {}

/** Asks for the directory. Every answer also teaches the app its people's names, ranks and new pictures. */
export class CustomerMembersService {
  private readonly store: SharedPrefsStorageService;

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  /**
   * With the channel's people, and so many of the branch at least. Null when it could not be had: `lastDirectory` then
   * stays. Throws `MembersMenuClosed`.
   */
  fetch(atLeast = pageSize): Promise<MembersDirectory | null> {
    const channel = this.channel();
    return fetching.share([whoseTurn(), channel.active_channel_id, atLeast].join('|'), async () => {
      const askedAt = performance.now();
      const number = ++asked;
      const answer = await this.ask({ ...channel, page: 1, per_page: sizeCovering(atLeast) });
      if (bodyOfSuccess(answer) && number < newestAnswered) return lastDirectory.value;
      if (isForbidden(answer)) throw new MembersMenuClosed();
      const directory = learnFrom(answer);
      if (!directory) return null;
      newestAnswered = number;
      const me = meIn(directory);
      if (me) {
        void MyAccount.instance.heard(this.store, standingOf(me));
        const told = { whisper: me.acceptsWhisper, calls_on_channel: me.acceptsCallsOnChannel };
        AccountChoices.heard(this.store, told, askedAt);
      }
      lastDirectory.next(directory);
      return directory;
    });
  }

  /** Adds the branch's next page to `lastDirectory`. False when it could not be had. */
  loadMore(): Promise<boolean> {
    return loadingMore.share(whoseTurn(), async () => {
      const before = lastDirectory.value;
      if (!before?.paging?.more) return true;
      const page = learnFrom(
        await this.ask({ scope: 'branch', page: before.paging.page + 1, per_page: pageSize }),
      );
      const now = lastDirectory.value;
      if (!page || !now) return false;
      // A fetch has cut the list back meanwhile: after this page, those in between would never be asked for.
      if (now.branch.length < before.branch.length) return true;
      const known = new Set(now.branch.map(({ id }) => id));
      const branch = [...now.branch, ...page.branch.filter(({ id }) => !known.has(id))];
      lastDirectory.next({ ...now, branch, paging: page.paging });
      return true;
    });
  }

  /** Searches the whole branch, also those who are not paged in. Null when there is no answer to show. */
  async findPeople(query: string): Promise<readonly DirectoryMember[] | null> {
    const q = query.trim();
    if (!q) return null;
    return learnFrom(await this.ask({ scope: 'branch', q, per_page: largestPage }))?.branch ?? null;
  }

  private ask(body: JsonObject): Promise<ServerAnswer> {
    return askTheServer('/members', { body, store: this.store });
  }

  private channel(): JsonObject {
    const id = joinedChannelId(this.store);
    return id ? { active_channel_id: id } : {};
  }
}

/** One account never shares a request of another. */
function whoseTurn(): string {
  return AccountVisit.current.value?.scopeId ?? '';
}

/** So that a refresh doesn't shorten the list under the reader's finger. */
function sizeCovering(atLeast: number): number {
  const wanted = Math.max(atLeast, lastDirectory.value?.branch.length ?? 0);
  return [pageSize, 100].find((size) => size >= wanted) ?? largestPage;
}

function learnFrom(answer: ServerAnswer): MembersDirectory | null {
  const body = bodyOfSuccess(answer);
  const data = body?.ok === true ? readObject(body.data) : null;
  if (!data) return null;
  const directory = readDirectory(data);
  // Of somebody in several lists the channel's entry counts, so it comes last.
  const members = [...directory.branch, ...directory.team, ...directory.channel];
  DirectoryNames.instance.rememberAll(members.map((member) => ({ ...member, name: member.sentName })));
  const refusing = noCallsOnAChannel(AccountVisit.current.value);
  for (const { id, rank, teamRank, avatarVersion, acceptsCallsOnChannel } of members) {
    if (acceptsCallsOnChannel === false) refusing.add(id);
    else refusing.delete(id);
    KnownRanks.instance.remember(id, rank, teamRank);
    PersonPictureStore.instance.movedTo(id, avatarVersion * 1000);
  }
  // Lists may differ in this. Where each had its say, the face would be fetched anew each time.
  const faces = new Map(
    members.flatMap(({ id, hasAvatar }) => (hasAvatar === null ? [] : [[id, hasAvatar] as const])),
  );
  for (const [id, isShown] of faces) PersonPictureStore.instance.isShown(id, isShown);
  return directory;
}

function standingOf({ handle, rank, teamRank, team }: DirectoryMember): JsonObject {
  return {
    ...(handle && { handle }),
    ...(rank !== null && { rank, team_rank: teamRank ?? 0, has_team: !!teamRank, team: team ?? '' }),
  };
}
