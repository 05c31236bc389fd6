import type { FocusEvent } from 'react';

/**
 * Makes the row that had the focus last a stop of the Tab key. A closing menu gives the focus back to such stops only,
 * and would else put it on a button in the row.
 */
export function rememberTheRow({ target, currentTarget: list }: FocusEvent<HTMLElement>): void {
  if (!target.matches('article[data-row]')) return;
  list.querySelector('article[tabindex="0"]')?.setAttribute('tabindex', '-1');
  target.tabIndex = 0;
}
