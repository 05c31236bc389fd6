import { BehaviorSubject, Subject } from 'rxjs';

/**
 * In the order in which every navigation shows them. The compiler asks for what a new one still needs. One that is not shown
 * stays mounted, and `useIsInFront` is false there.
 */
export const homeTabs = ['chat', 'people', 'talk', 'map', 'me'] as const;

export type HomeTab = (typeof homeTabs)[number];

/** The tab that the frame shows, whether or not a page lies over it. Only the frame writes it. */
export const shownTab = new BehaviorSubject<HomeTab>('talk');

/** Another page leads the person to this tab. The frame shows it, whether or not that page still lies over it. */
export const askedTab = new Subject<HomeTab>();
