import { TalkPulse } from './TalkPulse.ts';

const points = 64;
const ticks = 48;
const wholeTurn = 2 * Math.PI;
const top = -Math.PI / 2;

/**
 * The ring around a talk button on the air: a wave, a beam that sweeps round it, and the marks of a scale. It is drawn
 * around the canvas's origin; `width` is the button's, and `phase` goes from 0 to 1 with each turn.
 */
export function paintSignalWave(
  canvas: CanvasRenderingContext2D,
  width: number,
  { pulse, phase, colour }: { pulse: TalkPulse; phase: number; colour: string },
): void {
  const turned = phase * wholeTurn;
  const level = pulse.level / TalkPulse.highest;
  const radius = 0.315 * width * (1 + 0.05 * Math.sin(3 * turned));
  const swing = 0.17 * width;
  const outer = radius + swing + 0.055 * width;

  canvas.fillStyle = colour;
  canvas.strokeStyle = colour;

  const wave = (direction: 1 | -1) => {
    const line = new Path2D();
    for (let point = 0; point <= points; point++) {
      const angle = (point / points) * wholeTurn + top + direction * 0.15 * Math.sin(turned);
      // Both halves show the same levels, so that the newest doesn't meet the oldest.
      const loudness = pulse.at(Math.min(2 * Math.min(point, points - point), points - 1));
      const at = radius + direction * (loudness + 0.14) * swing;
      line.lineTo(at * Math.cos(angle), at * Math.sin(angle));
    }
    line.closePath();
    return line;
  };
  const outerWave = wave(1);
  const band = new Path2D(outerWave);
  band.addPath(wave(-1));
  canvas.globalAlpha = level * 0.16 + 0.1;
  canvas.fill(band, 'evenodd');
  // A wide faint line under a thin one glows, and costs less than a blur.
  stroke(canvas, outerWave, 7, 0.16);
  stroke(canvas, outerWave, 1.8, 0.75);

  const inner = radius * 0.98;
  const beam = new Path2D();
  beam.arc(0, 0, outer, turned - 0.85, turned);
  beam.arc(0, 0, inner, turned, turned - 0.85, true);
  const fade = canvas.createConicGradient(turned - 0.85, 0, 0);
  // Plain "transparent" is black, and would be seen on the way.
  fade.addColorStop(0, `rgb(from ${colour} r g b / 0)`);
  fade.addColorStop(0.85 / wholeTurn, colour);
  canvas.fillStyle = fade;
  canvas.globalAlpha = level * 0.18 + 0.2;
  canvas.fill(beam);
  stroke(canvas, ray(turned, inner, outer), 1.5, 0.55);

  for (let tick = 0; tick < ticks; tick++) {
    const angle = (tick / ticks) * wholeTurn + top;
    const isSwept = Math.cos(angle - turned) > Math.cos(0.35);
    const end = outer + (tick % 12 === 0 ? 9 : 5);
    stroke(canvas, ray(angle, outer + 3, end), 1.2, isSwept ? 0.55 : 0.16);
  }
}

function ray(angle: number, from: number, to: number): Path2D {
  const line = new Path2D();
  line.moveTo(from * Math.cos(angle), from * Math.sin(angle));
  line.lineTo(to * Math.cos(angle), to * Math.sin(angle));
  return line;
}

function stroke(canvas: CanvasRenderingContext2D, line: Path2D, width: number, alpha: number): void {
  canvas.globalAlpha = alpha;
  canvas.lineWidth = width;
  canvas.stroke(line);
}
