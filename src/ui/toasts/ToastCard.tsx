import { type CSSProperties, useEffect, useRef, useState } from 'react';
import CheckCircle from '~icons/material-symbols/check-circle-rounded';
import Close from '~icons/material-symbols/close-rounded';
import ErrorIcon from '~icons/material-symbols/error-rounded';
import Info from '~icons/material-symbols/info-rounded';
import Warning from '~icons/material-symbols/warning-outline-rounded';
import { ago } from '../../host/ago.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { Button } from '../controls/Button.tsx';
import { IconButton } from '../controls/IconButton.tsx';
import { movesByEar } from '../movesByEar.ts';
import { readableAccent } from '../theme/colourRules.ts';
import { useValue } from '../useValue.ts';
import { wantsLessMotion } from '../wantsLessMotion.ts';
import { type ToastData, visibleFor } from './AppNotifications.ts';
import styles from './ToastCard.module.css';

const looks = {
  info: { Icon: Info, accent: 'var(--primary)' },
  success: { Icon: CheckCircle, accent: readableAccent('#2fbf71') },
  warning: { Icon: Warning, accent: readableAccent('#f0a020') },
  error: { Icon: ErrorIcon, accent: 'var(--error)' },
};

/** As long as the animation of the stylesheet. */
const leavingTakes = 260;
/** In milliseconds, for what happens without end. Others' messages wait for half a minute only. */
const longestRepeated = 15_000;
/** Whoever writes several lines quickly has each of them read. */
const outdatedAfter = 1000;

interface ToastCardProps {
  toast: ToastData;
  /** A newer line is to take its place. */
  isOutdated: boolean;
  onLeaving: () => void;
  onGone: () => void;
}

export function ToastCard({ toast, isOutdated, onLeaving, onGone }: ToastCardProps) {
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const { whenLocked } = toast;
  const { title, message, action }: Partial<ToastData> =
    isLocked && whenLocked !== true ? { message: whenLocked ?? '' } : toast;
  const times = useValue(toast.repeatCount);
  // What happens again meanwhile makes another toast of it, which stays.
  const [dismissed, setDismissed] = useState<ToastData | null>(null);
  const leaving = dismissed === toast;
  const [isFocused, setIsFocused] = useState(false);
  const [isTouched, setIsTouched] = useState(false);
  const isInUse = isFocused || isTouched;
  const { accent, ...look } = looks[toast.type];
  const Icon = toast.icon ?? look.Icon;
  const words = useRef({ message: '', since: 0 });
  const accentStyle: CSSProperties & { '--accent': string } = { '--accent': accent };

  // biome-ignore lint/correctness/useExhaustiveDependencies: each repeat starts the time anew, and so does letting go
  useEffect(() => {
    const message = isInUse ? '' : toast.message;
    if (words.current.message !== message) words.current = { message, since: Date.now() };
    if (isInUse) return;
    const whole = visibleFor(toast, wantsLessMotion() || movesByEar());
    // What somebody brings about again and again must not keep others' news from the screen.
    const most = (isOutdated ? outdatedAfter : Math.max(whole, longestRepeated)) - ago(words.current.since);
    if (most <= 0) return onGone();
    const timer = setTimeout(() => setDismissed(toast), Math.min(whole, most));
    return () => clearTimeout(timer);
  }, [toast, times, isInUse, isOutdated]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it leaves once, whatever is drawn anew meanwhile
  useEffect(() => {
    if (!leaving) return;
    onLeaving();
    const timer = setTimeout(onGone, leavingTakes);
    return () => clearTimeout(timer);
  }, [leaving]);

  return (
    <div className={styles.place} data-leaving={leaving || undefined} style={accentStyle}>
      <div className={styles.clip}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it only waits for whoever reads or presses it */}
        <div
          className={styles.card}
          data-has-action={action && ''}
          onFocus={() => setIsFocused(true)}
          onBlur={() => setIsFocused(false)}
          onPointerDown={() => setIsTouched(true)}
          onPointerUp={() => setIsTouched(false)}
          onPointerCancel={() => setIsTouched(false)}
          onPointerLeave={() => setIsTouched(false)}
        >
          <span className={styles.badge} aria-hidden="true">
            <Icon />
          </span>
          <div
            className={styles.words}
            role="status"
            aria-live={toast.priority === 'critical' ? 'assertive' : 'polite'}
            aria-label={title ? `${title}. ${message}` : message}
          >
            {title && <p className={styles.title}>{title}</p>}
            <p className={styles.message}>{message}</p>
          </div>
          {times > 1 && (
            <span className={styles.times} role="img" aria-label={`happened ${times} times`}>
              ×{times}
            </span>
          )}
          <IconButton
            className={styles.close}
            label="Dismiss"
            icon={<Close />}
            onClick={() => {
              toast.news?.wasPutAway?.();
              setDismissed(toast);
            }}
          />
          {action && (
            <Button
              className={styles.action}
              kind="text"
              onClick={() => {
                if (leaving) return;
                action.run();
                setDismissed(toast);
              }}
            >
              {action.label}
            </Button>
          )}
        </div>
      </div>
    </div>
  );
}
