import type { Message } from '../chat/records.ts';

/** The server offers its own recording of a message that was just written: `withARecording(writes(…))`. */
export function withARecording(message: Message): Message {
  message.speech = { ...message.speech, server_speech: true };
  return message;
}
