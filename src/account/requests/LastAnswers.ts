import { ScreenCache } from '../../storage/ScreenCache.ts';
import { perVisit } from '../visit/perVisit.ts';

interface Heard {
  readonly text: string;
  readonly answer: unknown;
}

const mostPaths = 20;

/**
 * A poll mostly hears what it heard before. The same text then gives the very same objects, so that `readOnce` and the
 * screens have nothing to do. Nobody is told that it is the same: it is still the answer for whoever has changed
 * something meanwhile.
 */
export class LastAnswers {
  static readonly of = perVisit(() => new LastAnswers());

  private readonly heard = new ScreenCache<Heard>(mostPaths, Number.POSITIVE_INFINITY);

  read(path: string, text: string): unknown {
    const before = this.heard.read(path);
    const answer = before?.text === text ? before.answer : jsonOrText(text);
    this.heard.write(path, { text, answer });
    return answer;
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
