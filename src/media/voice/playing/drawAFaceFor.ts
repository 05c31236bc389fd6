/**
 * Draws one or two initials in white on a square with a diagonal gradient, and gives it as a PNG.
 * The sender's id alone picks the colours, so a change of name leaves them as they were.
 */
const side = 512;

const colours = [
  ['#2e7d64', '#6fc49a'],
  ['#1f5fa8', '#66a8e8'],
  ['#7a3e9d', '#be8ae0'],
  ['#a84b2e', '#e89b72'],
  ['#2f6b7a', '#7fc4d2'],
  ['#8a5a1f', '#e0b268'],
] as const;

/** A PNG of somebody's initials, on colours that are always the same for them. */
export function drawAFaceFor(name: string, senderId: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side);
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('There is nothing to draw on.');
  const ground = pen.createLinearGradient(0, 0, side, side);
  for (const [stop, colour] of faceColoursFor(senderId).entries()) ground.addColorStop(stop, colour);
  pen.fillStyle = ground;
  pen.fillRect(0, 0, side, side);

  pen.fillStyle = '#ffffff';
  pen.font = '600 220px "Roboto Variable", Roboto, sans-serif';
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillText(initialsOf(name), side / 2, side / 2);
  return canvas.convertToBlob();
}

function faceColoursFor(senderId: number) {
  // The remainder keeps the sign of the id, hence the absolute value: -8 gives 8 % 6 = 2, the
  // third pair.
  return colours[Math.abs(senderId) % colours.length] ?? colours[0];
}

function initialsOf(name: string): string {
  // "Ada King Lovelace" gives "AK"; an empty name gives no letters.
  const names = name.trim().split(/\s+/, 2);
  return names.map(([first = '']) => first).join('');
}
