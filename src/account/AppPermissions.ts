/*
 * Answers whether the account in force may use a feature, from a map of booleans kept as JSON in
 * the preferences. An instance is a snapshot taken by `of`, so later writes do not reach it.
 * `store` replaces the saved map and, if it differs, raises the shared `changes` counter. A
 * restore that touches the same key raises it too. Whoever listens to `changes` must therefore
 * call `of` again to get the new answers.
 */
import { BehaviorSubject } from 'rxjs';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from './CustomerAccountScope.ts';
import { boolMapOrEmpty } from './contract/contractReaders.ts';

/** Everything that an organisation can allow or refuse, under the tab without which it means nothing. */
const capabilities = [
  { keys: ['users_tab', 'chat_tab', 'ptt_tab', 'map_tab', 'own_photo', 'own_bio', 'own_name'] },
  {
    tab: 'users_tab',
    keys: ['users_team', 'users_branch', 'users_channel', 'see_user_info', 'see_profile_photos'],
  },
  { keys: ['call_start', 'call_answer', 'group_call'] },
  {
    tab: 'chat_tab',
    keys: [
      'chat_private',
      'chat_team',
      'chat_branch',
      'chat_channel',
      'chat_send_text',
      'chat_reply',
      'chat_quote',
      'chat_forward',
      'chat_copy',
      'chat_edit',
      'chat_delete_own',
      'chat_delete_for_me',
      'chat_select_many',
      'chat_react',
      'chat_pin',
      'chat_search',
      'chat_export',
      'chat_clear_own',
      'chat_clear_both',
      'chat_shared_media',
      'send_image',
      'send_video',
      'send_file',
      'send_camera',
      'send_voice',
      'see_sos_details',
      'send_location',
      'send_live_location',
      'send_contact',
      'send_timed_image',
      'send_view_once',
      'send_no_save',
    ],
  },
  { tab: 'ptt_tab', keys: ['channel_join', 'ptt', 'whisper'] },
  {
    tab: 'map_tab',
    keys: [
      'location_share',
      'location_see_team',
      'location_see_branch',
      'location_see_channel',
      'location_find_teammate',
      'location_track_active',
    ],
  },
  { keys: ['silence_system_messages'] },
] as const;

/**
 * Derived from the literals in the table above, which needs its `as const`: without it, this would
 * widen to string and misspelt keys would compile.
 */
export type Capability = (typeof capabilities)[number]['keys'][number];

/**
 * Groups without a tab add no entries. The tabs themselves stand in such a group, so one lookup is
 * enough and no chain of tabs has to be followed.
 */
const tabOf = new Map<Capability, Capability>(
  capabilities.flatMap((group) => ('tab' in group ? group.keys.map((key) => [key, group.tab] as const) : [])),
);

const storageKey = 'app_permissions';

/** What the organisation lets this account do. Read anew for each decision. */
export class AppPermissions {
  /** Counts the changes of what is stored. */
  static readonly changes = new BehaviorSubject(0);

  private readonly granted: Readonly<Record<string, boolean>>;

  private constructor(granted: Readonly<Record<string, boolean>>) {
    this.granted = granted;
  }

  static of(store: SharedPrefsStorageService): AppPermissions {
    return new AppPermissions(readStored(store));
  }

  /** Whether the stored map differs now. An empty one says nothing and is not stored. */
  static async store(
    store: SharedPrefsStorageService,
    granted: Readonly<Record<string, boolean>>,
  ): Promise<boolean> {
    // Returning before the write keeps the map stored earlier.
    if (Object.keys(granted).length === 0) return false;
    // Must be read before the write, or the new map would be compared with itself.
    const before = readStored(store);
    await CustomerAccountScope.writeForActiveAccount(store, storageKey, JSON.stringify(granted));
    // An equal map has been written again by now, but listeners are not woken for it.
    if (isSame(before, granted)) return false;
    AppPermissions.theyChanged();
    return true;
  }

  static theyChanged(): void {
    AppPermissions.changes.next(AppPermissions.changes.value + 1);
  }

  /** What the server does not mention is allowed, but for emptying a chat on somebody else's device. */
  allows(capability: Capability): boolean {
    const tab = tabOf.get(capability);
    // Only an explicit false closes a tab. With `{ chat_tab: false, chat_pin: true }`, `chat_pin`
    // is refused; with an empty map it is allowed.
    if (tab && this.granted[tab] === false) return false;
    return this.granted[capability] ?? capability !== 'chat_clear_both';
  }
}

CustomerAccountScope.restored.subscribe((changed) => {
  if (changed.has(storageKey)) AppPermissions.theyChanged();
});

function readStored(store: SharedPrefsStorageService): Record<string, boolean> {
  try {
    return boolMapOrEmpty(JSON.parse(store.getStringValue(storageKey) ?? '{}'));
  } catch {
    // Unreadable JSON counts as an empty map, so the defaults of `allows` apply.
    return {};
  }
}

function isSame(one: Readonly<Record<string, boolean>>, other: Readonly<Record<string, boolean>>): boolean {
  // Keys of both maps are needed: one that is missing on either side is undefined there, which
  // differs even from false.
  const keys = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...keys].every((key) => one[key] === other[key]);
}
