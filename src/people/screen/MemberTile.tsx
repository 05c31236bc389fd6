/*
 * Draws one person as a row: a large button with face, name and signs, and beside it either a pick
 * mark or the buttons for whispering, inviting and messaging. `isPicking` switches the whole row
 * over, as it decides both what stands at the side and whether a tap picks the person or opens
 * their profile. Picks go to `people.picking` and come back as props, so the row holds no state
 * about them.
 */
import { Fragment, memo, useState } from 'react';
import BlockedIcon from '~icons/material-symbols/block-outline';
import PickedIcon from '~icons/material-symbols/check-circle-rounded';
import ChevronIcon from '~icons/material-symbols/chevron-right-rounded';
import NotPickedIcon from '~icons/material-symbols/circle-outline';
import LockIcon from '~icons/material-symbols/lock-outline';
import { useRowPresses } from '../../ui/elements/useRowPresses.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ToastUtils } from '../../ui/toasts/ToastUtils.ts';
import type { DirectoryMember } from '../DirectoryMember.ts';
import type { ChannelStanding } from './channelStandings.ts';
import { MemberFace } from './MemberFace.tsx';
import { MemberMarks } from './MemberMarks.tsx';
import styles from './MemberTile.module.css';
import { InviteButton, MessageButton, WhisperButton } from './memberButtons.tsx';
import type { PeopleActions } from './PeopleActions.ts';
import type { PeopleDirectory } from './PeopleDirectory.ts';

/**
 * `memo` compares these one by one and by identity. A new object or function made on each drawing
 * of the list would draw every row again.
 */
interface MemberTileProps extends ChannelStanding {
  member: DirectoryMember;
  people: PeopleDirectory;
  actions: PeopleActions;
  isInARoom: boolean;
  mayWhisper: boolean;
  isOnChannelList: boolean;
  speaksFirst: boolean;
  isPicking: boolean;
  isPicked: boolean;
  /** Neither oneself nor blocked. */
  isReachable: boolean;
}

/** One person. A branch has thousands, so news of one of them draws only that one. */
export const MemberTile = memo(function MemberTile(props: MemberTileProps) {
  const { member, isLive, isPicking, isPicked, isReachable } = props;
  const presses = useMemberPresses(props);
  return (
    <li
      className={styles.tile}
      data-picked={isPicked || undefined}
      data-faded={(isPicking && !isReachable) || undefined}
    >
      <button
        type="button"
        tabIndex={-1}
        className={styles.person}
        aria-pressed={isPicking ? isPicked : undefined}
        {...presses}
      >
        <MemberFace member={member} />
        <span className={styles.lines}>
          <span className={styles.title}>
            {/* The words behind a name in Arabic are cut at their own end. */}
            <bdi className={styles.name} dir={member.self ? 'ltr' : 'auto'} data-testid="member-name">
              {member.self ? <bdi>{member.name}</bdi> : member.name}
              {member.self && ' (your other device)'}
            </bdi>
            {isLive && !member.self && (
              <span className={styles.live} role="img" aria-label="On the channel" />
            )}
          </span>
          <span className={styles.subtitle}>
            {aboutThem(member).map(([what, words], place) => (
              <Fragment key={what}>
                {place > 0 && ' · '}
                <bdi data-what={what}>{words}</bdi>
              </Fragment>
            ))}
          </span>
          <MemberMarks {...props} />
        </span>
      </button>
      {isPicking ? <PickMark {...props} /> : <Buttons {...props} />}
    </li>
  );
});

/**
 * A tap picks while picking is on, and otherwise opens the profile, though not for one's own
 * device. A hold or the context menu begins the picking.
 */
function useMemberPresses({ member, people, actions, isPicking, isOnChannelList }: MemberTileProps) {
  const pick = () => people.picking.toggle(member);
  const sayNoGroupCall = () => ToastUtils.showCustomPositionedToast(t('ptt.groupCallBlocked'), LockIcon);
  // Once picking is on, a tap does the job and a hold has nothing left to do. Rows of the channel
  // list cannot begin a picking, but can be tapped during one.
  const beginsPicking = !isPicking && !member.self && !isOnChannelList;
  // Without `onGroupCall` a hold explains by a toast that there are no group calls, while the
  // context menu below does nothing.
  const onHold = actions.onGroupCall ? pick : sayNoGroupCall;
  function tap() {
    if (isPicking) pick();
    else if (!member.self) actions.onOpenProfile(member);
  }
  return {
    ...useRowPresses({ tap, hold: beginsPicking ? onHold : undefined }),
    onContextMenu(event: { preventDefault(): void }) {
      // Comes before the check, so the browser's own menu stays away even where no picking can
      // begin.
      event.preventDefault();
      if (beginsPicking && actions.onGroupCall) pick();
    },
  };
}

function aboutThem({ team, role, online, lastSeen }: DirectoryMember) {
  const seen = !online && lastSeen && `seen ${lastSeen}`;
  // Keeps the order team, role, seen and drops what is empty. Somebody offline in team "Ops" with
  // the role "member", last seen "today", gives "Ops" and "seen today"; the plain role is not
  // worth a word.
  return Object.entries({ team, role: role !== 'member' && role, seen }).filter(([, words]) => words);
}

function PickMark({ isPicked, isReachable }: MemberTileProps) {
  if (!isReachable) return <BlockedIcon className={styles.pick} role="img" aria-label="Cannot be called" />;
  const Icon = isPicked ? PickedIcon : NotPickedIcon;
  return <Icon className={styles.pick} aria-hidden="true" />;
}

function Buttons({ member, people, actions, ...now }: MemberTileProps) {
  // Lives here and not in the whisper button, since it decides whether that button stays. If the
  // person closes their whispers during a press, `isOpen` turns false, but the button must remain
  // until it reports the release.
  const [isHeld, setHeld] = useState(false);
  if (member.self) return null;
  // All three are needed: one's own right to whisper, a person who is not blocked, and a standing
  // in which they can hear it.
  const isOpen = now.mayWhisper && now.isReachable && now.canHearAWhisper;
  return (
    <>
      {(isOpen || isHeld) && (
        <WhisperButton
          member={member}
          people={people}
          isOpen={isOpen}
          isOn={now.isWhisperedTo}
          onHeld={setHeld}
        />
      )}
      {now.isInARoom && !now.isLive && <InviteButton member={member} />}
      <MessageButton member={member} onMessage={actions.onMessage} />
      <ChevronIcon className={styles.chevron} aria-hidden="true" />
    </>
  );
}
