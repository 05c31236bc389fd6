import Missed from '~icons/material-symbols/cancel-rounded';
import Worked from '~icons/material-symbols/check-circle-rounded';
import Nothing from '~icons/material-symbols/do-not-disturb-on-rounded';
import Warning from '~icons/material-symbols/warning-rounded';

const icons = { worked: Worked, missed: Missed, nothing: Nothing, warning: Warning };

/** How something went, for the eye. The words beside it say it too. */
export function Mark({ look, size }: { look: keyof typeof icons; size: number }) {
  const Icon = icons[look];
  const color = look === 'worked' ? 'var(--good)' : 'var(--warn)';
  return <Icon width={size} height={size} style={{ color, flex: 'none' }} aria-hidden="true" />;
}
