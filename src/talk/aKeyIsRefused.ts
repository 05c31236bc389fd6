import { BehaviorSubject } from 'rxjs';

/** Somebody holds a key to talk, and may not talk now. The talk button tells them why, as it tells a finger. */
export const aKeyIsRefused = new BehaviorSubject(false);
