/*
 * Ties the ids in the catalogue of external modules to their symbols. Three tables serve three
 * kinds of id: the module itself, what it can do, and how it is linked. The pages index them
 * directly with the id and draw the result as a component. The symbols are imported by name at
 * build time, so a new one needs an import as well as an entry.
 */
import ApartmentIcon from '~icons/material-symbols/apartment-outline-rounded';
import BatteryUnknownIcon from '~icons/material-symbols/battery-unknown-outline-rounded';
import FrontHandIcon from '~icons/material-symbols/front-hand-outline-rounded';
import GraphicEqIcon from '~icons/material-symbols/graphic-eq-outline-rounded';
import GroupsIcon from '~icons/material-symbols/groups-outline-rounded';
import HealthAndSafetyIcon from '~icons/material-symbols/health-and-safety-outline-rounded';
import LayersIcon from '~icons/material-symbols/layers-outline-rounded';
import ListIcon from '~icons/material-symbols/list-outline-rounded';
import LocalShippingIcon from '~icons/material-symbols/local-shipping-outline-rounded';
import MicExternalOnIcon from '~icons/material-symbols/mic-external-on-outline-rounded';
import MobileIcon from '~icons/material-symbols/mobile-outline-rounded';
import NotificationImportantIcon from '~icons/material-symbols/notification-important-outline-rounded';
import PersonalInjuryIcon from '~icons/material-symbols/personal-injury-outline-rounded';
import RadioButtonCheckedIcon from '~icons/material-symbols/radio-button-checked-outline-rounded';
import RecordVoiceOverIcon from '~icons/material-symbols/record-voice-over-outline-rounded';
import RuleIcon from '~icons/material-symbols/rule-outline-rounded';
import SettingsInputAntennaIcon from '~icons/material-symbols/settings-input-antenna-outline-rounded';
import ShieldIcon from '~icons/material-symbols/shield-outline-rounded';
import SosIcon from '~icons/material-symbols/sos-outline-rounded';
import SpeakerIcon from '~icons/material-symbols/speaker-outline-rounded';
import SupportAgentIcon from '~icons/material-symbols/support-agent-outline-rounded';
import SwapHorizIcon from '~icons/material-symbols/swap-horiz-outline-rounded';
import TimerIcon from '~icons/material-symbols/timer-outline-rounded';
import TouchAppIcon from '~icons/material-symbols/touch-app-outline-rounded';
import TuneIcon from '~icons/material-symbols/tune-outline-rounded';
import VolumeUpIcon from '~icons/material-symbols/volume-up-outline-rounded';
import WatchIcon from '~icons/material-symbols/watch-outline-rounded';

/**
 * By the kind of a module. Its card in the list and the head of its details page both read from
 * here, so they show the same symbol.
 */
export const moduleIcons = {
  wearableButton: WatchIcon,
  vehicleGateway: LocalShippingIcon,
  speakerMicrophone: MicExternalOnIcon,
  dispatchBridge: SupportAgentIcon,
  safetyBeacon: HealthAndSafetyIcon,
};

/**
 * By the ids in a module's capabilities. The same id also forms the text keys, so renaming
 * `tough_build` here means renaming it in the catalogue, in externalModules.cap.tough_build and in
 * externalModules.cap.tough_buildWhat. There is no fallback: for an id without an entry the lookup
 * gives undefined, which React cannot draw.
 */
export const capabilityIcons = {
  talk_button: RecordVoiceOverIcon,
  sos_button: SosIcon,
  channel_switch: SwapHorizIcon,
  battery: BatteryUnknownIcon,
  radio_bridge: SettingsInputAntennaIcon,
  vehicle_audio: SpeakerIcon,
  hands_free: FrontHandIcon,
  fleet_list: ListIcon,
  big_button: RadioButtonCheckedIcon,
  loud_speaker: VolumeUpIcon,
  clear_voice: GraphicEqIcon,
  tough_build: ShieldIcon,
  many_channels: LayersIcon,
  talk_to_teams: GroupsIcon,
  alarm_desk: NotificationImportantIcon,
  branch_rules: RuleIcon,
  panic_press: TouchAppIcon,
  fall_alert: PersonalInjuryIcon,
  still_alert: TimerIcon,
  sos_rules: TuneIcon,
};

/**
 * By a module's link, for the footnote under how it connects. The id picks the words too:
 * nearPhone goes with externalModules.link.nearPhone.
 */
export const linkIcons = {
  nearPhone: MobileIcon,
  branchAdministrator: ApartmentIcon,
};
