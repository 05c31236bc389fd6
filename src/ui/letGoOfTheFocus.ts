import type { MouseEvent } from 'react';

/** For the `onMouseUp` of a control that, once clicked, would keep the space bar from talking. */
export const letGoOfTheFocus = ({ currentTarget }: MouseEvent<HTMLElement>): void => currentTarget.blur();
