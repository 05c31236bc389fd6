export type AppSizeClass = 'watch' | 'compact' | 'medium' | 'expanded' | 'wide';
export type AppNavigationPattern = 'watchMenu' | 'bottomDock' | 'rail' | 'sidebar';

export interface WindowMeasures {
  innerWidth: number;
  innerHeight: number;
}

/** The room that a layout gives its content; a side without a bound is left out or infinite. */
export interface LayoutRoom {
  maxWidth?: number;
  maxHeight?: number;
}

/** From here on a page has room beside its content: forms keep a width, modals are dialogs. */
const tabletWidth = 600;

/** What a window of this size shows and how far things stand apart. Every screen asks this, none tests widths. */
export class AppResponsive {
  readonly width: number;
  readonly height: number;
  /** How much larger than usual the person has set texts. */
  readonly textScale: number;

  constructor(width: number, height: number, textScale = 1) {
    this.width = width;
    this.height = height;
    this.textScale = textScale;
  }

  static of(measures: WindowMeasures = window): AppResponsive {
    return new AppResponsive(measures.innerWidth, measures.innerHeight, platformTextScale());
  }

  /** For a part of a screen that lays out by the room it has. */
  static fromContext(room: LayoutRoom, measures: WindowMeasures = window): AppResponsive {
    const bound = (room: number | undefined, otherwise: number) =>
      room !== undefined && Number.isFinite(room) ? room : otherwise;
    return new AppResponsive(
      bound(room.maxWidth, measures.innerWidth),
      bound(room.maxHeight, measures.innerHeight),
      platformTextScale(),
    );
  }

  get sizeClass(): AppSizeClass {
    if (this.width < 300) return 'watch';
    if (this.width < tabletWidth) return 'compact';
    if (this.width < 1024) return 'medium';
    return this.width < 1440 ? 'expanded' : 'wide';
  }

  get navigationPattern(): AppNavigationPattern {
    if (this.width < 300) return 'watchMenu';
    if (this.width < 900) return 'bottomDock';
    return this.width < 1200 ? 'rail' : 'sidebar';
  }

  get isWatch(): boolean {
    return this.sizeClass === 'watch';
  }

  get isCompact(): boolean {
    return this.sizeClass === 'compact';
  }

  get isMedium(): boolean {
    return this.sizeClass === 'medium';
  }

  get usesBottomNavigation(): boolean {
    return this.navigationPattern === 'bottomDock';
  }

  get usesPttSidePanels(): boolean {
    return this.navigationPattern === 'sidebar';
  }

  get hasLargeText(): boolean {
    return this.textScale > 1.15;
  }

  get gutter(): number {
    return { watch: 8, compact: 14, medium: 18, expanded: 24, wide: 24 }[this.sizeClass];
  }

  get listPadding(): { top: number; right: number; bottom: number; left: number } {
    const end = this.isWatch ? 6 : 10;
    return { top: end, right: this.gutter, bottom: end, left: this.gutter };
  }

  get maxFormWidth(): number {
    return this.width < tabletWidth ? Number.POSITIVE_INFINITY : 760;
  }

  get maxContentWidth(): number {
    return this.width < tabletWidth ? Number.POSITIVE_INFINITY : 1120;
  }
}

/** Texts are sized in rem, so the root's size tells what the person has set. */
function platformTextScale(): number {
  const size = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
  return size > 0 ? size / 16 : 1;
}

/** @keptOnPurpose */
export const isWatchDisplay = (): boolean => AppResponsive.of().isWatch;

export const BaseResponsiveFramework = {
  isSmallThanTablet: (window = AppResponsive.of()): boolean => window.width < tabletWidth,
};

export const conversationOpensAsItsOwnPage = (windowWidth: number): boolean => windowWidth < 900;
