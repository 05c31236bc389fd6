/**
 * Of a click: by a screen reader, a voice or a switch, which press and hold nothing down. Some browsers send the click
 * alone. Chromium plays a mouse around it, whose button is still down. After a finger or a real mouse it is up.
 */
export const isByWhatHoldsNothing = ({ detail, buttons }: Pick<MouseEvent, 'detail' | 'buttons'>): boolean =>
  detail === 0 || buttons === 1;
