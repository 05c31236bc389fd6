/*
 * Follows what a server says of its connected systems from the raw JSON through the stored text to
 * the line that a screen shows. The change counter is shared by the whole module, so the test of
 * saving measures from the value it finds at its start.
 */
import { expect, it } from 'vitest';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { ConnectedSystem } from './ConnectedSystem.ts';
import { saveConnectedSystem } from './saveConnectedSystem.ts';

const velmora = { id: '7', name: ' Velmora ', features: ['operator_alerts', ''] };
/**
 * The fraction is cut off, so this reads as system 2, and its id alone makes it a system without a
 * name.
 */
const gate = { id: 2.9, name: '' };
const integration = {
  connected: true,
  features: ['read_aloud', 'operator_alerts'],
  systems: [gate, velmora],
};

it('reads what a server sends, and leaves out what is no system', () => {
  const system = ConnectedSystem.fromJson({ ...integration, systems: [gate, 'x', { id: 0 }, velmora] });
  // No name is sent for the whole, so it takes the first one that a system has, trimmed: gate has
  // none, Velmora follows.
  expect(system).toEqual({
    connected: true,
    name: 'Velmora',
    features: new Set(['read_aloud', 'operator_alerts']),
    systems: [
      { id: 2, name: '', features: new Set() },
      { id: 7, name: 'Velmora', features: new Set(['operator_alerts']) },
    ],
  });
  expect(ConnectedSystem.has(system, 'read_aloud')).toBe(true);
  expect(ConnectedSystem.fromJson({ ...integration, connected: 'true' }).connected).toBe(false);
});

// Nameless systems are not counted: gate alone falls back to 'Base', while Velmora, Gate and Crane
// give the first and 2 others.
it.each([
  [{}, null],
  [{ connected: true, name: 'Base', systems: [gate] }, 'Base'],
  [{ connected: true, systems: [velmora, { name: 'Gate' }, { name: 'Crane' }] }, 'Velmora and 2 more'],
])('says in one line which systems %o are', (json, line) => {
  const system = ConnectedSystem.fromJson(json);
  expect(ConnectedSystem.oneLine(system, (first, others) => `${first} and ${others} more`)).toBe(line);
});

it('is kept for its account, and tells of changes only', async () => {
  const store = await signedInPrefs();
  const before = ConnectedSystem.changes.value;
  const changesAfter = async (value: unknown) => {
    await saveConnectedSystem(store, value);
    return ConnectedSystem.changes.value - before;
  };
  expect(await changesAfter(integration)).toBe(1);
  // The words are sorted when written, so another order of features gives the same text and no
  // change.
  expect(await changesAfter({ ...integration, features: [...integration.features].reverse() })).toBe(1);
  // An absent value leaves what is stored as it was.
  expect(await changesAfter(undefined)).toBe(1);
  expect(ConnectedSystem.of(store)).toEqual(ConnectedSystem.fromJson(integration));
  expect(store.getStringValue('connected_system::harbour::ada')).toBe(
    store.getStringValue('connected_system'),
  );

  // The order of the systems is kept in the text, so swapping them does count.
  expect(await changesAfter({ ...integration, systems: [velmora, gate] })).toBe(2);
  expect(await changesAfter({ connected: false })).toBe(3);
  expect(store.getStringValue('connected_system')).toBe('{"connected":false,"name":null,"features":[]}');
  await store.setStringValue('connected_system', '{');
  expect(ConnectedSystem.of(store).connected).toBe(false);
});
