import { BehaviorSubject } from 'rxjs';

/** The lists of the people screen that it can be asked to open on. */
export type PeopleTab = 'channel';

/** The frame shows the people screen, which empties the value as it takes it. */
export const pendingPeopleTab = new BehaviorSubject<PeopleTab | null>(null);
