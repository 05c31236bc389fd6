/*
 * Shows one past call in a modal with its outcome, its facts and, for a group, its peers. The
 * button inside does not call by itself: it closes the modal with true, and showCallDetails runs
 * the given callback on that result. Without a callback, a note takes the button's place.
 */
import CallIcon from '~icons/material-symbols/call-rounded';
import GroupAddIcon from '~icons/material-symbols/group-add-rounded';
import { callOutcomeIcon } from '../../messages/callOutcomeIcon.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Initial } from '../../ui/elements/Initial.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showAdaptiveModal } from '../../ui/layout/modals.ts';
import { CallLogEntry, type CallLogPeer } from '../records/CallLogEntry.ts';
import { callWhen } from '../records/callLogWords.ts';
import { lengthOf, resultOf, wentWrong } from './pastCalls.ts';
import styles from './showCallDetails.module.css';

/** The sheet closes before it calls back. */
export async function showCallDetails(entry: CallLogEntry, onCallBack: (() => void) | null): Promise<void> {
  // A null onCallBack is passed on as null and not wrapped, because CallDetails decides by it
  // whether to draw the button.
  const callsBack = await showAdaptiveModal<boolean>(
    (close) => <CallDetails entry={entry} onCallBack={onCallBack && (() => close(true))} />,
    { maxWidth: 520 },
  );
  if (callsBack) onCallBack?.();
}

function CallDetails({ entry, onCallBack }: { entry: CallLogEntry; onCallBack: (() => void) | null }) {
  const isGroup = CallLogEntry.isGroup(entry);
  const Outcome = callOutcomeIcon(isGroup, CallLogEntry.result(entry), entry.outgoing);
  // The keys are the labels, drawn in this order, and a falsy value leaves its row out. An
  // unanswered call between two people gets no Length, as lengthOf gives an empty text, and no
  // People.
  const facts = {
    Result: resultOf(entry),
    Direction: !isGroup && (entry.outgoing ? 'Outgoing' : 'Incoming'),
    When: entry.at && callWhen(entry.at),
    Length: lengthOf(entry),
    People: isGroup && String(entry.peerCount),
  };
  // React writes false into a data attribute as the text "false", so `|| undefined` is what keeps
  // data-wrong off where nothing went wrong.
  return (
    <div className={styles.details}>
      <div className={styles.head}>
        <span className={styles.outcome} data-wrong={wentWrong(entry) || undefined}>
          <Outcome aria-hidden="true" />
        </span>
        <ModalTitle className={styles.title}>{isGroup ? 'Group call' : entry.peerName}</ModalTitle>
      </div>
      <dl>
        {Object.entries(facts).map(
          ([label, value]) =>
            value && (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ),
        )}
      </dl>
      {isGroup && entry.peers.length > 0 && <Peers peers={entry.peers} />}
      {onCallBack ? (
        <Button wide icon={isGroup ? <GroupAddIcon /> : <CallIcon />} onClick={onCallBack}>
          {isGroup ? 'Call the group again' : 'Call back'}
        </Button>
      ) : (
        <p className={styles.notOffered}>Calling is not available for this call.</p>
      )}
    </div>
  );
}

function Peers({ peers }: { peers: readonly CallLogPeer[] }) {
  // Id and name together make the key, so peers that share an id but not a name stay apart.
  return (
    <section className={styles.peers}>
      <h3>On this call</h3>
      <ul>
        {peers.map(({ userId, name, answered }) => (
          <li key={`${userId}:${name}`} data-answered={answered || undefined}>
            <Initial name={name} size={30} />
            <bdi>{name}</bdi>
            <small>{answered ? 'Answered' : 'Did not answer'}</small>
          </li>
        ))}
      </ul>
    </section>
  );
}
