import { type RefObject, useLayoutEffect, useState } from 'react';
import { type ButtonRoom, leastCore } from './talkButtonSize.ts';

/** Between the button's room and what comes in from below. */
const gap = 8;

/**
 * What room the talk button has in `talk`, above the news that may reach into it. Where it would get too small, the
 * news are told in fewer words. Nothing changes while the button is held.
 */
export function useButtonRoom(talk: RefObject<HTMLElement | null>, news: RefObject<HTMLElement | null>) {
  const [room, setRoom] = useState<ButtonRoom>();
  useLayoutEffect(() => {
    const [place, panels] = [talk.current, news.current];
    if (!place || !panels) return;
    const measure = () => {
      if (place.querySelector('[data-look="active"], [data-look="over"]')) return;
      const now = makeRoom(place, panels);
      setRoom((before) => (before && isSame(before, now) ? before : now));
    };
    measure();
    // Fewer words make the news smaller, which an observer must not do to what it observes.
    let soon = 0;
    const sizes = new ResizeObserver(() => {
      cancelAnimationFrame(soon);
      soon = requestAnimationFrame(measure);
    });
    sizes.observe(place);
    sizes.observe(panels);
    const holds = new MutationObserver(measure);
    holds.observe(place, { subtree: true, attributeFilter: ['data-look'] });
    return () => {
      cancelAnimationFrame(soon);
      sizes.disconnect();
      holds.disconnect();
    };
  }, [talk, news]);
  return room;
}

/** First goes what explains, then the place of who needs help. Who it is always stays. */
function makeRoom(place: HTMLElement, panels: HTMLElement): ButtonRoom {
  delete panels.dataset.brief;
  let room = roomIn(place, panels);
  if (isTight(room)) {
    panels.dataset.brief = 'some';
    room = roomIn(place, panels);
  }
  if (room.free < leastCore + 2 * gap) {
    panels.dataset.brief = 'most';
    room = roomIn(place, panels);
  }
  return room;
}

const isTight = ({ height, free }: ButtonRoom): boolean => 2 * (free - height / 2) < leastCore;

function roomIn(place: HTMLElement, panels: HTMLElement): ButtonRoom {
  const { top, width, height, right } = place.getBoundingClientRect();
  const news = panels.getBoundingClientRect();
  // On a phone that lies on its side they stand beside it.
  const isBelow = news.left < right && news.right > right - width;
  const free = Math.max(news.top - gap - top, leastCore);
  return { width, height, free: isBelow ? Math.min(height, free) : height };
}

const isSame = (a: ButtonRoom, b: ButtonRoom): boolean =>
  a.width === b.width && a.height === b.height && a.free === b.free;
