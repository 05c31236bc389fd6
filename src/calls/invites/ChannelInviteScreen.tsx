/*
 * Shows an invitation onto a channel as a page, counts down its time and takes the answer.
 * `openChannelInvite` pushes the page and returns the promise that `close` settles. A "Join" runs
 * through one `TheirJoin` that lasts as long as the page; a refusal runs through
 * `ChannelInvitesService`. The page also closes when its time is up or when `isSettled` or
 * `makeWay` emits, though neither of these two is heard while a "Join" is being told. If it closes
 * like that after a "Join" without an answer, it passes the `TheirJoin` on to the caller.
 */
import { useEffect, useState } from 'react';
import { NEVER, type Observable } from 'rxjs';
import ReasonIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import JoinIcon from '~icons/material-symbols/podcasts-rounded';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { initialOf } from '../../ui/elements/initialOf.ts';
import { lockSafePopup } from '../../ui/layout/lockSafePopup.ts';
import { showSheetOrDialog } from '../../ui/layout/modals.ts';
import { type ClosePage, pushPage } from '../../ui/pages/pushPage.ts';
import { useLockSafeScreen } from '../../ui/pages/useLockSafeScreen.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { useFewToasts } from '../../ui/toasts/useFewToasts.ts';
import { useSecondsLeft } from '../../ui/useSecondsLeft.ts';
import { CallPalette } from '../screen/CallPalette.ts';
import { DeclineReasons } from '../screen/DeclineReasons.tsx';
import { RoundButton } from '../screen/RoundButton.tsx';
import type { ChannelInvite } from './ChannelInvite.ts';
import styles from './ChannelInviteScreen.module.css';
import { ChannelInvitesService } from './ChannelInvitesService.ts';
import { JoinUnderWay } from './JoinUnderWay.ts';
import { TheirJoin } from './TheirJoin.ts';

/**
 * In seconds. An invitation that says 5000 is counted down from 3600, and the page closes when
 * that count is through.
 */
const longest = 3600;
const reasons = [
  'I am on a call.',
  'I cannot join a channel right now.',
  'I will come to the channel when this call ends.',
];

interface ChannelInviteScreenProps {
  invite: ChannelInvite;
  visit: AccountVisit;
  isSettled: Observable<unknown>;
  makeWay: Observable<unknown>;
  /**
   * `undefined` stands for an answer, for going back or for an end; `'madeWay'` says that the page
   * left without any of these; a `TheirJoin` is one whose outcome is still unknown.
   */
  close: ClosePage<'madeWay' | TheirJoin>;
}

/** Ends when the page is closed. Going back gives no answer. A "Join" whose answer was lost is handed over. */
export function openChannelInvite(
  invite: ChannelInvite,
  visit: AccountVisit,
  isSettled: Observable<unknown> = NEVER,
  makeWay: Observable<unknown> = NEVER,
): Promise<'madeWay' | TheirJoin | undefined> {
  void AudioPlayerHelper.playChannelInvite();
  return pushPage((close) => <ChannelInviteScreen {...{ invite, visit, isSettled, makeWay, close }} />, {
    name: 'invitation',
    slides: false,
    opensByItself: true,
  });
}

function ChannelInviteScreen({ invite, visit, isSettled, makeWay, close }: ChannelInviteScreenProps) {
  useLockSafeScreen();
  const overTheFace = useFewToasts();
  const secondsLeft = useSecondsLeft(Math.min(invite.expiresIn, longest));
  const isOver = secondsLeft < 1;
  // With `||`, an empty name gives way to the id as well as a missing one.
  const channel = invite.channelName || invite.channelId;
  // Made once for the page. The countdown renders it again and again, and `tell` has to run on the
  // same object as `begin`.
  const [theirs] = useState(() => new TheirJoin(visit, invite, channel));
  const [joining, setJoining] = useState<'not' | 'now' | 'unanswered'>('not');
  const answering = joining === 'now';
  // The server may have taken it, and the colleague expects them.
  const unanswered = joining === 'unanswered' ? theirs : undefined;
  // With `expiresIn` at 30, the page closes as soon as the count falls below 1. With 0 it is over
  // from the first render and stays for one more second.
  useEffect(() => {
    if (!isOver) return;
    if (invite.expiresIn > 0) return close(unanswered);
    // It had ended when it came: they can still read who asked.
    const timer = setTimeout(() => close(unanswered), 1000);
    // If `unanswered` changes within that second, the old timer is dropped and a new one closes
    // with the current value.
    return () => clearTimeout(timer);
  }, [isOver, invite, close, unanswered]);
  useEffect(() => {
    // An answer that is given here closes the page by itself, and may have something to say.
    if (answering) return;
    const following = isSettled.subscribe(() => close(unanswered));
    // A "Join" without an answer goes before `'madeWay'`, or the caller would not learn of it.
    // Added to the first subscription, this one ends with it in a single `unsubscribe`.
    following.add(makeWay.subscribe(() => close(unanswered ?? 'madeWay')));
    return () => following.unsubscribe();
  }, [isSettled, makeWay, answering, close, unanswered]);
  const service = new ChannelInvitesService({ visit });

  // The colleague is told of a join that the server took, so it counts also where this page has closed meanwhile.
  async function join() {
    // On `false` nothing has been told, and the page stays with its buttons in force.
    if (!(await theirs.begin())) return;
    setJoining('now');
    const outcome = await theirs.tell();
    if (visit.isOver) return;
    // The page stays open so that they can press "Join" again, which takes `joining` from
    // 'unanswered' back to 'now' with the same `theirs`.
    if (outcome === 'unreachable') setJoining('unanswered');
    else close();
    // Runs for the lost answer too, and otherwise only after `close`, so that whatever follows
    // finds this page already told to go.
    theirs.actOn(outcome);
  }

  function decline(reason = '') {
    // Comes first, so that an earlier "Join" of this visit no longer counts as under way when the
    // refusal goes out.
    JoinUnderWay.isSettled(visit);
    // Not awaited: the service repeats it for as long as the visit lasts. `close` gets no
    // `TheirJoin` here, even after an unanswered "Join", because the refusal is their later word.
    void service.decline(invite.invitationId, reason);
    close();
  }

  async function declineWithAReason() {
    const reason = await showSheetOrDialog<string>(
      (choose) => (
        <DeclineReasons
          title="Say no, and say why"
          reasons={reasons}
          testId="invite-reason"
          onChoose={choose}
        />
      ),
      { ...lockSafePopup, showDragHandle: true, isScrollControlled: true },
    );
    // A sheet that is put away without a choice gives no reason. Nothing is declined then, and the
    // page stays open.
    if (reason) decline(reason);
  }

  return (
    <main className={CallPalette.page} aria-label={`${invite.inviterName} is asking you to join ${channel}`}>
      <div className={styles.column}>
        <div className={styles.who}>
          <div ref={overTheFace} className={styles.face} aria-hidden="true">
            <span>{initialOf(invite.inviterName)}</span>
          </div>
          <h1 dir="auto">{invite.inviterName}</h1>
          <p className={styles.asks}>is asking you to join</p>
          <p className={styles.channel} dir="auto" data-testid="invite-channel-name">
            {channel}
          </p>
          <p className={styles.countdown} role="timer" data-testid="invite-countdown">
            {isOver ? 'This invitation has ended' : `This invitation ends in ${secondsLeft}s`}
          </p>
        </div>
        <div className={styles.answers}>
          <RoundButton
            colour="danger"
            icon={<CloseIcon />}
            label="No thanks"
            hint="Says no to the invitation"
            testId="invite-decline"
            disabled={answering}
            onPress={() => decline()}
          />
          <RoundButton
            colour="positive"
            icon={<JoinIcon />}
            label="Join"
            hint="Takes you onto the channel"
            testId="invite-join"
            disabled={answering}
            onPress={join}
          />
        </div>
        <Button
          kind="text"
          className={styles.why}
          icon={<ReasonIcon aria-hidden="true" />}
          data-testid="invite-decline-with-a-reason"
          disabled={answering}
          onClick={declineWithAReason}
        >
          No, and say why
        </Button>
      </div>
    </main>
  );
}
