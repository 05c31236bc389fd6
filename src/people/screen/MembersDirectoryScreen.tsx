/*
 * Draws the people screen around one PeopleDirectory that is made when the screen mounts. Content
 * has the directory loaded, again whenever the joined channel changes, and turns the last known
 * directory and the live participants into lists for the tabs. The lists are worked out afresh in
 * each render, so the hooks subscribe to the shared values behind them. With no list to show, a
 * spinner or a note with a retry button takes their place. A tab asked for from elsewhere arrives
 * through pendingPeopleTab and is used up by the first effect that sees it.
 */
import { useEffect, useState } from 'react';
import OfflineIcon from '~icons/material-symbols/cloud-off-outline-rounded';
import LockIcon from '~icons/material-symbols/lock-outline';
import { GuestVisit } from '../../account/guests/GuestVisit.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { pendingPeopleTab } from '../../navigation/pendingPeopleTab.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { InlineSearchField } from '../../ui/elements/InlineSearchField.tsx';
import { Waiting } from '../../ui/elements/Waiting.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useScreenSecurity } from '../../ui/useScreenSecurity.ts';
import { useValue } from '../../ui/useValue.ts';
import { lastDirectory } from '../lastDirectory.ts';
import { GroupCallPickBar } from './GroupCallPickBar.tsx';
import styles from './MembersDirectoryScreen.module.css';
import type { PeopleActions } from './PeopleActions.ts';
import { PeopleDirectory } from './PeopleDirectory.ts';
import { peopleLists } from './PeopleList.ts';
import { PeopleTabs } from './PeopleTabs.tsx';

/** The people of the team, the branch and the joined channel. */
export function MembersDirectoryScreen({ actions }: { actions: PeopleActions }) {
  // The function form runs at mount, not on each render, so the search text and the picks survive
  // a new render. The visit is read at that moment too, and a later one does not replace it here.
  const [people] = useState(
    () => new PeopleDirectory(AccountVisit.current.value, getIt.get(ParticipantsBloc)),
  );
  useEffect(() => {
    const running = people.start();
    return () => running.unsubscribe();
  }, [people]);
  useScreenSecurity('users', { secure: false });
  return (
    <div className={styles.screen} data-testid="people">
      <Content people={people} actions={actions} />
    </div>
  );
}

function Content({ people, actions }: { people: PeopleDirectory; actions: PeopleActions }) {
  const { loading, groupChats } = people;
  const directory = useValue(lastDirectory);
  const outcome = useValue(loading.outcome);
  const isGuest = useValue(GuestVisit.live) !== null;
  // The results of these three calls are dropped on purpose: they render again when the
  // participants or the group chats change, and the names and people are then read from their
  // owners below.
  useValue(people.channel.state);
  useValue(groupChats.team);
  useValue(groupChats.branch);
  const room = useJoinedRoom();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another channel has other people
  useEffect(() => void loading.load(), [loading, room]);

  const words = { team: groupChats.teamWord(), branch: groupChats.branchWord() };
  // Off a channel the room is '' and null goes in for the participants, which leaves out the
  // channel list even if the directory has a channelScope.
  const lists = directory ? peopleLists(directory, room ? people.channel.others : null, words) : [];
  useRequestForTheChannel(
    people,
    lists.some(({ kind }) => kind === 'channel'),
  );

  const note = (body: string, icon = LockIcon) => (
    <CenteredNote icon={icon} body={body}>
      <Button kind="outlined" busy={outcome === 'loading'} onClick={() => void loading.load()}>
        {t('action.tryAgain')}
      </Button>
    </CenteredNote>
  );
  // The order of these returns matters. A locked account gets the note even if an earlier
  // directory still yields lists, while a failed reload leaves lists that are already there on the
  // screen.
  if (outcome === 'locked') return note('The people menu is turned off for this account.');
  if (lists.length > 0) {
    return (
      <>
        <SearchAndPicks people={people} actions={actions} />
        <PeopleTabs {...{ people, actions, lists }} isInARoom={room !== ''} />
      </>
    );
  }
  // With a directory known but no list in it, a reload doesn't come here: it falls through to a
  // note whose button is busy.
  if (!directory && outcome === 'loading') return <Waiting />;
  if (outcome === 'failed') return note('The people lists could not be loaded.', OfflineIcon);
  if (!room && (isGuest || directory?.channelScope))
    return note('Connect to your channel to see who is on it.');
  return note('No people lists are turned on for this account.');
}

function SearchAndPicks({ people, actions }: { people: PeopleDirectory; actions: PeopleActions }) {
  const { search, picking } = people;
  const { onGroupCall } = actions;
  const { query } = useValue(search.state);
  // The bar depends on `picked` being there, not on its size, so it stays with a count of 0 until
  // the picking is finished.
  const picked = useValue(picking.picked);
  // Whoever loses the right meanwhile is left with no picks that lead nowhere.
  useEffect(() => void (onGroupCall || picking.finish()), [onGroupCall, picking]);
  return (
    <>
      <search className={styles.field}>
        <InlineSearchField
          text={query}
          onChanged={(text) => search.searchFor(text)}
          hint="Search by name or ID"
        />
      </search>
      {picked && onGroupCall && (
        <GroupCallPickBar count={picked.size} onStart={() => onGroupCall(picking.finish())} />
      )}
    </>
  );
}

/** Empty off a channel. */
function useJoinedRoom(): string {
  const connection = getIt.get(SocketBloc);
  // joinedChannelId is a plain read of the prefs and renders nothing by itself. These two
  // subscriptions bring the render in which it is read again.
  useValue(connection.state);
  useValue(connection.channelLink);
  return joinedChannelId(prefs());
}

function useRequestForTheChannel({ chosenList }: PeopleDirectory, hasChannelList: boolean): void {
  const request = useValue(pendingPeopleTab);
  useEffect(() => {
    if (!request) return;
    // Cleared before it is used, so that coming back to the screen doesn't switch the tab a second
    // time. The null runs the effect once more, which then returns at once. Without a channel list
    // the request is dropped, not kept for later.
    pendingPeopleTab.next(null);
    if (hasChannelList) chosenList.next(request);
  }, [request, hasChannelList, chosenList]);
}
