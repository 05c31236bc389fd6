import type { AppResponsive } from '../../ui/layout/AppResponsive.ts';

/** Where a talk button stands. */
export type HowMuchRoom = 'theWholeScreen' | 'aCornerOfAMap';

const lowWindow = 640;
const inACorner = 0.58;

/** In pixels, before scaling. */
function coreFor(window: AppResponsive): number {
  return window.height < lowWindow || window.isWatch ? 140 : 156;
}

function scaleFor(window: AppResponsive): number {
  if (window.isWatch) return Math.min(Math.max(Math.min(window.width, window.height) / 420, 0.42), 0.58);
  return window.height < lowWindow ? 0.88 : 1;
}

/** No words fit under the button: the window has no room for them, or they are large. */
export const isLow = (window: AppResponsive): boolean =>
  window.isWatch || window.height / window.textScale < lowWindow;

export interface TalkButtonSize {
  /** The round part, at rest. */
  readonly core: number;
  /** All of it, with the room for the waves around it. */
  readonly width: number;
  readonly height: number;
}

export function talkButtonSize(window: AppResponsive, room: HowMuchRoom): TalkButtonSize {
  const core = coreFor(window);
  const scale = scaleFor(window) * (room === 'aCornerOfAMap' ? inACorner : 1);
  return { core: core * scale, width: (core + 80) * scale, height: (core + 100) * scale };
}

/** A hand in a glove needs what room there is: how much larger than by itself the button is in a place of this size. */
export function talkButtonZoom(window: AppResponsive, place: AppResponsive): number {
  // Below it stands what it is for, but not on a watch.
  const ofTheHeight = window.isWatch ? 0.72 : 0.64;
  const core = Math.min(place.width * 0.58, place.height * ofTheHeight, 250);
  return core / talkButtonSize(window, 'theWholeScreen').core;
}

/** How wide a button in a corner of the map is, for what is drawn behind it. */
export const pressableDiameter = (window: AppResponsive): number =>
  talkButtonSize(window, 'aCornerOfAMap').core;
