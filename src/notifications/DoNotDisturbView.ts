/*
 * Turns the phone's untyped answer about Do Not Disturb into a typed view, and judges from it
 * whether emergency alerts are held back.
 */
import { readBool, readObject } from '../host/readers.ts';

export type DndFilter = 'unknown' | 'off' | 'priorityOnly' | 'alarmsOnly' | 'totalSilence';

/** What Do Not Disturb means for emergency alerts. Null is what the phone did not say. */
export interface DoNotDisturbView {
  readonly filter: DndFilter;
  readonly channelBypassesDnd: boolean | null;
  readonly channelExists: boolean;
  readonly notificationsEnabled: boolean | null;
}

/**
 * Looked up without conversion: the text "2" is not found and becomes "unknown".
 */
const androidFilters = new Map<unknown, DndFilter>([
  [1, 'off'],
  [2, 'priorityOnly'],
  [3, 'totalSilence'],
  [4, 'alarmsOnly'],
]);

export const DoNotDisturbView = {
  fromAndroid(answer: unknown): DoNotDisturbView {
    const state = readObject(answer) ?? {};
    return {
      filter: androidFilters.get(state.filter) ?? 'unknown',
      channelBypassesDnd: readBool(state.channelBypassesDnd),
      channelExists: state.channelExists === true,
      notificationsEnabled: readBool(state.notificationsEnabled),
    };
  },

  // An unknown filter is not reported as holding alerts back. An unknown bypass is: "priorityOnly"
  // with null gives true.
  holdsEmergencyAlertsBack: ({ filter, channelBypassesDnd }: DoNotDisturbView): boolean =>
    filter !== 'off' && filter !== 'unknown' && channelBypassesDnd !== true,
};
