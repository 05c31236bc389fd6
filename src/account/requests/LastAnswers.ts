import { Subject } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { ScreenCache } from '../../storage/ScreenCache.ts';
import { perVisit } from '../visit/perVisit.ts';

interface Heard {
  readonly text: string;
  readonly answer: unknown;
}

/** On a line that works, something is answered every few seconds. */
const longestSilence = 6_000;
const mostPaths = 20;
/** The histories of the channel, the team and the branch are asked for by one path, in turn. */
const mostOfAPath = 3;

/**
 * A poll mostly hears what it heard before. The same text then gives the very same objects, so that `readOnce` and the
 * screens have nothing to do. Nobody is told that it is the same: it is still the answer for whoever has changed
 * something meanwhile.
 */
export class LastAnswers {
  static readonly of = perVisit(() => new LastAnswers());

  /** With each answer, how long there was none before it, in milliseconds. */
  static readonly silences = new Subject<number>();

  /** When the last one came, whatever it was about. */
  cameAt = Number.NEGATIVE_INFINITY;

  private readonly heard = new ScreenCache<readonly Heard[]>(mostPaths, Number.POSITIVE_INFINITY);

  get areLate(): boolean {
    return ago(this.cameAt) >= longestSilence;
  }

  oneCame(): void {
    const silence = ago(this.cameAt);
    this.cameAt = Date.now();
    LastAnswers.silences.next(silence);
  }

  read(path: string, text: string): unknown {
    const before = this.heard.read(path) ?? [];
    const heard = before.find((one) => one.text === text) ?? { text, answer: jsonOrText(text) };
    this.heard.write(path, [heard, ...before.filter((one) => one !== heard)].slice(0, mostOfAPath));
    return heard.answer;
  }
}

/** As the HTTP client reads it by itself: what is no JSON stays a text. */
function jsonOrText(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
