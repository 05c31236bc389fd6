/*
 * Checks how the home tabs change, by the person's choice or at another screen's request, and how
 * Back retraces them. Part of the state outlives a `HomeTabs` object, so every test begins with
 * `startOver`. The rights come from a new device's store, as `select` needs them to decide whether
 * a tab is open.
 */
import '../ui/texts/homeTexts.ts';
import { beforeEach, expect, it } from 'vitest';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { newDevice } from '../account/session/newDevice.fixture.ts';
import { pendingChatScope } from '../navigation/pendingChatPeer.ts';
import { pendingPeopleTab } from '../navigation/pendingPeopleTab.ts';
import { HomeTabs } from './HomeTabs.ts';

beforeEach(() => HomeTabs.startOver());

async function rightsOf(granted: Record<string, boolean>): Promise<AppPermissions> {
  const { store } = await newDevice();
  await store.setStringValue('app_permissions', JSON.stringify(granted));
  return AppPermissions.of(store);
}

/**
 * Steps back until `back` returns false, and so uses up the way of the tabs it is given.
 */
function wayBack(tabs: HomeTabs): string[] {
  const way: string[] = [];
  while (tabs.back()) way.push(tabs.current.value);
  return way;
}

it('goes back through the last eight tabs, and to the talk tab before it gives Back away', async () => {
  const rights = await rightsOf({});
  const tabs = new HomeTabs();
  for (let round = 0; round < 5; round++) {
    // Choosing map twice in a row counts as one change. Five rounds make ten changes, so the first
    // two steps, talk and map, drop out of the eight; the talk at the end is the fallback.
    for (const tab of ['map', 'map', 'me'] as const) tabs.select(tab, rights);
  }
  // A new object takes over the current tab but not the way there, so Back leads straight to talk.
  const rebuilt = new HomeTabs();
  expect(rebuilt.current.value).toBe('me');
  expect(wayBack(tabs)).toEqual(['map', 'me', 'map', 'me', 'map', 'me', 'map', 'me', 'talk']);
  expect(wayBack(rebuilt)).toEqual(['talk']);
});

it.each([
  ['chat', { chat_tab: false }, 'has closed Chat.'],
  [
    'chat',
    { chat_private: false, chat_team: false, chat_branch: false, chat_channel: false },
    'has closed every conversation.',
  ],
  ['people', { users_tab: false }, 'has closed the people list.'],
] as const)('stays where it is and says why when %s is closed by %o', async (tab, granted, why) => {
  const tabs = new HomeTabs();
  // A refused choice returns its reason and leaves no step behind, so Back has nowhere to go from
  // talk.
  expect(tabs.select(tab, await rightsOf(granted))).toContain(why);
  expect(tabs.current.value).toBe('talk');
  expect(wayBack(tabs)).toEqual([]);
});

it('follows what other screens ask for, with one step back for each change', () => {
  const tabs = new HomeTabs();
  const following = tabs.followRequests();
  pendingPeopleTab.next('channel');
  // The first scope opens chat, null asks for nothing, and team finds chat already open. With the
  // people tab before it, that makes two changes and two steps back.
  for (const scope of ['channel', null, 'team'] as const) pendingChatScope.next(scope);
  pendingPeopleTab.next(null);
  following.unsubscribe();
  expect(tabs.current.value).toBe('chat');
  expect(wayBack(tabs)).toEqual(['people', 'talk']);
});
