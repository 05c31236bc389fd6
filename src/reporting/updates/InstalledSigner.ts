/*
 * Reads the certificate digests of the installed package through the host channel and sorts them
 * into a kind by comparing them with two digests from the build settings. A read shares one
 * promise for the run; what the channel said is cleaned to plain digests first and classified
 * after that. Outside the Android host the channel is not asked.
 */
import { installedSignerChannel } from '../../host/channels/installedSignerChannel.ts';
import { whatItSaid } from '../../host/HostLink.ts';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { readList, readObject } from '../../host/readers.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import { textForm } from '../../network/contractReaders.ts';

/** With which certificate the installed package is signed; only a package signed alike can replace it. */
export type SignerKind = 'direct' | 'play' | 'unknown' | 'notAndroid';

export class InstalledSigner {
  readonly kind: SignerKind;
  readonly current: readonly string[];
  readonly history: readonly string[];

  /**
   * The promise is kept rather than its result, so callers that come while the question is under
   * way share it.
   */
  private static ofThisRun: Promise<InstalledSigner> | undefined;

  constructor(kind: SignerKind, current: readonly string[] = [], history: readonly string[] = []) {
    this.kind = kind;
    this.current = current;
    this.history = history;
  }

  /** Asked until the phone has answered. */
  static read(): Promise<InstalledSigner> {
    InstalledSigner.ofThisRun ??= InstalledSigner.ask();
    return InstalledSigner.ofThisRun;
  }

  private static async ask(): Promise<InstalledSigner> {
    if (!inAndroidHost) return new InstalledSigner('notAndroid');
    const answer = await installedSignerChannel.read();
    // This runs after the await, when read has already stored the promise; cleared any earlier,
    // the field would be filled again. Whoever waits on this promise still gets the unanswered
    // result.
    if (answer.kind === 'noAnswerYet') InstalledSigner.ofThisRun = undefined;
    return InstalledSigner.fromNative(whatItSaid(answer));
  }

  static fromNative(answer: unknown): InstalledSigner {
    const { current, history } = readObject(answer) ?? {};
    if (![current, history].every((list) => Array.isArray(list ?? []))) {
      return new InstalledSigner('unknown');
    }
    const digests = readDigests(current);
    return new InstalledSigner(InstalledSigner.classify(digests), digests, readDigests(history));
  }

  static classify(current: readonly string[]): SignerKind {
    // Two current certificates are unknown even if one of them is a known digest.
    if (current.length !== 1) return 'unknown';
    if (current[0] === buildSettings.directSigningDigest) return 'direct';
    return current[0] === buildSettings.storeSigningDigest ? 'play' : 'unknown';
  }

  /** Which certificate it is, in short, for people. */
  get shortForm(): string {
    const first = this.current[0];
    if (!first) return 'unreadable';
    return first.length > 16 ? `${first.slice(0, 16)}…` : first;
  }

  get reported(): string {
    return this.current.join(',');
  }
}

/** SHA-256 digests as 64 lower-case hexadecimal characters; whatever gives another length is none. */
export function readDigests(value: unknown): string[] {
  // A digest written as 32 pairs with colons has 95 characters, of which 64 remain, so it is
  // accepted.
  return readList(value)
    .map((one) =>
      textForm(one)
        .replace(/[^0-9a-f]/gi, '')
        .toLowerCase(),
    )
    .filter((digest) => digest.length === 64);
}
