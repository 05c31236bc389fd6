import { filter, type Observable, skip } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import type { TextKey } from '../../ui/texts/TextKey.ts';
import { sayOutLoud } from '../sayOutLoud.ts';
import type { OwnSos } from './OwnSos.ts';

/** What waits to be said of it is no longer true once they are heard, or it is over by their wish. */
export function sayOfOwnSos(key: TextKey, ownSos: Observable<OwnSos>): Promise<boolean> {
  // Without an account there is none either, and they have still to hear why theirs has ended.
  const isOver = ({ kind }: OwnSos) => kind === 'none' && AccountVisit.current.value !== null;
  const until = ownSos.pipe(
    skip(1),
    filter((sos) => sos.kind === 'live' || isOver(sos)),
  );
  return sayOutLoud(key, { until });
}
