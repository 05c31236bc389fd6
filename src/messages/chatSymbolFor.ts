/*
 * Translates the word stored for a chat's symbol into the icon component that draws it. The map is
 * built once when the module loads, and `chatSymbolFor` only reads it, so callers share the same
 * components. A word without an entry gives null, which leaves the choice of a substitute to the
 * caller.
 */
import Apartment from '~icons/material-symbols/apartment-rounded';
import Build from '~icons/material-symbols/build-rounded';
import Fence from '~icons/material-symbols/fence-rounded';
import Flag from '~icons/material-symbols/flag-rounded';
import Groups2 from '~icons/material-symbols/groups-2-rounded';
import LocalFireDepartment from '~icons/material-symbols/local-fire-department-rounded';
import LocalShipping from '~icons/material-symbols/local-shipping-rounded';
import MapSymbol from '~icons/material-symbols/map-rounded';
import MedicalServices from '~icons/material-symbols/medical-services-rounded';
import Nightlight from '~icons/material-symbols/nightlight-rounded';
import NotificationImportant from '~icons/material-symbols/notification-important-rounded';
import Podcasts from '~icons/material-symbols/podcasts-rounded';
import Shield from '~icons/material-symbols/shield-rounded';
import Star from '~icons/material-symbols/star-rounded';
import Videocam from '~icons/material-symbols/videocam-rounded';
import VpnKey from '~icons/material-symbols/vpn-key-rounded';
import type { Glyph } from '../ui/elements/symbolInstead.tsx';

/**
 * Keys must be in lower case and without outer spaces, because the lookup brings the word into
 * that form; a key such as `Flag` would not be found.
 */
const symbols = new Map<string, Glyph>([
  ['group', Groups2],
  ['shield', Shield],
  ['flame', LocalFireDepartment],
  ['health', MedicalServices],
  ['truck', LocalShipping],
  ['radio', Podcasts],
  ['star', Star],
  ['tools', Build],
  ['map', MapSymbol],
  ['key', VpnKey],
  ['alert', NotificationImportant],
  ['building', Apartment],
  ['gate', Fence],
  ['camera', Videocam],
  ['night', Nightlight],
  ['flag', Flag],
]);

/** The symbol that a manager chose for a chat, or null for a word that this app does not know. */
export function chatSymbolFor(word: string): Glyph | null {
  // " Flame " becomes `flame` and gives `LocalFireDepartment`; an empty word has no entry and
  // gives null.
  return symbols.get(word.trim().toLowerCase()) ?? null;
}
