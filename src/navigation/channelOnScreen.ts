import { BehaviorSubject } from 'rxjs';

/** Whether somebody looks at the talk tab, where a banner names whoever calls for help on their channel. */
export const channelOnScreen = new BehaviorSubject(false);
