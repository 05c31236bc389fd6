type Edges = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

const gap = 8;

/** Under the bubble, else above it, else as low as it fits; flush with the bubble's outer side, and never out of `room`. */
export function placeAgainstTheMessage(
  menu: { width: number; height: number },
  bubble: Edges,
  room: Edges,
  onTheRight: boolean,
): { left: number; top: number } {
  const lowest = room.bottom - menu.height;
  const below = bubble.bottom + gap;
  const above = bubble.top - gap - menu.height;
  const top = below > lowest && above >= room.top ? above : below;
  const left = onTheRight ? bubble.right - menu.width : bubble.left;
  return {
    left: Math.max(room.left, Math.min(left, room.right - menu.width)),
    top: Math.max(room.top, Math.min(top, lowest)),
  };
}
