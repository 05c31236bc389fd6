import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { agreeToEndTheCall } from '../calls/agreeToEndTheCall.ts';
import type { channelQuestions } from './channelQuestions.tsx';

/** Ends the call of whoever wants to go onto a channel, if they agree. While they think about it, another may take its place. */
export async function mayTakeTheVoiceFromACall(
  channel: string,
  { endTheCall }: Pick<typeof channelQuestions, 'endTheCall'>,
): Promise<boolean> {
  while (!ActiveCallGuard.instance.canStartCall) {
    const end = await agreeToEndTheCall(channel, endTheCall);
    if (!end) return false;
    end();
  }
  return true;
}
