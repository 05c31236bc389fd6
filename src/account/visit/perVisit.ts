import { AccountVisit } from './AccountVisit.ts';

const nobody = new AccountVisit({ scopeId: '', accountId: '', serverId: '' });
nobody.end();

/**
 * One of a thing for each visit, made at first use, so that no account finds what another has left in it. A shell's
 * steps and the screens get the same one; a screen that is drawn between two visits gets that of one which is over.
 */
export function perVisit<T>(make: (visit: AccountVisit) => T): (visit: AccountVisit | null) => T {
  const made = new WeakMap<AccountVisit, T>();
  return (given) => {
    const visit = given?.whole ?? nobody;
    const thing = made.get(visit) ?? make(visit);
    made.set(visit, thing);
    return thing;
  };
}
