import { type RefObject, useLayoutEffect, useState } from 'react';
import { heightOfTheFan } from '../controls/fanFor.ts';
import { type ButtonRoom, leastCore } from './talkButtonSize.ts';

/** Between the button's room and what comes in from below. */
const gap = 8;

/**
 * What room the talk button has in `talk`, above the news that may reach into it and below the open fan. Where it would
 * get too small, the news are told in fewer words. Nothing changes while the button is held.
 */
export function useButtonRoom(
  talk: RefObject<HTMLElement | null>,
  news: RefObject<HTMLElement | null>,
  fanIsOpen: boolean,
) {
  const [room, setRoom] = useState<ButtonRoom>();
  useLayoutEffect(() => {
    const [place, panels] = [talk.current, news.current];
    if (!place || !panels) return;
    const measure = () => {
      if (place.querySelector('[data-look="active"], [data-look="over"]')) return;
      const now = makeRoom(place, panels, fanIsOpen);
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
  }, [talk, news, fanIsOpen]);
  return room;
}

/** First goes what explains, then the place of who needs help. Who it is always stays. */
function makeRoom(place: HTMLElement, panels: HTMLElement, fanIsOpen: boolean): ButtonRoom {
  delete panels.dataset.brief;
  let room = roomIn(place, panels, fanIsOpen);
  if (isTight(room) || isTooSmall(room)) {
    panels.dataset.brief = 'some';
    room = roomIn(place, panels, fanIsOpen);
  }
  if (isTooSmall(room)) {
    panels.dataset.brief = 'most';
    room = roomIn(place, panels, fanIsOpen);
  }
  return room;
}

const isTight = ({ height, free }: ButtonRoom): boolean => 2 * (free - height / 2) < leastCore;
const isTooSmall = ({ free, above }: ButtonRoom): boolean => free - above < leastCore + 2 * gap;

function roomIn(place: HTMLElement, panels: HTMLElement, fanIsOpen: boolean): ButtonRoom {
  const { top, width, height, right } = place.getBoundingClientRect();
  const news = panels.getBoundingClientRect();
  // On a phone that lies on its side they stand beside it.
  const isBelow = news.left < right && news.right > right - width;
  const free = isBelow ? Math.min(height, Math.max(news.top - gap - top, leastCore)) : height;
  return { width, height, free, above: fanIsOpen ? heightOfTheFan({ width, height: free }) : 0 };
}

const isSame = (a: ButtonRoom, b: ButtonRoom): boolean =>
  a.width === b.width && a.height === b.height && a.free === b.free && a.above === b.above;
