import { BehaviorSubject } from 'rxjs';

/** Whether a call holds the voice. Not there yet: none ever does. */
export const ActiveCallGuard = { instance: new BehaviorSubject<'free' | 'ringing' | 'inACall'>('free') };
