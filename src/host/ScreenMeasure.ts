/** What a page tells of its screen, all in logical pixels. */
export type PageMeasures = Pick<Window, 'innerWidth' | 'innerHeight'> & {
  screen: Pick<Screen, 'width' | 'height'>;
};

/** The shortest sides of the display and of the app's window in logical pixels, null where not known. */
export class ScreenMeasure {
  readonly displayShortestDp: number | null;
  readonly windowShortestDp: number | null;
  readonly displays: number;

  constructor(displayShortestDp: number | null, windowShortestDp: number | null, displays: number) {
    this.displayShortestDp = displayShortestDp;
    this.windowShortestDp = windowShortestDp;
    this.displays = displays;
  }

  /** A page sees one display, the one it is on. */
  static now(page: PageMeasures | undefined = globalThis.window): ScreenMeasure {
    if (!page) return new ScreenMeasure(null, null, 0);
    return new ScreenMeasure(
      shortestSide(page.screen.width, page.screen.height),
      shortestSide(page.innerWidth, page.innerHeight),
      1,
    );
  }

  toJson(): Record<string, number | null> {
    return {
      display_shortest_dp: rounded(this.displayShortestDp),
      window_shortest_dp: rounded(this.windowShortestDp),
      displays: this.displays,
    };
  }
}

export function isTabletSide(shortestSide: number): boolean {
  return shortestSide >= 600;
}

/** A web view that is not laid out yet says 0. */
function shortestSide(width: number, height: number): number | null {
  return width > 0 && height > 0 ? Math.min(width, height) : null;
}

function rounded(side: number | null): number | null {
  return side === null ? null : Math.round(side);
}
