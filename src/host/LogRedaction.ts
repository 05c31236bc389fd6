/**
 * Nothing that the app prints, traces or reports may carry a usable token or password. Words around a secret
 * stay, so that a log can still be read.
 */

// The kinds of token the customer server hands out: session, refresh, voice admission, diagnostics reader.
const serverToken = /\b(cvses|cvref|cvrtc|cvdbg)_[A-Za-z0-9._~-]+/g;

const bearer = /\b(Bearer)\s+[A-Za-z0-9._~+/=-]+/gi;

const secretKey = '(?:access_|refresh_|session_|reader_)?token|password|passcode|secret';
// A value in quotation marks ends at its closing mark, so that a password with a blank in it is hidden whole.
// The marks may be escaped: a request's body is a JSON text inside another one.
const quotedValue = String.raw`(?<mark>\\*["']).*?(?:(?<end>(?<!\\)\k<mark>)|$)`;
const plainValue = String.raw`(?:[^\s&"',;}\]\\]|\\(?!["']))+`;
const namedSecret = new RegExp(
  String.raw`(?<start>(?:${secretKey})\\*["']?\s*[=:]\s*)(?:${quotedValue}|${plainValue})`,
  'gim',
);

const printers = ['debug', 'log', 'info', 'warn', 'error', 'trace'] as const;
let installed = false;

export const LogRedaction = {
  redact(text: string): string {
    return text
      .replace(serverToken, '$1_***')
      .replace(bearer, '$1 ***')
      .replace(namedSecret, '$<start>$<mark>***$<end>');
  },

  /** From here on every printed line is redacted first. A second call does nothing. */
  installOnDebugPrint(target: Pick<Console, (typeof printers)[number]> = console): void {
    if (installed) return;
    installed = true;
    for (const name of printers) {
      const print = target[name].bind(target);
      target[name] = (...parts: unknown[]) => print(...parts.map(printable));
    }
  },
};

/** Objects are printed as text: a request's headers or an answer's body can hold a token anywhere. */
function printable(part: unknown): unknown {
  if (typeof part === 'string') return LogRedaction.redact(part);
  if (part === null || (typeof part !== 'object' && typeof part !== 'function')) return part;
  return LogRedaction.redact(asText(part));
}

function asText(value: object): string {
  if (value instanceof Error) return value.stack?.includes(value.message) ? value.stack : String(value);
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
