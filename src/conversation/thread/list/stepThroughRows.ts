import type { KeyboardEvent } from 'react';

/** The list is one stop of the Tab key; the arrows go from message to message within it. */
export function stepThroughRows(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: list } = event;
  if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
  const rows = [...list.querySelectorAll<HTMLElement>('article[data-row]')];
  const place = rows.findIndex((row) => target instanceof Node && row.contains(target));
  const { bottom } = list.getBoundingClientRect();
  const next =
    place < 0
      ? rows.findLast((row) => row.getBoundingClientRect().top < bottom)
      : rows[place + (key === 'ArrowUp' ? -1 : 1)];
  if (!next) return;
  event.preventDefault();
  next.focus({ preventScroll: true });
  next.scrollIntoView({ block: 'nearest' });
}
