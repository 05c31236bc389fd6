/*
 * Checks how the stored map of granted rights answers for single rights and whole sections, when
 * storing it counts as a change, and what a damaged map means.
 */
import { expect, it } from 'vitest';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { AppPermissions, type Capability } from './AppPermissions.ts';

// A right that the map leaves out has a default: chat_private is allowed, chat_clear_both is not.
// A closed tab outweighs a right granted within it, but leaves other sections alone.
it.each<[Record<string, boolean>, Capability, boolean]>([
  [{}, 'chat_private', true],
  [{}, 'chat_clear_both', false],
  [{ chat_clear_both: true }, 'chat_clear_both', true],
  [{ chat_tab: false, chat_private: true }, 'chat_private', false],
  [{ chat_private: false }, 'chat_private', false],
  [{ chat_private: false }, 'chat_team', true],
  [{ ptt_tab: false }, 'ptt', false],
  [{ ptt_tab: false }, 'call_start', true],
])('with %j, %s is allowed: %s', async (granted, capability, expected) => {
  const store = await memoryPrefs();
  await AppPermissions.store(store, granted);
  expect(AppPermissions.of(store).allows(capability)).toBe(expected);
});

it('tells of changes only, and keeps what it has when it hears nothing', async () => {
  const store = await memoryPrefs();
  // The counter is shared by all tests in this file, so only the difference counts.
  const before = AppPermissions.changes.value;
  const outcomes = [
    await AppPermissions.store(store, { ptt: false, map_tab: true }),
    await AppPermissions.store(store, { map_tab: true, ptt: false }),
    await AppPermissions.store(store, {}),
    await AppPermissions.store(store, { ptt: false }),
  ];
  // The same map in another order is no change, and an empty one is ignored. The last map differs
  // because it no longer names map_tab.
  expect(outcomes).toEqual([true, false, false, true]);
  expect(AppPermissions.changes.value - before).toBe(2);
  expect(AppPermissions.of(store).allows('ptt')).toBe(false);
});

it.each(['{ torn', '[]', 'null', '{"ptt":"yes"}'])('reads a damaged map: %s', async (text) => {
  const store = await memoryPrefs();
  await store.setStringValue('app_permissions', text);
  // The first three hold no map, so the default allows it. "yes" is not true, so that one denies
  // it.
  expect(AppPermissions.of(store).allows('ptt')).toBe(text !== '{"ptt":"yes"}');
});

it('answers for whole sections of the app', async () => {
  const store = await memoryPrefs();
  const decided = async (granted: Record<string, boolean>) => {
    await AppPermissions.store(store, granted);
    return AppPermissions.of(store);
  };
  expect(await decided({ chat_private: false, chat_team: false, chat_branch: false })).toMatchObject({
    chatHasAnything: true,
    privateSend: false,
    chatChannelSend: true,
  });
  expect(await decided({ chat_tab: false, chat_private: true })).toMatchObject({
    chatHasAnything: false,
    mayOpenPrivateChat: false,
  });
  // The first map denied chat_team, yet it is allowed again: a new map replaces the old one and is
  // not merged into it.
  expect(await decided({ chat_send_text: false })).toMatchObject({ chatTeam: true, chatTeamSend: false });
  // With nobody's location to see, finding a teammate falls away too, though its own right is not
  // denied.
  const blind = { location_see_team: false, location_see_branch: false, location_see_channel: false };
  expect(await decided(blind)).toMatchObject({ seeOthersLocation: false, findTeammate: false });
});
