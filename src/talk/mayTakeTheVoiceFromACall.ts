import { agreeToEndTheCall } from '../calls/agreeToEndTheCall.ts';
import type { channelQuestions } from './channelQuestions.tsx';

/** Ends the call of whoever wants to go onto a channel, if they agree. */
export async function mayTakeTheVoiceFromACall(
  channel: string,
  { endTheCall }: Pick<typeof channelQuestions, 'endTheCall'>,
): Promise<boolean> {
  const end = await agreeToEndTheCall(channel, endTheCall);
  end?.();
  return end !== null;
}
