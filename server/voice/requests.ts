import type { Member, Room } from './Room.ts';
import type { VoiceService } from './VoiceService.ts';

/** Something that a member of a room asks for or tells. */
export interface VoiceRequest {
  readonly event: string;
  readonly service: VoiceService;
  readonly member: Member;
  readonly room: Room;
  readonly payload: Readonly<Record<string, unknown>>;
}

/** What is answered to each event. An answer is never null: to the app that would be none. */
export type Answers = Readonly<Record<string, (request: VoiceRequest) => unknown>>;

export const done = { ok: true };

/** The reason stands in several places: each request reads it from another one. */
export const refusal = (why: string) => ({
  ok: false,
  status: 'denied',
  error: why,
  reason: why,
  reason_code: why,
});
