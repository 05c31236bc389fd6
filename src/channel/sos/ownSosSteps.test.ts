import { expect, it } from 'vitest';
import type { OwnSos } from './OwnSos.ts';
import { nextOwnSos, type OwnSosEvent, ownSosKinds, ownSosSteps } from './ownSosSteps.ts';

type Kind = OwnSos['kind'];

const events = Object.keys(ownSosSteps) as OwnSosEvent[];
const onTheWay: readonly Kind[] = ['sending', 'waiting'];
const out: readonly Kind[] = ['live', 'notHeard', 'unconfirmed'];
const failed: readonly Kind[] = ['notSent', 'stopped'];

it.each(ownSosKinds.flatMap((kind) => events.map((event) => [kind, event] as const)))(
  'keeps its promises to somebody whose call for help is "%s" at "%s"',
  (kind, event) => {
    const next = nextOwnSos(kind, event);
    const changes = next !== kind;
    const isBegunOrEnded = event === 'press' || event === 'goOut' || event === 'end';

    // Only the person ends it without a word, and only they begin it.
    if (next === 'none' && changes) expect(event).toBe('end');
    if (event === 'end') expect(next).toBe('none');
    if (kind === 'none' && changes) expect(['press', 'goOut']).toContain(event);
    // Nothing but the deadline sends what can still be taken back.
    if (kind === 'counting' && onTheWay.includes(next)) expect(event).toBe('goOut');
    // One that is on its way or out is not begun anew.
    if ([...onTheWay, ...out].includes(kind) && isBegunOrEnded && event !== 'end')
      expect(changes).toBe(false);
    // "Speak Now" is said when the service has granted it, and at no other time.
    if (next === 'live' && changes) expect(event).toBe('granted');
    // What the others may have on their screens is never called "not sent", nor the other way round.
    if (out.includes(kind)) expect([...out, 'stopped', 'none']).toContain(next);
    if (onTheWay.includes(kind)) expect([...onTheWay, 'live', 'notSent', 'none']).toContain(next);
    // What has failed stays so until the person does something, but for what the line alone had held up.
    if (failed.includes(kind) && changes && !isBegunOrEnded)
      expect([event, next]).toEqual(['lineWasDead', 'waiting']);
    // No break ends a call for help.
    if (event === 'lineLost' || event === 'arrived')
      expect([...failed, 'none'].includes(next)).toBe(!changes && [...failed, 'none'].includes(kind));
    // Nobody comes back for a call without a channel or an account.
    if (event === 'noChannelComes' || event === 'accountLeft')
      expect([...onTheWay, ...out]).not.toContain(next);
  },
);

it('says nothing of a stopped call when the countdown over it is taken back', () => {
  expect(
    events.map((event) => nextOwnSos('counting', event, true)).filter((next) => next !== 'counting'),
  ).toEqual(['sending', 'stopped', 'stopped']);
});
