import type { SeenRequest } from '../server/PracticeServer.ts';

const token = /\bcv(ses|ref|rtc)_[\w-]{20}/;

/** Those of the texts that hold a token, or a password that the app has sent to the server. */
export function readableSecrets(texts: readonly string[], requests: readonly SeenRequest[]): string[] {
  const passwords = new Set<string>();
  JSON.stringify(
    requests.map(({ body }) => body),
    (key, value) => {
      if (/secret|password/.test(key) && typeof value === 'string' && value) passwords.add(value);
      return value;
    },
  );
  return texts.filter((text) => token.test(text) || [...passwords].some((one) => text.includes(one)));
}
