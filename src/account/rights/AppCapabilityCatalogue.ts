/*
 * Lists the rights that can be shown to a person, each with its texts, its icon and the area it
 * belongs to. Every row goes through entry, which derives both text keys from the key of the
 * right, so a row states only the key, the area and the icon. The list is built once, when the
 * module loads, and is the same for everybody: whether a person holds a right is not decided here.
 * It keeps the order in which the rows are written.
 */
import type { ComponentType, SVGProps } from 'react';
import AccountCircle from '~icons/material-symbols/account-circle';
import AddCall from '~icons/material-symbols/add-call-rounded';
import AddReaction from '~icons/material-symbols/add-reaction-rounded';
import Apartment from '~icons/material-symbols/apartment-rounded';
import AttachFile from '~icons/material-symbols/attach-file-rounded';
import Badge from '~icons/material-symbols/badge-rounded';
import Call from '~icons/material-symbols/call-rounded';
import ChatBubble from '~icons/material-symbols/chat-bubble-rounded';
import Checklist from '~icons/material-symbols/checklist-rounded';
import CleaningServices from '~icons/material-symbols/cleaning-services-rounded';
import ContactPage from '~icons/material-symbols/contact-page-rounded';
import ContentCopy from '~icons/material-symbols/content-copy-rounded';
import Delete from '~icons/material-symbols/delete-rounded';
import DeleteSweep from '~icons/material-symbols/delete-sweep-rounded';
import EditNote from '~icons/material-symbols/edit-note-rounded';
import Edit from '~icons/material-symbols/edit-rounded';
import Explore from '~icons/material-symbols/explore-rounded';
import FileDownloadOff from '~icons/material-symbols/file-download-off-rounded';
import FormatQuote from '~icons/material-symbols/format-quote-rounded';
import Forum from '~icons/material-symbols/forum-rounded';
import Forward from '~icons/material-symbols/forward-rounded';
import GraphicEq from '~icons/material-symbols/graphic-eq-rounded';
import People from '~icons/material-symbols/group-rounded';
import Groups from '~icons/material-symbols/groups-rounded';
import Hearing from '~icons/material-symbols/hearing-rounded';
import ImageIcon from '~icons/material-symbols/image-rounded';
import IosShare from '~icons/material-symbols/ios-share-rounded';
import Keep from '~icons/material-symbols/keep-rounded';
import LocationOn from '~icons/material-symbols/location-on-rounded';
import Login from '~icons/material-symbols/login-rounded';
import MapIcon from '~icons/material-symbols/map-rounded';
import Mic from '~icons/material-symbols/mic-rounded';
import Mop from '~icons/material-symbols/mop-rounded';
import MyLocation from '~icons/material-symbols/my-location-rounded';
import NearMe from '~icons/material-symbols/near-me-rounded';
import Notes from '~icons/material-symbols/notes-rounded';
import PermMedia from '~icons/material-symbols/perm-media-rounded';
import PersonSearch from '~icons/material-symbols/person-search-rounded';
import PhotoCamera from '~icons/material-symbols/photo-camera-rounded';
import Podcasts from '~icons/material-symbols/podcasts-rounded';
import Reply from '~icons/material-symbols/reply-rounded';
import RingVolume from '~icons/material-symbols/ring-volume-rounded';
import Search from '~icons/material-symbols/search-rounded';
import ShareLocation from '~icons/material-symbols/share-location-rounded';
import Sos from '~icons/material-symbols/sos-rounded';
import Timer from '~icons/material-symbols/timer-rounded';
import Videocam from '~icons/material-symbols/videocam-rounded';
import Visibility from '~icons/material-symbols/visibility-rounded';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import type { Capability } from './AppPermissions.ts';

export type AppCapabilityArea = 'people' | 'chat' | 'talk' | 'map' | 'calls' | 'profile';

/** A right that a manager can give and take, as it is shown to its owner. */
export interface AppCapability {
  /**
   * Also the name under which the right is granted or denied, so it can't be renamed for display
   * alone. It is what tells rows apart, since icons repeat.
   */
  readonly key: Capability;
  /**
   * A key to look up, not the wording itself, so the list can be built before any text is chosen.
   */
  readonly title: TextKey;
  readonly description: TextKey;
  /**
   * A component, not a rendered element, so whoever shows it passes the SVG props. With their
   * suffix, the imports MapIcon and ImageIcon leave the globals Map and Image usable here.
   */
  readonly icon: ComponentType<SVGProps<SVGSVGElement>>;
  /**
   * Given by hand, because the key does not settle it: see_user_info belongs to people but
   * see_sos_details to chat, and location_share belongs to the map but send_location to chat.
   */
  readonly area: AppCapabilityArea;
}

/**
 * The areas are not kept together: people, for instance, comes first and again after profile.
 * Whoever shows one area has to filter by it, not cut out a range. The type does not demand a row
 * for every Capability, so a new right appears only once a row is added. Rights with the same
 * reach share an icon, such as Groups for users_team, chat_team and location_see_team.
 */
export const AppCapabilityCatalogue: readonly AppCapability[] = [
  entry('users_tab', 'people', People),
  entry('chat_tab', 'chat', Forum),
  entry('ptt_tab', 'talk', Mic),
  entry('map_tab', 'map', MapIcon),
  entry('own_photo', 'profile', PhotoCamera),
  entry('own_bio', 'profile', Notes),
  entry('own_name', 'profile', Badge),
  entry('users_team', 'people', Groups),
  entry('users_branch', 'people', Apartment),
  entry('users_channel', 'people', Podcasts),
  entry('see_user_info', 'people', PersonSearch),
  entry('see_profile_photos', 'people', AccountCircle),
  entry('call_start', 'calls', Call),
  entry('call_answer', 'calls', RingVolume),
  entry('group_call', 'calls', AddCall),
  entry('chat_private', 'chat', ChatBubble),
  entry('chat_team', 'chat', Groups),
  entry('chat_branch', 'chat', Apartment),
  entry('chat_channel', 'chat', Podcasts),
  entry('chat_send_text', 'chat', Edit),
  entry('chat_edit', 'chat', EditNote),
  entry('send_image', 'chat', ImageIcon),
  entry('send_timed_image', 'chat', Timer),
  entry('send_video', 'chat', Videocam),
  entry('send_file', 'chat', AttachFile),
  entry('chat_reply', 'chat', Reply),
  entry('chat_quote', 'chat', FormatQuote),
  entry('chat_forward', 'chat', Forward),
  entry('chat_copy', 'chat', ContentCopy),
  entry('chat_delete_own', 'chat', Delete),
  entry('chat_delete_for_me', 'chat', DeleteSweep),
  entry('chat_select_many', 'chat', Checklist),
  entry('chat_react', 'chat', AddReaction),
  entry('chat_pin', 'chat', Keep),
  entry('chat_search', 'chat', Search),
  entry('chat_export', 'chat', IosShare),
  entry('chat_clear_own', 'chat', Mop),
  entry('chat_clear_both', 'chat', CleaningServices),
  entry('chat_shared_media', 'chat', PermMedia),
  entry('send_camera', 'chat', PhotoCamera),
  entry('send_voice', 'chat', GraphicEq),
  entry('see_sos_details', 'chat', Sos),
  entry('send_location', 'chat', LocationOn),
  entry('send_live_location', 'chat', ShareLocation),
  entry('send_contact', 'chat', ContactPage),
  entry('send_view_once', 'chat', Visibility),
  entry('send_no_save', 'chat', FileDownloadOff),
  entry('channel_join', 'talk', Login),
  entry('ptt', 'talk', Mic),
  entry('whisper', 'talk', Hearing),
  entry('location_share', 'map', MyLocation),
  entry('location_see_team', 'map', Groups),
  entry('location_see_branch', 'map', Apartment),
  entry('location_see_channel', 'map', Podcasts),
  entry('location_find_teammate', 'map', Explore),
  entry('location_track_active', 'map', NearMe),
];

/**
 * As a function declaration it is hoisted, which lets the list above call it while the module
 * loads; a const in this place would not be initialised yet. The excluded capability can't be
 * given a row: the compiler rejects it.
 */
function entry(
  key: Exclude<Capability, 'silence_system_messages'>,
  area: AppCapabilityArea,
  icon: AppCapability['icon'],
): AppCapability {
  // For "ptt" this gives "capability.ptt.title" and "capability.ptt.about". The description's key
  // ends in "about", not in the name of the field. Both must fit TextKey, so a new right needs its
  // two texts along with its row.
  return { key, title: `capability.${key}.title`, description: `capability.${key}.about`, icon, area };
}
