import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip';
import { type ComponentType, lazy, type ReactElement, Suspense, useState } from 'react';

/** What places it on the screen is large, and comes when the first one is shown. Without a network there may be none. */
const TooltipPopup = lazy<ComponentType<{ label: string }>>(() =>
  import('./TooltipPopup.tsx').then(
    ({ TooltipPopup }) => ({ default: TooltipPopup }),
    () => ({ default: () => null }),
  ),
);

/**
 * A short text by a control that a pointer rests on or the keyboard reaches. It only repeats the control's
 * own label, because fingers and screen readers never see it.
 */
export function Tooltip({ label, children }: { label: string; children: ReactElement }) {
  const [wasOpen, setWasOpen] = useState(false);
  return (
    <BaseTooltip.Root
      onOpenChange={(_open, change) => {
        setWasOpen(true);
        // The same Escape closes the dialog that the control stands in.
        if (change.reason === 'escape-key') change.allowPropagation();
      }}
    >
      <BaseTooltip.Trigger delay={350} render={children} />
      <Suspense fallback={null}>{wasOpen && <TooltipPopup label={label} />}</Suspense>
    </BaseTooltip.Root>
  );
}
