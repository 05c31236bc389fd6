/*
 * Draws the sheet that lists colleagues and asks them onto the joined channel. `open` fixes the
 * channel's id and name, and the sheet closes itself once another channel, or none, is the joined
 * one. A `PeopleToAsk` made for each opening holds the list, the query and who was asked: the
 * search field feeds it, and the results are drawn from its state.
 */
import { useEffect, useState } from 'react';
import CheckIcon from '~icons/material-symbols/check-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { CustomerMembersService } from '../../people/CustomerMembersService.ts';
import type { DirectoryMember } from '../../people/DirectoryMember.ts';
import { MemberFace } from '../../people/screen/MemberFace.tsx';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { closeTheKeyboard } from '../../ui/elements/closeTheKeyboard.ts';
import { InlineSearchField } from '../../ui/elements/InlineSearchField.tsx';
import { Waiting } from '../../ui/elements/Waiting.tsx';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { SheetHeading } from '../../ui/layout/SheetHeading.tsx';
import { useValue } from '../../ui/useValue.ts';
import { PeopleToAsk } from './PeopleToAsk.ts';
import styles from './PutSomebodyOnTheChannel.module.css';

/** Asks colleagues onto the joined channel, for as long as the person is on it. */
export const PutSomebodyOnTheChannel = {
  open(): Promise<void> {
    // Read once, at the opening: the title keeps this name, and the sheet compares this id with
    // the stored one on each draw.
    const channelId = joinedChannelId(prefs());
    const channelName = prefs().getStringValue('active_channel_name')?.trim() ?? '';
    return showSheetOrDialog((close) => <Sheet {...{ channelId, channelName }} onLeft={close} />, {
      isScrollControlled: true,
      showDragHandle: true,
      corner: 20,
    });
  },
};

interface SheetProps {
  channelId: string;
  channelName: string;
  onLeft: () => void;
}

function Sheet({ channelId, channelName, onLeft }: SheetProps) {
  // The value itself is not used. Listening to the link redraws the sheet when it changes, and
  // only then is the stored channel id read again.
  useValue(getIt.get(SocketBloc).channelLink);
  const isThere = joinedChannelId(prefs()) === channelId;
  // Closes after the draw and not during it, because closing changes state outside this component.
  useEffect(() => {
    if (!isThere) onLeft();
  }, [isThere, onLeft]);
  // Made in the initialiser, so that later draws keep the same object with its list and its marks.
  const [people] = useState(() => new PeopleToAsk(new CustomerMembersService(prefs())));
  useEffect(() => {
    void people.load();
    // Cancels the pending search along with the sheet, and makes an answer that is still on its
    // way count for nothing.
    return () => people.stopSearching();
  }, [people]);
  const { query } = useValue(people.state);
  const chats = GroupChats.of(useValue(AccountVisit.current));
  const [branch, team] = [chats.branchWord().toLowerCase(), chats.teamWord().toLowerCase()];
  return (
    <div className={styles.sheet}>
      <SheetHeading
        title={`Ask somebody onto ${channelName || 'this channel'}`}
        subtitle={`Anybody on this ${branch}, whichever ${team} they are on.`}
      />
      <search className={styles.search}>
        <InlineSearchField
          hint="Search by name or ID"
          text={query}
          onChanged={(text) => people.search(text)}
        />
      </search>
      <Results people={people} />
    </div>
  );
}

function Results({ people }: { people: PeopleToAsk }) {
  const { list, query, shown, search, askedIds } = useValue(people.state);
  // The order matters: a directory that failed hides whatever a search has found, and offers
  // another try.
  if (list === 'failed') {
    return (
      <div className={styles.instead} data-testid="ask-on-failed">
        <p role="alert">That list did not arrive.</p>
        <Button kind="outlined" onClick={() => people.load()}>
          Try again
        </Button>
      </div>
    );
  }
  // A running search shows the waiting sign only while there is nobody to show, so local matches
  // stay in view until the server answers.
  if (list === 'loading' || (search === 'running' && shown.length === 0)) {
    return <Waiting label="Loading people" testId="ask-on-loading" />;
  }
  if (shown.length === 0) {
    // A query of spaces alone counts as none here and gets the second sentence.
    const nobody = query.trim()
      ? `Nobody matches "${query.trim()}".`
      : 'There is nobody else to ask onto this channel.';
    return (
      <p className={styles.instead} role="status" data-testid="ask-on-empty">
        {search === 'failed' ? 'The search did not work. Try again.' : nobody}
      </p>
    );
  }
  return (
    <ul className={styles.list} data-testid="ask-on-list" onTouchMove={closeTheKeyboard}>
      {shown.map((member) => (
        <Row
          key={member.id}
          member={member}
          isAsked={askedIds.includes(member.id)}
          onAsk={() => people.ask(member)}
        />
      ))}
    </ul>
  );
}

/**
 * The mark takes the place of the button, so nobody is asked twice from one row. If asking fails,
 * the id leaves `askedIds` and the button comes back.
 */
function Row({ member, isAsked, onAsk }: { member: DirectoryMember; isAsked: boolean; onAsk: () => void }) {
  return (
    <li>
      <MemberFace member={member} />
      <span className={styles.names}>
        <bdi>{member.name}</bdi>
        {member.team?.trim() && <small>{member.team}</small>}
      </span>
      {isAsked ? (
        <CheckIcon className={styles.asked} role="img" aria-label={`Asked ${member.name}`} />
      ) : (
        <Button kind="outlined" aria-label={`Ask ${member.name}`} onClick={onAsk}>
          Ask
        </Button>
      )}
    </li>
  );
}
