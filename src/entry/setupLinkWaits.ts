import { BehaviorSubject } from 'rxjs';

/** Whether a link to a server waits until the entry screen has made way. */
export const setupLinkWaits = new BehaviorSubject(false);
