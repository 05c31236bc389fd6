export interface SpeechRecords {
  speech: Speech;
}

declare module '../organisation/records.ts' {
  interface Organisation extends SpeechRecords {}
}

export interface Speech {
  /** False: this server makes no speech at all. */
  isOn: boolean;
  /** Sentences by which people try the server's voice. */
  samples: { language: 'fa' | 'en' | 'mixed'; sentence: string; available: boolean }[];
}
