import type { ComponentProps, KeyboardEvent } from 'react';

interface BareButtonProps extends ComponentProps<'button'> {
  /** What is under way keeps the focus and refuses every press. Enter in a form's field is one, too. */
  busy: boolean;
}

/** The browser's own button, without any look. */
export function BareButton({ busy, disabled = false, onClick, onKeyDown, ...rest }: BareButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      disabled={disabled && !busy}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      data-disabled={disabled || busy || undefined}
      onClick={busy ? (event) => event.preventDefault() : onClick}
      onKeyDown={busy ? refuseTheSpaceBar : onKeyDown}
    />
  );
}

/** It presses only when it comes up, and by then the button may do something else. */
function refuseTheSpaceBar(event: KeyboardEvent): void {
  if (event.key === ' ') event.preventDefault();
}
