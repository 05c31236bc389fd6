import { wantsLessMotion } from '../../ui/wantsLessMotion.ts';
import { paintSignalWave } from './paintSignalWave.ts';
import { TalkPulse } from './TalkPulse.ts';

const turnMs = 3_600;
/** After a pause, such as a hidden page, the pulse goes on and doesn't catch up. */
const mostTicks = 4;
/** The waves reach over the button's box. */
const room = 1.24;
/** Drawing is work, and the answer to a press must not wait for it. */
const beginsAfterMs = 150;

/** Lets the button breathe and draws the waves around it, without React, until the returned function is called. */
export function animateTalk(canvas: HTMLCanvasElement, core: HTMLElement, buttonWidth: number): () => void {
  let stop = () => {};
  const waiting = setTimeout(() => {
    stop = animate(canvas, core, buttonWidth);
  }, beginsAfterMs);
  return () => {
    clearTimeout(waiting);
    stop();
  };
}

function animate(canvas: HTMLCanvasElement, core: HTMLElement, buttonWidth: number): () => void {
  const context = canvas.getContext('2d');
  if (!context) return () => {};
  const pulse = new TalkPulse();
  const colour = getComputedStyle(canvas).color;
  const across = buttonWidth * room;
  const sharpness = window.devicePixelRatio;
  canvas.width = canvas.height = Math.round(across * sharpness);
  canvas.style.width = canvas.style.height = `${across}px`;

  const began = performance.now();
  let ticks = 0;
  let shown = 0;
  const draw = (now: number) => {
    const due = Math.floor((now - began) / TalkPulse.tickMs);
    const isNews = ticks < due;
    for (ticks = Math.max(ticks, due - mostTicks); ticks < due; ticks++) {
      pulse.tick();
      shown += (pulse.level - shown) * 0.66;
    }
    // The button is styled anew each time, and a transition would do that at each frame.
    if (isNews) core.style.setProperty('--level', shown.toFixed(1));
    context.setTransform(sharpness, 0, 0, sharpness, 0, 0);
    context.clearRect(0, 0, across, across);
    context.translate(across / 2, across / 2);
    paintSignalWave(context, buttonWidth, { pulse, phase: ((now - began) / turnMs) % 1, colour });
  };

  let frame = 0;
  const next = (now: number) => {
    draw(now);
    frame = requestAnimationFrame(next);
  };
  if (wantsLessMotion()) draw(began + turnMs / 8);
  else frame = requestAnimationFrame(next);

  return () => {
    cancelAnimationFrame(frame);
    core.style.removeProperty('--level');
    canvas.width = canvas.height = 0;
    canvas.removeAttribute('style');
  };
}
