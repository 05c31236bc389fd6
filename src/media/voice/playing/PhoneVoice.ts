import { filter, map, type Observable } from 'rxjs';
import { SessionOnARequest } from '../../../account/requests/SessionOnARequest.ts';
import { voiceServiceChannel } from '../../../host/channels/voiceServiceChannel.ts';
import type { VoiceTrack } from '../../../messages/VoiceTrack.ts';
import { NoticeWords } from '../../../ui/texts/NoticeWords.ts';
import { type PhoneVoiceState, readPhoneVoiceState } from './PhoneVoiceState.ts';

/** What the phone's player is given and tells, in the app's own records. */
export const PhoneVoice = {
  heard: (): Observable<PhoneVoiceState> =>
    voiceServiceChannel.reports().pipe(
      map(readPhoneVoiceState),
      filter((state) => state !== null),
    ),

  whatIsPlaying: async () => readPhoneVoiceState(await voiceServiceChannel.state()),

  /** The queue as the player takes it. It fetches the notes itself, so each carries the session. */
  async describe(queue: readonly VoiceTrack[]): Promise<string> {
    return JSON.stringify(await Promise.all(queue.map(describeTrack)));
  },
};

async function describeTrack({ id, url, title, durationMs, senderId, avatar, mine, at }: VoiceTrack) {
  const headers = await SessionOnARequest.headersNow(url);
  return {
    id,
    url,
    ...(Object.keys(headers).length > 0 && { headers }),
    title: mine ? NoticeWords.text('notice.voice.you') : title,
    line: NoticeWords.text('notice.voice.text'),
    durationMs,
    senderId,
    avatar,
    mine,
    at: at?.getTime() ?? 0,
  };
}
