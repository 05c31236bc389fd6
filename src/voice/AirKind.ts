export const airKinds = ['microphoneOpen', 'voiceArriving', 'sos'] as const;

/** Why spoken announcements have to wait. */
export type AirKind = (typeof airKinds)[number];
