/*
 * Draws the buttons for what can be done with a member. Whispering follows a hold and goes through
 * PeopleDirectory, while inviting and messaging act on a click. The buttons are out of the Tab
 * order and get the focus from stepThroughPeople. Closed ones are marked with aria-disabled rather
 * than disabled, since a disabled button could not take that focus.
 */
import { useEffect } from 'react';
import { map, skip, switchMap, timer } from 'rxjs';
import ChatIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import EarIcon from '~icons/material-symbols/hearing-rounded';
import InviteIcon from '~icons/material-symbols/person-add-outline-rounded';
import { askOntoTheChannel } from '../../calls/invites/askOntoTheChannel.ts';
import { Tooltip } from '../../ui/controls/Tooltip.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useWhisperHold } from '../../voice/useWhisperHold.ts';
import type { DirectoryMember } from '../DirectoryMember.ts';
import styles from './memberButtons.module.css';
import type { PeopleActions } from './PeopleActions.ts';
import type { PeopleDirectory } from './PeopleDirectory.ts';

interface ForMember {
  member: DirectoryMember;
}

interface WhisperButtonProps extends ForMember {
  people: PeopleDirectory;
  /** They can hear a whisper. */
  isOpen: boolean;
  isOn: boolean;
  /** While it is held it stays in its place: else the finger would lift from whatever has moved under it. */
  onHeld: (isHeld: boolean) => void;
}

/** After the finger has lifted, the browser still clicks on what lies there. */
const clickComesWithin = 400;

/** The whisper lasts while it is held, and as long as the other one can hear it. */
export function WhisperButton({ member, people, isOpen, isOn, onHeld }: WhisperButtonProps) {
  const { hold, held } = useWhisperHold({
    enabled: isOpen,
    onPressStart: () => people.beginWhisper(member.id),
    onPressEnd: () => people.endWhisper(),
  });
  // A press reports true without delay, a release reports false 400 ms later. Released at 900 ms,
  // the button counts as held until 1300; pressed again at 1100, switchMap drops the waiting false
  // and it stays held throughout. The first look to arrive is skipped, so that mounting reports
  // nothing.
  useEffect(() => {
    const following = hold.look
      .pipe(
        skip(1),
        map((look) => look !== 'idle'),
        switchMap((isHeld) => timer(isHeld ? 0 : clickComesWithin).pipe(map(() => isHeld))),
      )
      .subscribe(onHeld);
    // This also cancels a waiting false. Callers should pass an onHeld that stays the same between
    // renders, or a render within those 400 ms would lose the report.
    return () => following.unsubscribe();
  }, [hold, onHeld]);
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.whisper}
      aria-label={`Hold to whisper to ${member.name}`}
      aria-pressed={isOn}
      aria-disabled={!isOpen}
      {...held}
    >
      <EarIcon aria-hidden="true" />
    </button>
  );
}

export function InviteButton({ member }: ForMember) {
  return (
    <Tooltip label="Invite to the channel">
      <button
        type="button"
        tabIndex={-1}
        className={styles.button}
        aria-label={`Invite ${member.name} to the channel`}
        data-testid="member-invite"
        onClick={() => void askOntoTheChannel(member)}
      >
        <InviteIcon aria-hidden="true" />
      </button>
    </Tooltip>
  );
}

/**
 * aria-disabled doesn't keep clicks away, so the optional call is what makes a press without
 * onMessage do nothing.
 */
export function MessageButton({ member, onMessage }: ForMember & Pick<PeopleActions, 'onMessage'>) {
  return (
    <Tooltip label={onMessage ? 'Message' : t('chat.privateClosed')}>
      <button
        type="button"
        tabIndex={-1}
        className={styles.button}
        aria-label={`Message ${member.name}${onMessage ? '' : ', not available'}`}
        aria-disabled={!onMessage}
        onClick={() => onMessage?.(member)}
      >
        <ChatIcon aria-hidden="true" />
      </button>
    </Tooltip>
  );
}
