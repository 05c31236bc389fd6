/*
 * Draws the people of one tab as rows in blocks, or a note when there is nobody to show. The
 * search, the picking and the channel's state all live in `people`; each is subscribed to here and
 * handed down to the tiles as plain props. What was typed filters the list on the device, except
 * on the branch, where an answer from the server takes the place of that filtering. Without a
 * query the branch also ends in a row that fetches its next page.
 */
import type { CSSProperties } from 'react';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import PeopleIcon from '~icons/material-symbols/group-outline-rounded';
import NoMatchIcon from '~icons/material-symbols/search-off-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { mayWhisperOnJoinedChannel } from '../../channel/list/joinedChannelRights.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { PullToRefresh } from '../../ui/elements/PullToRefresh.tsx';
import { useBlocks } from '../../ui/elements/useBlocks.ts';
import { Waiting } from '../../ui/elements/Waiting.tsx';
import { AppBottomChrome } from '../../ui/layout/AppBottomChrome.tsx';
import { useValue } from '../../ui/useValue.ts';
import type { BranchSearchState } from './BranchSearch.ts';
import { channelStandings } from './channelStandings.ts';
import { LoadMoreRow } from './LoadMoreRow.tsx';
import styles from './MemberList.module.css';
import { MemberTile } from './MemberTile.tsx';
import type { PeopleActions } from './PeopleActions.ts';
import type { PeopleDirectory } from './PeopleDirectory.ts';
import { matchingMembers, type PeopleList, topRankOf } from './PeopleList.ts';
import { stepThroughPeople } from './stepThroughPeople.ts';

interface MemberListProps {
  list: PeopleList;
  people: PeopleDirectory;
  actions: PeopleActions;
  isInARoom: boolean;
}

/** The rows of one tab. */
export function MemberList({ list, people, actions, isInARoom }: MemberListProps) {
  const search = useValue(people.search.state);
  const picked = useValue(people.picking.picked);
  const standingOf = channelStandings(useValue(people.channel.state), people.channel.spoke);
  // The value goes unused, but the subscription draws the list again when somebody is blocked or
  // unblocked. Without it `refusalFor` would not be asked anew, and `isReachable` would go stale.
  useValue(people.blocked.blockedIds);
  usePermissions();

  const isBranch = list.kind === 'branch';
  const query = search.query.trim();
  // The server searches the branch alone, so its progress and its answer must not show on another
  // tab under the same query.
  const server = isBranch ? search.server : 'notAsked';
  // A string means that there is no answer, so while the server is searching or has failed, the
  // matches on the device stay visible. An array is the answer and is shown as it came, even when
  // it is empty.
  const members = typeof server === 'string' ? matchingMembers(list, query) : server;
  const blocks = useBlocks(members, ({ id }) => id);
  // Taken from the whole list and not from the matches, so that a search does not move the "Speaks
  // first" mark to somebody else.
  const topRank = topRankOf(list.members);
  const mayWhisper = mayWhisperOnJoinedChannel(prefs());
  return (
    <PullToRefresh
      onRefresh={() => people.loading.load()}
      style={{ paddingBottom: AppBottomChrome.roomFor() }}
    >
      {members.length === 0 ? (
        <Nobody label={list.label} query={query} server={server} />
      ) : (
        <ul
          // biome-ignore lint/a11y/noRedundantRoles: only so may its rows lie in blocks
          role="list"
          className={styles.rows}
          aria-label={list.label}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: from here the arrows go on
          tabIndex={0}
          onKeyDown={stepThroughPeople}
        >
          {blocks.map(({ key, rows }) => (
            <div
              key={key}
              role="presentation"
              className={styles.block}
              style={{ '--rows': rows.length } as CSSProperties}
            >
              {rows.map((member) => (
                <MemberTile
                  key={member.id}
                  {...{ member, people, actions, isInARoom, mayWhisper }}
                  {...standingOf(member.id)}
                  isOnChannelList={list.kind === 'channel'}
                  speaksFirst={member.speakingRank === topRank}
                  isPicking={picked !== null}
                  isPicked={picked?.has(member.id) ?? false}
                  isReachable={people.picking.refusalFor(member) === 'none'}
                />
              ))}
            </div>
          ))}
        </ul>
      )}
      {isBranch && !query && <LoadMoreRow loading={people.loading} />}
    </PullToRefresh>
  );
}

/**
 * Reached only with no rows to show. The order matters: without a query the list itself is empty,
 * and "no match" may be claimed only once the server is neither searching nor has failed.
 */
function Nobody({ label, query, server }: BranchSearchState & { label: string }) {
  if (!query) return <CenteredNote icon={PeopleIcon} body={`No people in ${label.toLowerCase()} yet`} />;
  if (server === 'searching') return <Waiting />;
  if (server === 'failed')
    return <CenteredNote icon={OfflineIcon} body="The search did not work. Try again." />;
  return <CenteredNote icon={NoMatchIcon} body={`No people match "${query}"`} />;
}
