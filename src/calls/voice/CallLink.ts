/**
 * Describes a call's connection by its state and quality. It rests at 'connecting' with 'unknown'
 * quality, and the timer shows only while 'connected'.
 */
export type CallLinkState = 'connecting' | 'connected' | 'reconnecting' | 'failed';

export type CallQuality = 'unknown' | 'good' | 'fair' | 'poor';

/** How a call's own voice is connected. */
export interface CallLink {
  readonly state: CallLinkState;
  readonly quality: CallQuality;
}

export const CallLink = {
  resting: { state: 'connecting', quality: 'unknown' } satisfies CallLink as CallLink,

  showsTimer: ({ state }: CallLink): boolean => state === 'connected',
};
