const forbiddenKeys: ReadonlySet<string> = new Set([
  'authorization',
  'bearer',
  'cookie',
  'setcookie',
  'headers',
  'token',
  'accesstoken',
  'refreshtoken',
  'sessiontoken',
  'rtcadmissiontoken',
  'credential',
  'credentials',
  'turncredential',
  'turncredentials',
  'turnpassword',
  'password',
  'secret',
  'jwt',
  'apikey',
  'deviceid',
  'customerid',
  'licenseid',
  'userid',
  'latitude',
  'longitude',
  'location',
  'icecandidate',
  'sdp',
]);

const forbiddenInKeys = /token|credential|password|secret|apikey/;

const sensitiveFragments = [
  'authorization:',
  'authorization=',
  'bearer ',
  'token=',
  'access_token',
  'refresh_token',
  'rtc_admission_token',
  'password=',
  'secret=',
  'api_key',
  'apikey=',
  'cookie=',
  'set-cookie',
  'device_id=',
  'latitude=',
  'longitude=',
  'package:',
  'http://',
  'https://',
  'ws://',
  'wss://',
  'turn:',
];

/** A line of a stack trace names one of the app's own files, built or not. */
const sourceFile = /\.[jt]sx?\b/;

/** Another host, a hidden separator or dot, a control character (a browser passes over some), or a broken escape. */
const unsafeInPaths = /^\/\/|:\/\/|\\|%2f|%5c|%2e%2e|\p{Cc}|%(?![0-9a-f]{2})/u;

/** What is reported, or kept to be reported later, carries no secret, no place and no address. */
export const Cli001SensitiveDataGuard = {
  assertSafePayload(value: unknown, path = 'payload'): void {
    if (typeof value === 'string') {
      if (looksSensitive(value))
        throw new SyntaxError(`Offline queue payload contains sensitive content: ${path}`);
    } else if (Array.isArray(value)) {
      value.forEach((element, index) => {
        Cli001SensitiveDataGuard.assertSafePayload(element, `${path}[${index}]`);
      });
    } else if (typeof value === 'object' && value !== null) {
      for (const [key, member] of Object.entries(value)) {
        if (isForbiddenKey(key)) {
          throw new SyntaxError(`Offline queue payload contains a sensitive field: ${path}.${key}`);
        }
        Cli001SensitiveDataGuard.assertSafePayload(member, `${path}.${key}`);
      }
    }
  },

  /** A path that can only lead to the server that it is sent to, and not up and out of its API. */
  isSafeRelativeEndpoint(path: string): boolean {
    const text = path.trim().toLowerCase();
    // A browser reads ".%2e" as ".." too.
    const segments = text.replaceAll('%2e', '.').split(/[/?#]/);
    return text.startsWith('/') && !unsafeInPaths.test(text) && !segments.includes('..');
  },

  /** Free words as a short word for statistics; the fallback when they say too much or nothing. */
  sanitizeClassificationToken(value: string, fallback: string, maxLength = 64): string {
    if (looksSensitive(value)) return fallback;
    const token = value
      .trim()
      .toLowerCase()
      .replace(/[^a-z0-9_:-]/g, '_')
      .replace(/_+/g, '_')
      .replace(/^_|_$/g, '');
    return token.slice(0, maxLength) || fallback;
  },
};

function isForbiddenKey(key: string): boolean {
  const plain = key.toLowerCase().replace(/[^a-z0-9]/g, '');
  return forbiddenKeys.has(plain) || forbiddenInKeys.test(plain);
}

function looksSensitive(value: string): boolean {
  const text = value.trim().toLowerCase();
  return sensitiveFragments.some((fragment) => text.includes(fragment)) || sourceFile.test(text);
}
