/*
 * Turns a kind of device and its Do Not Disturb view into one state that says whether an emergency
 * alert would sound there; the view counts on Android alone, and each other device has a fixed
 * state.
 */
import { DoNotDisturbView } from './DoNotDisturbView.ts';

export type EmergencyAlertDevice = 'android' | 'iphone' | 'browser' | 'computer';

export type EmergencyAlertsHere =
  | 'soundsNow'
  | 'throughDoNotDisturb'
  | 'heldByDoNotDisturb'
  | 'notificationsOff'
  | 'phoneDoesNotSay'
  | 'iphoneInTheAppOnly'
  | 'browserInTheTabOnly'
  | 'computerInTheAppOnly';

const withoutAHost = {
  iphone: 'iphoneInTheAppOnly',
  browser: 'browserInTheTabOnly',
  computer: 'computerInTheAppOnly',
} as const;

export const EmergencyAlertExplainer = {
  /** Whether, and where, an emergency alert would sound on this device. */
  stateFor(device: EmergencyAlertDevice, view: DoNotDisturbView): EmergencyAlertsHere {
    if (device !== 'android') return withoutAHost[device];
    if (view.notificationsEnabled === false) return 'notificationsOff';
    if (view.channelBypassesDnd) return 'throughDoNotDisturb';
    if (DoNotDisturbView.holdsEmergencyAlertsBack(view)) return 'heldByDoNotDisturb';
    // What is left here is a filter that isn't known to hold alerts back; unless it is plainly
    // 'off', the answer stays open.
    return view.filter === 'off' ? 'soundsNow' : 'phoneDoesNotSay';
  },
};
