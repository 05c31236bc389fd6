/*
 * Feeds a share of the elapsed time, rising to 1, to at and then calls end; cancelling before that
 * leaves end uncalled.
 */
import { wantsLessMotion } from '../../ui/wantsLessMotion.ts';
import type { Glide } from './ChannelDial.ts';

/** Frame by frame; at once for people who want no motion. */
export const glide: Glide = (ms, at, end) => {
  const isStill = ms <= 0 || wantsLessMotion();
  if (isStill) {
    at(1);
    end();
    return () => {};
  }
  const began = performance.now();
  let frame = requestAnimationFrame(function next(now) {
    // The frame's timestamp can lie before began, hence the lower bound of 0.
    const share = Math.min(Math.max((now - began) / ms, 0), 1);
    at(share);
    if (share < 1) frame = requestAnimationFrame(next);
    else end();
  });
  return () => cancelAnimationFrame(frame);
};
