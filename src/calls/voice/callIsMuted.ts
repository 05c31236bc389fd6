import { BehaviorSubject } from 'rxjs';

/** Kept once: `OngoingCall` changes it and shows it as its `muted`, and the call's microphone follows it. */
export const callIsMuted = new BehaviorSubject(false);
