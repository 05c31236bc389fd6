import { BehaviorSubject } from 'rxjs';

/** The calls for help, by message id, whose voice this window is recording or sending. */
export const voicesUnderWay = new BehaviorSubject<readonly number[]>([]);
