/** Why spoken announcements have to wait. */
export type AirKind = 'voiceArriving' | 'microphoneOpen' | 'sos';
