/** How wide a horizontal band may be on a round face: the chord at the band's edge that lies farther out. */
export function roundSafeWidth(
  screen: { width: number; height: number },
  top: number,
  bottom: number,
  { margin = 0.92 } = {},
): number {
  const middle = screen.height / 2;
  if (screen.width <= 0 || middle <= 0) return 0;
  const farthest = Math.max(Math.abs(middle - top), Math.abs(middle - bottom)) / middle;
  return farthest >= 1 ? 0 : screen.width * Math.sqrt(1 - farthest ** 2) * margin;
}
