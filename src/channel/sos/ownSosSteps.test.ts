import { expect, it } from 'vitest';
import { type OwnSosKind as Kind, ownSosKinds } from './OwnSos.ts';
import { nextOwnSos, type OwnSosEvent, ownSosSteps } from './ownSosSteps.ts';

const events = Object.keys(ownSosSteps) as OwnSosEvent[];
const onTheWay: readonly Kind[] = ['sending', 'waiting'];
const out: readonly Kind[] = ['live', 'notHeard', 'unconfirmed'];
const failed: readonly Kind[] = ['notSent', 'stopped'];

it.each(events)('keeps its promises to whoever has called for help, or is about to, at "%s"', (event) => {
  const isTheirDoing = event === 'press' || event === 'goOut' || event === 'end';
  for (const kind of ownSosKinds) {
    const next = nextOwnSos(kind, event);
    const isNew = next !== kind;
    const here = `${kind} → ${next}`;
    // Only the person begins it, and only they end it without a word.
    if (event === 'end') expect(next, here).toBe('none');
    else if (isNew) expect(next, here).not.toBe('none');
    if (kind === 'none' && isNew) expect(['press', 'goOut'], here).toContain(event);
    // Nothing but its deadline sends what can still be taken back.
    if (kind === 'counting' && onTheWay.includes(next)) expect(event, here).toBe('goOut');
    // "Speak Now" is said when the service has granted it, and at no other time.
    if (next === 'live' && isNew) expect(event, here).toBe('granted');
    // What the others may have on their screens is never called "not sent", and what they never had never "stopped".
    if (out.includes(kind)) expect([...out, 'stopped', 'none'], here).toContain(next);
    if (onTheWay.includes(kind)) expect([...onTheWay, 'live', 'notSent', 'none'], here).toContain(next);
    // One that has failed waits for the person.
    if (failed.includes(kind) && !isTheirDoing) expect(isNew, here).toBe(false);
    // No break ends it, and without a channel nobody waits for it, nor for the end of a countdown.
    if (event === 'inDoubt') expect(isNew && failed.includes(next), here).toBe(false);
    if (event === 'noChannelComes') expect(['none', ...failed], here).toContain(next);
  }
});

it('calls nothing "not sent" that was asked for, and says so again when a countdown over it is taken back', () => {
  const later = [...onTheWay, 'counting' as const].flatMap((kind) =>
    events.map((event) => nextOwnSos(kind, event, true)),
  );
  expect(later).not.toContain('notSent');
  expect(nextOwnSos('counting', 'end', true)).toBe('stopped');
});
