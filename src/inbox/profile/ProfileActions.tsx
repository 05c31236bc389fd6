/*
 * Draws the buttons below a person's card: write, call, go back to a running call, and block or
 * unblock, or a note with a report button where blocking is refused. What appears depends on the
 * card, on whether a call is going on and on which callbacks were handed in. Message and Call
 * close the profile and then run their callback with the card's name. Blocking goes through
 * onToggleBlock to whoever owns the card, and the profile stays open for it.
 */
import Block from '~icons/material-symbols/block-outline';
import Call from '~icons/material-symbols/call-rounded';
import Chat from '~icons/material-symbols/chat-bubble-rounded';
import Flag from '~icons/material-symbols/flag-outline-rounded';
import Info from '~icons/material-symbols/info-outline-rounded';
import LockOpen from '~icons/material-symbols/lock-open-outline-rounded';
import { CallPage } from '../../calls/screen/CallPage.tsx';
import { useIsOnACall } from '../../calls/useIsOnACall.ts';
import { isGuest } from '../../messages/isGuest.ts';
import type { PeerCard } from '../../messages/PeerCard.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { Tooltip } from '../../ui/controls/Tooltip.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { showChatSafetySheet } from '../ChatSafetySheet.tsx';
import styles from './ProfileActions.module.css';

/**
 * The profile closes before either of them runs, and gives the name that the server knows its person by. One that is
 * not given has no button.
 */
export interface WaysToReach {
  onMessage?: ((name: string) => void) | undefined;
  /** Private chats are closed for this account: the button is there, and says so. */
  messageClosed?: boolean | undefined;
  onCall?: ((name: string) => void) | undefined;
}

interface ProfileActionsProps extends WaysToReach {
  card: PeerCard;
  busy: boolean;
  close: () => void;
  onToggleBlock: () => void;
}

/**
 * An existing block wins over canBlock: with blocked true and canBlock false the Unblock button is
 * still there, so the block can be lifted. The note comes only when both are false.
 */
export function ProfileActions({ card, busy, close, onToggleBlock, ...ways }: ProfileActionsProps) {
  const { blocked } = card;
  const isOnACall = useIsOnACall();
  const backToTheCall = () => {
    close();
    CallPage.returnToTheCall();
  };
  // onCall stands after the spread of ways so that it replaces the one in there. During a call, or
  // for a guest, it becomes undefined and ReachButtons leaves the Call button out.
  return (
    <div className={styles.actions}>
      {!blocked && (
        <ReachButtons
          {...ways}
          name={card.displayName}
          onCall={isOnACall || isGuest(card) ? undefined : ways.onCall}
          close={close}
        />
      )}
      {isOnACall && (
        <Button kind="outlined" wide icon={<Call />} onClick={backToTheCall}>
          {t('call.goBack')}
        </Button>
      )}
      {blocked || card.canBlock ? (
        <Button
          kind="outlined"
          wide
          className={blocked ? undefined : styles.block}
          icon={blocked ? <LockOpen /> : <Block />}
          busy={busy}
          onClick={onToggleBlock}
        >
          {t(blocked ? 'profile.unblock' : 'profile.block')}
        </Button>
      ) : (
        <CannotBlockNote card={card} />
      )}
    </div>
  );
}

/**
 * messageClosed is asked first: when it is set the disabled button appears even if onMessage is
 * given or missing. Otherwise Message needs onMessage, as Call needs onCall.
 */
function ReachButtons(props: WaysToReach & { name: string; close: () => void }) {
  const { name, onMessage, messageClosed, onCall, close } = props;
  // Gives back a click handler and runs nothing while rendering. Closing comes before the action,
  // the order that WaysToReach promises its callers.
  const leaveFor = (action: (name: string) => void) => () => {
    close();
    action(name);
  };
  return (
    <div className={styles.reach}>
      {messageClosed ? (
        <Tooltip label={t('chat.privateClosed')}>
          {/* A disabled button hears no pointer, so the tooltip hangs on its place. */}
          <span>
            <Button
              wide
              disabled
              icon={<Chat />}
              aria-description={t('chat.privateClosed')}
              data-testid="profile-message-button"
            >
              {t('profile.message')}
            </Button>
          </span>
        </Tooltip>
      ) : (
        onMessage && (
          <Button icon={<Chat />} data-testid="profile-message-button" onClick={leaveFor(onMessage)}>
            {t('profile.message')}
          </Button>
        )
      )}
      {onCall && (
        <Button kind="outlined" icon={<Call />} onClick={leaveFor(onCall)}>
          {t('profile.call')}
        </Button>
      )}
    </div>
  );
}

/**
 * The reason on the card completes the text key, so 'team' reads profile.cannotBlock.team; a new
 * reason needs a text of its own. Reporting opens its sheet without closing the profile.
 */
function CannotBlockNote({ card }: { card: PeerCard }) {
  return (
    <div className={styles.note}>
      <Info aria-hidden="true" />
      <p>{t(`profile.cannotBlock.${card.blockRefusedBecause}`)}</p>
      <p className={styles.whatReportingDoes}>
        Reporting sends this to a manager, who can act on it. They are not told who reported them. Use it if
        something they are doing should stop.
      </p>
      <Button
        kind="outlined"
        wide
        icon={<Flag />}
        data-testid="profile-report-instead"
        onClick={() => showChatSafetySheet(card)}
      >
        Report
      </Button>
    </div>
  );
}
