import type { KeyboardEvent } from 'react';

/**
 * The list is one stop of the Tab key, so that the talk button stays near. The arrows go from person to person within it,
 * and to what can be done with each.
 */
export function stepThroughPeople(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget: list } = event;
  const rows = [...list.querySelectorAll('li')];
  const hasTheFocus = (element: Element) => target instanceof Node && element.contains(target);
  const at = rows.findIndex(hasTheFocus);
  const buttonsOf = (row: Element | undefined) => [...(row?.querySelectorAll('button') ?? [])];
  const own = buttonsOf(rows[at]);
  const place = own.findIndex(hasTheFocus);
  const next = {
    ArrowDown: buttonsOf(rows[at + 1])[0],
    ArrowUp: buttonsOf(rows[at - 1])[0],
    ArrowRight: own[place + 1],
    ArrowLeft: own[place - 1],
  }[key];
  if (!next) return;
  event.preventDefault();
  next.focus();
}
