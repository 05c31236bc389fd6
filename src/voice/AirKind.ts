/** Why spoken announcements have to wait. */
export type AirKind = 'microphoneOpen' | 'voiceArriving' | 'sos';
