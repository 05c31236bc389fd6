/*
 * Turns the permission map that the server sent into yes-or-no answers. The map is kept as JSON
 * under one storage key. Reading goes from that text to a map and on to an object of answers,
 * while writing compares the old map with the new one and counts up `changes` when they differ. An
 * answer object is computed when it is built and does not follow later writes, so a subscriber to
 * the counter has to call `of` again.
 */
import { Counter } from '../../Counter.ts';
import { readJson } from '../../host/readers.ts';
import { boolMapOrEmpty } from '../../network/contractReaders.ts';
import { rememberingTheLast } from '../../storage/rememberingTheLast.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { CustomerAccountScope } from '../CustomerAccountScope.ts';

/** Everything that an organisation can allow or refuse, under the tab without which it means nothing. */
const groups = [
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
 * Derived from the literals in `groups`, which is why that table is `as const`: a key added there
 * becomes a valid capability, and a misspelled one elsewhere fails to compile.
 */
export type Capability = (typeof groups)[number]['keys'][number];

/** In the order in which changes are told. */
export const capabilities: readonly Capability[] = groups.flatMap(({ keys }) => [...keys]);

/**
 * Rights in a group without a `tab` have no entry: `whisper` leads to `ptt_tab`, while
 * `call_start` and the tabs themselves are judged by their own key alone.
 */
const tabOf = new Map<Capability, Capability>(
  groups.flatMap((group) => ('tab' in group ? group.keys.map((key) => [key, group.tab] as const) : [])),
);

const storageKey = 'app_permissions';

/** What the organisation lets an account do: `AppPermissions.of(prefs()).whisper`. */
export type AppPermissions = ReturnType<typeof permissionsBy>;

const grantedIn = rememberingTheLast((text): Granted => boolMapOrEmpty(readJson(text)));
const permissionsIn = rememberingTheLast((text) => permissionsBy(grantedIn(text)));

/** Looked up anew for each decision. */
export const AppPermissions = {
  /** Counts the changes of what is stored. */
  changes: new Counter(),

  of: (store: SharedPrefsStorageService): AppPermissions => permissionsIn(stored(store)),

  /** Whether the stored map differs now. An empty one says nothing and is not stored. */
  async store(store: SharedPrefsStorageService, granted: Granted): Promise<boolean> {
    if (Object.keys(granted).length === 0) return false;
    // Has to be read before the write, or the new map would be compared with itself and no change
    // would be told.
    const before = grantedIn(stored(store));
    await CustomerAccountScope.writeForActiveAccount(store, storageKey, JSON.stringify(granted));
    if (isSame(before, granted)) return false;
    // Comes after the awaited write, because the controller reads the store again as soon as the
    // counter moves.
    AppPermissions.theyChanged();
    return true;
  },

  theyChanged(): void {
    AppPermissions.changes.countUp();
  },
};

// A restore can exchange the stored text without passing through `store`, so the change is counted
// here too, provided this key is among those that changed.
CustomerAccountScope.restored.subscribe((changed) => {
  if (changed.has(storageKey)) AppPermissions.theyChanged();
});

type Granted = Readonly<Record<string, boolean>>;

function permissionsBy(granted: Granted) {
  /** What the server does not mention is allowed, but for emptying a chat on somebody else's device. */
  const allows = (capability: Capability): boolean => {
    const tab = tabOf.get(capability);
    // A refused tab outweighs the right's own value: `{ ptt_tab: false, whisper: true }` refuses
    // whispering. A tab that is not mentioned refuses nothing, hence the comparison with `false`
    // instead of a test for falsy.
    if (tab && granted[tab] === false) return false;
    // A stored `false` stands, and only a missing key falls back to the default: with an empty map
    // `chat_pin` is true and `chat_clear_both` is false.
    return granted[capability] ?? capability !== 'chat_clear_both';
  };
  // Seeing a kind of chat and writing in it are separate rights, so the `...Send` answers need
  // both: with `chat_team` true and `chat_send_text` false, `chatTeam` holds and `chatTeamSend`
  // does not.
  const mayWrite = allows('chat_send_text');
  const seeOthersLocation =
    allows('location_see_team') || allows('location_see_branch') || allows('location_see_channel');

  return {
    allows,
    /** Every capability with its answer. */
    snapshot: () => Object.fromEntries(capabilities.map((key) => [key, allows(key)])),

    usersTab: allows('users_tab'),
    chatTab: allows('chat_tab'),
    pttTab: allows('ptt_tab'),
    mapTab: allows('map_tab'),
    map: allows('map_tab'),

    callStart: allows('call_start'),
    callAnswer: allows('call_answer'),
    groupCall: allows('group_call'),

    chatHasAnything:
      allows('chat_private') || allows('chat_team') || allows('chat_branch') || allows('chat_channel'),
    chatPrivate: allows('chat_private'),
    mayOpenPrivateChat: allows('chat_private'),
    privateSend: allows('chat_private') && mayWrite,
    chatTeam: allows('chat_team'),
    chatTeamSend: allows('chat_team') && mayWrite,
    chatBranch: allows('chat_branch'),
    chatBranchSend: allows('chat_branch') && mayWrite,
    chatChannel: allows('chat_channel'),
    chatChannelSend: allows('chat_channel') && mayWrite,
    chatSendText: mayWrite,
    chatEdit: allows('chat_edit'),
    chatClearOwn: allows('chat_clear_own'),
    chatClearBoth: allows('chat_clear_both'),
    sendImage: allows('send_image'),
    sendVideo: allows('send_video'),
    sendFile: allows('send_file'),
    sendCamera: allows('send_camera'),
    sendVoice: allows('send_voice'),
    sendLocation: allows('send_location'),
    sendLiveLocation: allows('send_live_location'),
    sendContact: allows('send_contact'),
    sendTimedImage: allows('send_timed_image'),
    sendViewOnce: allows('send_view_once'),
    sendNoSave: allows('send_no_save'),

    channelJoin: allows('channel_join'),
    pushToTalk: allows('ptt'),
    whisper: allows('whisper'),

    shareLocation: allows('location_share'),
    seeOthersLocation,
    locationSeeTeam: allows('location_see_team'),
    locationSeeBranch: allows('location_see_branch'),
    locationSeeChannel: allows('location_see_channel'),
    findTeammate: allows('location_find_teammate') && seeOthersLocation,

    maySilenceSystemMessages: allows('silence_system_messages'),
  };
}

const stored = (store: SharedPrefsStorageService): string => store.getStringValue(storageKey) ?? '';

function isSame(one: Granted, other: Granted): boolean {
  // Takes the keys of both maps, as a key that one of them lacks is a difference too: `{ whisper:
  // true }` and `{}` are not the same here, although whispering is allowed either way. The
  // controller compares answers instead and stays silent in such a case.
  const keys = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...keys].every((key) => one[key] === other[key]);
}
