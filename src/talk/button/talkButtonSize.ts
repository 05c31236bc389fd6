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

/** Below it a finger misses the button. What stands around it gives way from there on. */
export const leastCore = 96;

/**
 * The part of the talk screen that the button has. What comes in from below, such as a raised hand, leaves it `free`. Of
 * that, the open quick controls take what is `above`.
 */
export interface ButtonRoom {
  readonly width: number;
  readonly height: number;
  readonly free: number;
  readonly above: number;
}

export interface ButtonPlace {
  /** The round part. */
  readonly core: number;
  /** From the top of its room. */
  readonly middle: number;
  /** From the left of it. */
  readonly centre: number;
  /** What there is room for under it. The answer to a press in vain may take three lines. */
  readonly below: 'nothing' | 'aCaption' | 'anAnswer';
}

/** Between the button and the end of what room it has. */
const rim = 6;

/** Four small buttons stand beside it, one below the other. In less room they take two columns. */
const heightOfTheirColumn = 190;
const widthOfTwoColumns = 90;

/**
 * A hand in a glove needs what room there is, most of all while somebody calls for help. The button moves up, away from
 * what comes in from below, and down from what is open `above` it, and only gets smaller where there is no more room. Nor
 * do the `bars` above the tab, such as a notice that must be read, make it smaller.
 */
export function placeTheButton(
  window: AppResponsive,
  { width, height, free, above }: ButtonRoom,
  bars = 0,
): ButtonPlace {
  // Below it stands what it is for, but not on a watch.
  const core = Math.min(width * 0.58, window.isWatch ? height * 0.72 : (height + bars) * 0.64, 250);
  if (window.isWatch) return { core, middle: height / 2, centre: width / 2, below: 'nothing' };
  const place = { core: Math.max(Math.min(core, free - 2 * rim), leastCore), middle: height / 2 };
  place.middle = Math.max(Math.min(place.middle, free - rim - place.core / 2), free / 2);
  if (place.middle - place.core / 2 < above) {
    place.core = Math.max(Math.min(place.core, free - above), leastCore);
    place.middle = Math.min(above + place.core / 2, free - place.core / 2);
  }
  const room = free - place.middle - place.core / 2;
  const hasACaption = room >= 10 + 24 * window.textScale;
  // The words are drawn as much larger as the button.
  const hasAnAnswer = room >= (place.core / 2) * window.textScale;
  const besideThem = width - (free < heightOfTheirColumn ? widthOfTwoColumns + rim : 0) - place.core / 2;
  return {
    ...place,
    centre: Math.min(width / 2, besideThem),
    below: hasAnAnswer ? 'anAnswer' : hasACaption ? 'aCaption' : 'nothing',
  };
}

/** How wide a button in a corner of the map is, for what is drawn behind it. */
export const pressableDiameter = (window: AppResponsive): number =>
  talkButtonSize(window, 'aCornerOfAMap').core;
