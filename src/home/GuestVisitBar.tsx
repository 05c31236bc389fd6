/*
 * Keeps a guest informed of the time left and ends the visit when it runs out. A timer looks at
 * the pass every 15 seconds; each look also draws the bar anew, so the words stay current. The end
 * is reported after two looks in a row find no time left. `leaving` is shared by both ways out:
 * once either has begun, the button is disabled and the timer reports nothing more.
 */
import { useEffect, useEffectEvent, useReducer, useState } from 'react';
import LeaveIcon from '~icons/material-symbols/logout-rounded';
import { GuestPass } from '../account/guests/GuestPass.ts';
import { GuestVisit } from '../account/guests/GuestVisit.ts';
import { Button } from '../ui/controls/Button.tsx';
import { askQuestion } from '../ui/elements/askQuestion.tsx';
import { useResponsive } from '../ui/layout/useResponsive.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import styles from './GuestVisitBar.module.css';

const looksEvery = 15_000;
const urgentBelow = 300_000;

interface GuestVisitBarProps {
  onLeave: () => Promise<void>;
  onExpired: () => void;
}

/** On what terms the guest is here, how long the visit still lasts, and the way out. Nothing for others. */
export function GuestVisitBar({ onLeave, onExpired }: GuestVisitBarProps) {
  const { isWatch } = useResponsive();
  const pass = useValue(GuestVisit.live);
  // The count itself is never read. Raising it forces a render, as the time left changes without
  // any state changing.
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  const [leaving, setLeaving] = useState(false);
  const [wasOver, setWasOver] = useState(false);
  // As an effect event it sees the current pass and state, although the interval is set up only
  // once.
  const look = useEffectEvent(() => {
    const isOver = pass !== null && GuestPass.timeLeft(pass) === 0;
    // Takes effect with the next render: `wasOver` below still holds what the look before found.
    // If the time first reads zero at 45:00, that look only notes it, and the one at 45:15 calls
    // `onExpired`.
    setWasOver(isOver);
    lookAgain();
    // This device's clock may just have been set. By the second look, the server has told its own time.
    if (leaving || !isOver || !wasOver) return;
    setLeaving(true);
    onExpired();
  });
  useEffect(() => {
    const timer = setInterval(() => look(), looksEvery);
    return () => clearInterval(timer);
  }, []);
  // Stands after the hooks, which React needs in the same order at each render, with or without a
  // pass.
  if (!pass) return null;

  // Until the person confirms, `leaving` stays false, so the visit can still run out while the
  // question is open.
  const leave = async () => {
    if (!(await confirmLeaving())) return;
    setLeaving(true);
    await onLeave();
  };
  // Null where the pass gives no time: no words about it, and never urgent. Exactly five minutes
  // already counts as urgent.
  const left = GuestPass.timeLeft(pass);
  // With a channel and the right to talk, this is just the channel's name; without that right, the
  // listen-only words follow after a dot. `filter` drops what doesn't apply.
  const where = [pass.channelName, !pass.mayTalk && t('guestVisit.listenOnly')].filter(Boolean).join(' · ');
  return (
    <section
      className={styles.bar}
      aria-label={t('guest.visiting', { branch: pass.branchName })}
      data-testid="guest-visit-bar"
      data-watch={isWatch || undefined}
      data-urgent={(left !== null && left <= urgentBelow) || undefined}
    >
      <span className={styles.tag}>{t('guestVisit.tag')}</span>
      <div className={styles.words}>
        {where && <p className={styles.where}>{where}</p>}
        {left !== null && (
          <p className={styles.left} data-testid="guest-visit-left">
            {GuestPass.sayLeft(left)}
          </p>
        )}
      </div>
      <Button
        kind="text"
        icon={<LeaveIcon aria-hidden="true" />}
        disabled={leaving}
        data-testid="guest-leave"
        onClick={leave}
      >
        {t('guestVisit.leave')}
      </Button>
    </section>
  );
}

const confirmLeaving = (): Promise<boolean> =>
  askQuestion({
    title: t('guestVisit.leaveTitle'),
    body: t('guestVisit.leaveBody'),
    no: { label: t('guestVisit.stay') },
    yes: { label: t('guestVisit.leave'), key: 'guest-leave-confirm' },
  });
