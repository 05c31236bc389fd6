export type Cli009ScenarioSource =
  'privateChat' | 'publicChat' | 'teamChat' | 'branchChat' | 'channelNotice' | 'operatorAlert';

/** Shown only, read aloud, or both. */
export type Cli009DeliveryMode = 'text' | 'audio' | 'both';

/** What the channel or the operators' notices ask to have read aloud. */
export interface Cli009SpeechRequest {
  readonly source: Cli009ScenarioSource;
  readonly text: string;
}

export interface Cli009SpeechDecision {
  readonly shouldSpeak: boolean;
  readonly deliveryMode: Cli009DeliveryMode;
  /** 0 when it is not said. */
  readonly repeats: number;
  /** Seconds between two repetitions. */
  readonly gap: number;
  readonly reason: string;
}
