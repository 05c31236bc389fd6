import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';
import { versionToRead } from '../../host/versionToRead.ts';
import { AppEndpointRegistry } from '../../network/AppEndpointRegistry.ts';
import { Cli001SensitiveDataGuard } from '../../network/Cli001SensitiveDataGuard.ts';
import { shortHash } from '../shortHash.ts';

export interface HowItHappened {
  fatal: boolean;
  /** A short snake_case word for the place that caught it. */
  source: string;
  context?: string | undefined;
  library?: string;
}

/** An error as fingerprints and counts: none of its words. Errors with one `bucketKey` are the same incident. */
export function describeIncident(error: unknown, { fatal, source, context, library }: HowItHappened) {
  const typeAndText = `${error instanceof Error ? error.name : typeof error}|${textOf(error)}`;
  const stack = stackOf(error);
  const payload = {
    schema_version: 'client_error_report_v1',
    captured_at: new Date().toISOString(),
    report_type: 'client_error',
    severity: fatal ? 'fatal' : 'error',
    source: Cli001SensitiveDataGuard.sanitizeClassificationToken(source, 'unknown', 48),
    error_class: classOf(error),
    error_fingerprint: shortHash(`${typeAndText}|${stack}`),
    stack_fingerprint: shortHash(stack),
    stack_frame_count: Math.min(stack.split('\n').filter((line) => line.trim()).length, 100),
    endpoint_profile: AppEndpointRegistry.resolveCurrent().name,
    platform: ClientPlatform.customerPlatform,
    app_version: versionToRead,
    ...(context !== undefined && { context_code: shortHash(context) }),
    ...(library !== undefined && { library_code: shortHash(library) }),
  };
  const bucketKey = [payload.source, payload.error_class, shortHash(typeAndText), payload.severity].join('|');
  return { payload, bucketKey };
}

/** Anything can be thrown, also what has no text. */
function textOf(error: unknown): string {
  try {
    return String(error);
  } catch {
    return '';
  }
}

/**
 * Some browsers write the message above the frames. It is left out, so that a place has one fingerprint. A frame
 * reads "at name (place)" in those, and "name@place" in the others.
 */
function stackOf(error: unknown): string {
  const lines = error instanceof Error ? (error.stack ?? '').split('\n') : [];
  return lines.filter((line) => /^\s+at |@\S+:\d+:\d+$/.test(line)).join('\n');
}

function classOf(error: unknown): string {
  if (!(error instanceof Error)) return 'unhandled_exception';
  if (error.name === 'TimeoutError') return 'timeout';
  if (error instanceof SyntaxError || error instanceof URIError || error.name === 'SyntaxError')
    return 'format';
  if (error.name.endsWith('StateError')) return 'state';
  if (error instanceof RangeError || error.name === 'IndexSizeError') return 'argument';
  // React's own errors have no type: they are known by their number.
  return error.message.startsWith('Minified React error') ? 'react' : 'unhandled_exception';
}
