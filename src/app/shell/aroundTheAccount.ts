/*
 * Joins the account code to the rest of the app: it registers the subjects as it loads, then
 * offers the hooks that pass an account's changes on to them, and the cleanup of its local data.
 */
import type { LocalAccountData } from '../../account/saved/AccountLocalDataSource.ts';
import type { AccountHooks } from '../../account/session/AccountHooks.ts';
import { handedToTheAccount } from '../../account/session/handedToTheAccount.ts';
import { getIt } from '../../services.ts';
import { LocalStore } from '../../storage/database/LocalStore.ts';
import { ScopedLocalDataCleanup } from '../../storage/ScopedLocalDataCleanup.ts';
import { registerSubjects } from './registerSubjects.ts';
import { tellTheSubjects } from './tellTheSubjects.ts';

export { letTheSubjectsForget } from './tellTheSubjects.ts';

registerSubjects();

/** What the rest of the app does when an account comes, changes and goes. */
export const accountHooks: AccountHooks = {
  ...handedToTheAccount.all,
  // These two stand after the spread, so they win over handed-in hooks of the same name.
  makeWay: () => tellTheSubjects('makingWay'),
  noteSignedOut: () => tellTheSubjects('signingOut'),
};

/**
 * The store is fetched while the module loads, so `getIt` must be able to give it by then.
 */
export const localAccountData: LocalAccountData = new ScopedLocalDataCleanup(getIt.get(LocalStore));
