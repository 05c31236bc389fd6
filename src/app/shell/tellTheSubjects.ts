import type { AccountLeaving } from '../../account/visit/AccountLeaving.ts';
import type { Moments, Steps } from '../../account/visit/SubjectStart.ts';
import { quietly } from '../../network/quietly.ts';
import { ClientErrorReporter } from '../../reporting/ClientErrorReporter.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { VoiceTrace } from '../../voice/VoiceTrace.ts';
import { fixedOrders } from '../fixedOrders.ts';
import { traceAFailure } from '../guardedZone.ts';
import { subjects } from '../subjects.ts';

/** What the report of a failed step calls each moment. */
const sources: Record<keyof Moments, string> = {
  atStart: 'startup_services',
  later: 'startup_deferred_init',
  accountCame: 'session',
  accountSettled: 'session',
  cameBack: 'app_lifecycle',
  wentAway: 'app_lifecycle',
  makingWay: 'session',
  signingOut: 'sign_out',
};

/** Of all subjects, in the order in which they begin. */
export function stepsOf<M extends keyof Moments>(moment: M) {
  const order = fixedOrders[moment];
  const place = (name: string) => (order.includes(name) ? order.indexOf(name) : order.length);
  return Object.entries<Steps>(subjects)
    .flatMap(([subject, steps]) =>
      Object.entries<(...given: Moments[M]) => unknown>(steps[moment] ?? {}).map(([name, run]) => ({
        subject,
        name,
        run,
      })),
    )
    .sort((one, other) => place(one.name) - place(other.name));
}

/** Begins all steps of the moment at once, and ends when they have. It never fails. */
export async function tellTheSubjects<M extends keyof Moments>(
  moment: M,
  ...given: Moments[M]
): Promise<void> {
  await Promise.all(
    stepsOf(moment).map(({ name, run }) => attempt(sources[moment], name, () => run(...given))),
  );
}

/** All begin at once, so that one that is slow leaves nothing of the account with the others. */
export async function letTheSubjectsForget(leaving: AccountLeaving): Promise<void> {
  const told = Object.entries(subjects).filter(([, { forget }]) => forget);
  await Promise.all(
    told.map(([name, subject]) => attempt('account_left', name, () => subject.forget?.(leaving, prefs()))),
  );
  const { why, wasInForce } = leaving;
  VoiceTrace.event('account.left', {
    why,
    was_in_force: wasInForce,
    subjects: told.map(([name]) => name),
  });
}

export async function attempt(source: string, context: string, work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    traceAFailure('step_failed', error, { source, step: context });
    void quietly(() => getIt.get(ClientErrorReporter).captureError(error, { fatal: false, source, context }));
  }
}
