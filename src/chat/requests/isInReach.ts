import { BehaviorSubject } from 'rxjs';
import { perVisit } from '../../account/visit/perVisit.ts';

/** Whether the account's last chat request found the server. */
export const isInReach = perVisit(() => new BehaviorSubject(true));
