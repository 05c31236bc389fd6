/*
 * Draws one past call as a list item: a button with face, title and summary that opens the
 * details, and next to it a second button for calling back where that is offered. Groups get an
 * icon and a title made from their peers' names, single calls the other person's picture and name.
 */
import CallIcon from '~icons/material-symbols/call-rounded';
import GroupAddIcon from '~icons/material-symbols/group-add-rounded';
import GroupIcon from '~icons/material-symbols/groups-rounded';
import { avatarUrlOf } from '../../account/pictures/avatarUrlOf.ts';
import { PersonPicture } from '../../account/pictures/PersonPicture.tsx';
import { callOutcomeIcon } from '../../messages/callOutcomeIcon.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { Initial } from '../../ui/elements/Initial.tsx';
import { CallLogEntry } from '../records/CallLogEntry.ts';
import { groupParticipantSummary } from '../records/callLogWords.ts';
import styles from './CallHistoryTile.module.css';
import { summaryOf, wentWrong } from './pastCalls.ts';

/**
 * Shared by the picture and the initial, so that either can stand in the same space.
 */
const faceSize = 44;

interface CallHistoryTileProps {
  entry: CallLogEntry;
  onOpen: () => void;
  /** Null where calling back is not offered. */
  onCallBack: (() => void) | null;
}

export function CallHistoryTile({ entry, onOpen, onCallBack }: CallHistoryTileProps) {
  const isGroup = CallLogEntry.isGroup(entry);
  const title = isGroup ? groupParticipantSummary(entry.peers.map(({ name }) => name)) : entry.peerName;
  const summary = summaryOf(entry);
  // Capitalised because JSX takes a lower-case name for an HTML element.
  const Outcome = callOutcomeIcon(isGroup, CallLogEntry.result(entry), entry.outgoing);
  // The tone 'wrong' goes before the direction: a missed incoming call is marked wrong, not
  // incoming.
  return (
    <li
      className={styles.tile}
      data-tone={wentWrong(entry) ? 'wrong' : entry.outgoing ? 'outgoing' : 'incoming'}
    >
      <button type="button" className={styles.open} onClick={onOpen}>
        <span className={styles.face}>
          {isGroup ? <GroupIcon aria-hidden="true" /> : <Avatar entry={entry} />}
        </span>
        <span className={styles.words}>
          <bdi className={styles.title}>{title}</bdi>
          <span className={styles.summary}>
            <Outcome aria-hidden="true" />
            {summary}
            {isGroup && <span className="visually-hidden"> group call with {entry.peerCount} people</span>}
          </span>
        </span>
      </button>
      {onCallBack && (
        <IconButton
          className={styles.callBack}
          icon={isGroup ? <GroupAddIcon /> : <CallIcon />}
          label={isGroup ? 'Call the group again' : 'Call back'}
          aria-label={isGroup ? 'Start this group call again' : `Call ${entry.peerName} back`}
          onClick={onCallBack}
        />
      )}
    </li>
  );
}

function Avatar({ entry }: { entry: CallLogEntry }) {
  // Without an address the initial is shown by itself; with one it is handed over as the picture's
  // fallback.
  const address = avatarUrlOf({ userId: entry.peerId, hasAvatar: entry.peerHasAvatar });
  const initial = <Initial name={entry.peerName} size={faceSize} />;
  return address ? <PersonPicture address={address} size={faceSize} fallback={initial} /> : initial;
}
