import { filter, map, Observable, takeWhile } from 'rxjs';
import { ago } from './ago.ts';
import { appLifecycle } from './appLifecycle.ts';
import { browserPermission } from './browserPermission.ts';
import { permissionsChannel } from './channels/permissionsChannel.ts';
import { OwnPlace } from './OwnPlace.ts';
import { PositionFix } from './PositionFix.ts';
import { whileInFront } from './whileInFront.ts';

/**
 * `refused`: the app may not, or not yet. `notFound`: the device finds no place just now, and may a moment later.
 * Whether location is switched off, no reading tells: `permissionsChannel` does.
 */
export type WhyNoPosition = 'refused' | 'notFound';

export type PositionReading =
  | { readonly fix: PositionFix; readonly why?: undefined }
  | { readonly fix: null; readonly why: WhyNoPosition };

export interface PositionWish {
  /** Only `high` switches the satellite receiver on. */
  readonly accuracy: 'low' | 'medium' | 'high';
  /** In milliseconds, the time that the person takes over a question included. */
  readonly timeout?: number;
  /** Whether the person may be asked for their permission. Unless this says so, nobody is. */
  readonly mayAsk?: boolean;
}

/**
 * Where the device is now, or why that is unknown. Never fails, and never takes longer than it was given. Where it finds
 * only something worse than what is known, it is where it was found before: `fix.at` says when.
 */
export function readPosition({
  accuracy,
  timeout = 15_000,
  mayAsk = false,
}: PositionWish): Promise<PositionReading> {
  return within(timeout, async (isOver) => {
    if (!(await (mayAsk ? askToReadPosition() : isAllowed()))) return none('refused');
    if (isOver()) return none('notFound');
    const search = locate({ enableHighAccuracy: accuracy === 'high', timeout });
    return orWatchedFix(search, accuracy === 'high' ? timeout / 3 : 500);
  });
}

/** The latest fix of each running watch as it came, the newest last. */
const watched = new Map<number, PositionFix>();

/** A watch tells when the device moves, or is lost. Until then it is where it was. */
function watchedFix(): PositionFix | undefined {
  const fix = [...watched.values()].at(-1);
  return fix && { ...fix, at: new Date() };
}

/** Beside a watch, a browser answers only with a new position, and a device that lies still has none. */
function orWatchedFix(search: Promise<PositionReading>, after: number): Promise<PositionReading> {
  if (watched.size === 0) return search;
  return new Promise((answer) => {
    const timer = setTimeout(() => {
      const fix = watchedFix();
      if (fix) answer({ fix: OwnPlace.after(fix) });
    }, after);
    void search.then(answer).finally(() => clearTimeout(timer));
  });
}

interface WatchWish extends Omit<PositionWish, 'timeout'> {
  /** Also while the app is away, for whoever is looked for. */
  readonly alsoInAPocket?: boolean;
}

/**
 * Where the device is after each position that it finds, or why it finds none, until it is unsubscribed. Only a refusal
 * ends it: after any other failure the next position may follow. Unsubscribed while the person is being asked, it starts
 * nothing.
 */
export function watchPosition({ alsoInAPocket = false, ...wish }: WatchWish): Observable<PositionReading> {
  const positions = watchFromNowOn(wish);
  return (alsoInAPocket ? positions : whileInFront(positions)).pipe(
    takeWhile(({ why }) => why !== 'refused', true),
  );
}

function watchFromNowOn({ accuracy, mayAsk = false }: WatchWish): Observable<PositionReading> {
  return new Observable((watcher) => {
    const watch = async () => {
      const may = await (mayAsk ? askToReadPosition() : isAllowed());
      if (watcher.closed) return;
      if (!may) return watcher.next(none('refused'));
      const tell = (reading: PositionReading) => {
        watched.delete(id);
        if (reading.fix && appLifecycle.value === 'resumed') watched.set(id, reading.fix);
        watcher.next(reading.fix ? { fix: OwnPlace.after(reading.fix) } : reading);
      };
      const id = navigator.geolocation.watchPosition(
        (position) => tell({ fix: newFixOf(position) }),
        (error) => tell(none(whyFailed(error))),
        { enableHighAccuracy: accuracy === 'high' },
      );
      watcher.add(() => {
        watched.delete(id);
        navigator.geolocation.clearWatch(id);
      });
      // In a hidden tab a watch hears nothing. What it heard before may be hours old when the app comes back.
      watcher.add(appLifecycle.subscribe((now) => now !== 'resumed' && watched.delete(id)));
      // Beside another watch, or right after a reading, this one would hear nothing until the device moves.
      const known = watchedFix() ?? (await foundLast()).fix;
      const isFromJustNow = known && ago(known.at) <= 10_000;
      if (isFromJustNow && !watched.has(id) && !watcher.closed) tell({ fix: known });
    };
    watch().catch(() => watcher.next(none('notFound')));
  });
}

/** The same, for whoever waits until there is one. */
export const watchPlace = (wish: WatchWish): Observable<PositionFix> =>
  watchPosition(wish).pipe(
    map(({ fix }) => fix),
    filter((fix) => fix !== null),
  );

/** Until the place is exact and new: the first is often a mast's, kilometres off, or the one from before. */
export const searchPosition = (where?: Pick<WatchWish, 'alsoInAPocket'>): Observable<PositionFix> =>
  watchPlace({ accuracy: 'high', ...where }).pipe(takeWhile((fix) => !PositionFix.isSure(fix), true));

/** Where the device was found last, however long ago. Asks nobody and starts no search. */
export async function lastKnownPosition({ timeout = 600 } = {}): Promise<PositionFix | null> {
  const { fix, why } = await within(timeout, async () =>
    (await isAllowed()) ? foundLast() : none('refused'),
  );
  if (why === 'refused') return null;
  return OwnPlace.now.value ?? (fix && OwnPlace.after(fix));
}

/** Whether the position may be read, once the person has answered. That takes as long as they like. */
export async function askToReadPosition(): Promise<boolean> {
  if (await isAllowed()) return true;
  if ((await permissionsChannel.request('location')) === undefined) {
    const permission = await browserPermission('geolocation', { afresh: true });
    if (!permission) return false;
    // A browser asks when a page wants a position, but the position itself may take long.
    await new Promise<unknown>((answered) => {
      permission.onchange = answered;
      void locate({ timeout: 15_000 }).then(answered);
    });
  }
  return isAllowed({ afresh: true });
}

async function isAllowed(how?: { afresh: boolean }): Promise<boolean> {
  const status =
    (await permissionsChannel.status('location')) ?? (await browserPermission('geolocation', how))?.state;
  return status === 'granted' || status === 'limited';
}

/** The browser's own timer stands still while it asks for permission, and while the page is out of sight. */
function within(
  timeout: number,
  read: (isOver: () => boolean) => Promise<PositionReading>,
): Promise<PositionReading> {
  return new Promise((answer) => {
    let isOver = false;
    const timer = setTimeout(() => {
      isOver = true;
      answer(none('notFound'));
    }, timeout);
    void read(() => isOver)
      .then(answer)
      .finally(() => clearTimeout(timer));
  });
}

const whyFailed = ({ code }: GeolocationPositionError): WhyNoPosition =>
  code === 1 ? 'refused' : 'notFound';

/** As the browser has it, also from before the page was opened. */
const foundLast = () => ask({ maximumAge: Number.POSITIVE_INFINITY, timeout: 0 }, fixOf);

const locate = (options: PositionOptions) => ask(options, (position) => OwnPlace.after(newFixOf(position)));

function ask(
  options: PositionOptions,
  read: (position: GeolocationPosition) => PositionFix,
): Promise<PositionReading> {
  return new Promise<PositionReading>((answer) => {
    navigator.geolocation.getCurrentPosition(
      (position) => answer({ fix: read(position) }),
      (error) => answer(none(whyFailed(error))),
      options,
    );
  }).catch(() => none('notFound'));
}

/**
 * It has just been found, whatever time it bears: satellites have a clock of their own, and the position of a device that
 * lies still may bear the time at which it came there.
 */
const newFixOf = (position: GeolocationPosition): PositionFix => ({ ...fixOf(position), at: new Date() });

function fixOf({ coords, timestamp }: GeolocationPosition): PositionFix {
  return {
    latitude: coords.latitude,
    longitude: coords.longitude,
    accuracyMetres: coords.accuracy,
    altitudeMetres: coords.altitude,
    metresPerSecond: coords.speed,
    // Not a number for a device that stands still.
    heading: Number.isFinite(coords.heading) ? coords.heading : null,
    at: new Date(timestamp),
  };
}

const none = (why: WhyNoPosition): PositionReading => ({ fix: null, why });
