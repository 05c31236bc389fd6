import { BehaviorSubject } from 'rxjs';

export type HomeTab = 'chat' | 'people' | 'talk' | 'map' | 'me';

/** The tab that the frame shows, whether or not a page lies over it. Only the frame writes it. */
export const shownTab = new BehaviorSubject<HomeTab>('talk');
