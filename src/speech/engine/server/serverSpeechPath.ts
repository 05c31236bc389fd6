/** Names what the server is to speak. It is empty where the server offers no recording. */
export function serverSpeechPath(
  id: number,
  isOffered: boolean,
  kind: 'conversation' | 'news',
  { withName = false } = {},
): string {
  return isOffered && id >= 1 ? `${kind}/${id}${withName ? '?name=1' : ''}` : '';
}

export function wantsTheServersVoice(key: string): boolean {
  return key.trim() !== '';
}

/** Below the customer API. */
export function serverSpeechAddress(key: string): string {
  return `/messages/${key.replace(/\?|$/, '/speech$&')}`;
}
