/*
 * Checks how a restriction is read, written and expired, and how the store publishes and restores
 * it. All of it runs at a frozen 09:00 UTC, an hour after the sample starts and an hour before it
 * ends.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ActiveRestriction, ActiveRestrictionStore } from './ActiveRestriction.ts';

/**
 * The end is given with an offset: 12:00 at +02:00 is 10:00 UTC. The word "parking" has no plain
 * wording, so it must come through unchanged.
 */
const asSent = {
  id: '7',
  level: 'orange',
  label: 'Quiet for a while',
  reason: 'Too loud',
  permanent: false,
  restricts: ['talk', 'parking'],
  starts_at: '2030-01-01T08:00:00Z',
  ends_at: '2030-01-01T12:00:00+02:00',
  summary: '',
};

beforeEach(() => vi.useFakeTimers({ now: new Date('2030-01-01T09:00:00Z') }));
afterEach(() => vi.useRealTimers());

describe('ActiveRestriction', () => {
  it('reads what the server sends, and what it wrote itself, to the same record', () => {
    const restriction = ActiveRestriction.fromJson(asSent);
    if (!restriction) throw new Error('not read');
    expect(restriction).toMatchObject({ id: 7, endsAt: new Date('2030-01-01T10:00:00Z') });
    expect(ActiveRestriction.plainRestrictions(restriction)).toEqual(['talking on a channel', 'parking']);
    expect(ActiveRestriction.fromJson(ActiveRestriction.toJson(restriction))).toEqual(restriction);
  });

  it('makes do with a level', () => {
    // Only the level is usable here. The number 3 becomes text and doubles as the label, 1.5 is no
    // integer and gives 0, a bare "talk" is no list, and "soon" is no date.
    expect(ActiveRestriction.fromJson({ level: 3, id: 1.5, restricts: 'talk', ends_at: 'soon' })).toEqual({
      id: 0,
      level: '3',
      label: '3',
      reason: '',
      permanent: false,
      restricts: [],
      startsAt: null,
      endsAt: null,
      summary: '',
    });
    for (const value of [{ ...asSent, level: '' }, { id: 7 }, [asSent], 'orange', null]) {
      expect(ActiveRestriction.fromJson(value)).toBeNull();
    }
  });
});

describe('ActiveRestrictionStore', () => {
  const restriction = ActiveRestriction.fromJson(asSent);
  // It ended one second before the frozen clock.
  const ended = ActiveRestriction.fromJson({ ...asSent, ends_at: '2030-01-01T08:59:59Z' });

  it('tells of a change once, and of an extended end too', () => {
    const store = new ActiveRestrictionStore();
    const heard: unknown[] = [];
    store.current.subscribe((one) => heard.push(one?.endsAt?.toISOString() ?? null));

    store.update(restriction);
    store.update(ActiveRestriction.fromJson(asSent));
    store.update(ActiveRestriction.fromJson({ ...asSent, ends_at: '2030-01-02T10:00:00Z' }));
    store.update(ended);
    store.update(null);

    // Five updates give three new values after the null that a subscriber gets at once. The
    // repeated restriction is swallowed, the ended one counts as null, and the last null changes
    // nothing.
    expect(heard).toEqual([null, '2030-01-01T10:00:00.000Z', '2030-01-02T10:00:00.000Z', null]);
  });

  it('comes back after a restart unless it has ended meanwhile', () => {
    const before = new ActiveRestrictionStore();
    before.update(restriction);
    const text = before.encode();

    const after = new ActiveRestrictionStore();
    after.restore(text);
    // Neither torn text nor a missing one may clear what the first call restored.
    after.restore('{ not JSON');
    after.restore(null);
    expect(after.current.value).toEqual(restriction);

    // One second past the end, the same text restores nothing.
    vi.setSystemTime(new Date('2030-01-01T10:00:01Z'));
    const late = new ActiveRestrictionStore();
    late.restore(text);
    expect(late.current.value).toBeNull();
    expect(late.encode()).toBeNull();
  });
});
