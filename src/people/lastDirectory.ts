import { BehaviorSubject } from 'rxjs';
import type { MembersDirectory } from './MembersDirectory.ts';

/** The directory of the account in force; null until it has been fetched. Its names are known when it changes. */
export const lastDirectory = new BehaviorSubject<MembersDirectory | null>(null);
