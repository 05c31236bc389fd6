import Missed from '~icons/material-symbols/cancel-rounded';
import Heard from '~icons/material-symbols/check-circle-rounded';
import Now from '~icons/material-symbols/radio-button-checked';
import Waiting from '~icons/material-symbols/radio-button-unchecked';

const looks = {
  waiting: { Icon: Waiting, color: 'var(--outline)' },
  now: { Icon: Now, color: 'var(--primary)' },
  heard: { Icon: Heard, color: 'var(--primary)' },
  missed: { Icon: Missed, color: 'var(--error)' },
};

/** One of the taps that are asked for. `presses` is what the phone saw of it, once it is over. */
export function TapMark({ presses, isCurrent }: { presses: number | undefined; isCurrent: boolean }) {
  const ahead = isCurrent ? 'now' : 'waiting';
  const over = presses === 1 ? 'heard' : 'missed';
  const look = presses === undefined ? ahead : over;
  const { Icon, color } = looks[look];
  return (
    <Icon
      width={36}
      height={36}
      style={{ color }}
      data-testid={`mic-check-mark-${look}`}
      aria-hidden="true"
    />
  );
}
