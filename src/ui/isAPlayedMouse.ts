/** Of a `pointerdown`: Chromium plays a mouse for a screen reader, and only its click counts. A real one has some force. */
export const isAPlayedMouse = ({
  pointerType,
  pressure,
}: Pick<PointerEvent, 'pointerType' | 'pressure'>): boolean => pointerType === 'mouse' && pressure === 0;
