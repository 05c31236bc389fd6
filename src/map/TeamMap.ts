/*
 * Keeps the team map current by asking the server for positions in rounds, and turns the answers
 * into the people shown, a notice and camera moves. Answers go into positions; together with scope
 * and the search text they yield people, which is recomputed whenever one of the three changes.
 * open() starts the rounds but sends no question itself: the first comes from shown(). A failed
 * question leaves the last pins standing and sets only the notice. Camera moves are skipped while
 * camera is null.
 */
import { BehaviorSubject, combineLatest, interval, merge, Subscription, skip } from 'rxjs';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import { ago } from '../host/ago.ts';
import { appCameBack } from '../host/appLifecycle.ts';
import type { PositionFix } from '../host/PositionFix.ts';
import { clockTime } from '../messages/whenItWasSent.ts';
import { NetworkInfo } from '../network/NetworkInfo.ts';
import { OverlappingQuestions } from '../network/OverlappingQuestions.ts';
import type { GazetteerPlace } from '../places/gazetteer/GazetteerPlace.ts';
import type { PlaceGazetteer } from '../places/gazetteer/PlaceGazetteer.ts';
import type { MapCamera } from '../places/map/MapCamera.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { CustomerMapService, MapServerProblem } from './CustomerMapService.ts';
import { MapPoint } from './MapPoint.ts';
import { MapPositions, type MapScope, mapScopes } from './MapPositions.ts';
import { MapSearch } from './MapSearch.ts';
import { OwnPosition } from './OwnPosition.ts';

const pollEvery = 15_000;
/**
 * The wider the kind of place, the further out the camera stays; goToPlace() uses 5 for a kind
 * that isn't listed.
 */
const placeZooms: Readonly<Record<string, number>> = { continent: 3, country: 4.5, province: 5.5, city: 6 };
const personZoom = 7;
const minute = 60_000;

const busyNotice = 'Your server is busy right now. Retrying...';
const failureNotice =
  "Can't reach your account's server. The problem is on the server side, not your phone. Retrying...";

export interface TeamMapServices {
  readonly store: SharedPrefsStorageService;
  readonly gazetteer: PlaceGazetteer;
  readonly shareFix: (fix: PositionFix) => void;
  readonly openSheetOf: (colleague: MapPoint, map: TeamMap) => void;
}

/** Who is on the team map, and where its camera goes. */
export class TeamMap {
  /** The last good answer. Once that is more than a minute ago, its people say since when they stand there. */
  readonly positions = new BehaviorSubject(MapPositions.empty);
  readonly scope = new BehaviorSubject<MapScope>('branch');
  /** Those of the scope whom the search lets through. */
  readonly people = new BehaviorSubject<readonly MapPoint[]>([]);
  /** Why the pins may be old. */
  readonly serverNotice = new BehaviorSubject<string | null>(null);
  readonly search: MapSearch;
  readonly own: OwnPosition;
  /** Null until the map stands. */
  camera: MapCamera | null = null;

  private readonly services: TeamMapServices;
  private readonly service: CustomerMapService;
  private readonly questions = new OverlappingQuestions();
  private running = Subscription.EMPTY;
  /**
   * Counts from construction until the first answer, then from the latest good one; failures leave
   * it alone.
   */
  private answeredAt = Date.now();

  constructor(services: TeamMapServices) {
    const { store, gazetteer, shareFix } = services;
    this.services = services;
    this.service = new CustomerMapService(store);
    this.search = new MapSearch(gazetteer);
    this.own = new OwnPosition({ store, share: shareFix, camera: () => this.camera });
  }

  /** From now on it keeps up, also behind another tab. */
  open(): void {
    // A Subscription can't be used again once it is unsubscribed, so each open() makes a new one.
    // Close the map before opening it again, or the handle to the earlier rounds is lost.
    this.running = new Subscription(() => this.own.close());
    this.running.add(() => this.questions.end());
    // Whom one may no longer see goes at once.
    const rounds = merge(interval(pollEvery), appCameBack, AppPermissions.changes.pipe(skip(1)));
    this.running.add(
      rounds.subscribe(() => {
        // With rounds every 15 seconds and answers failing, an age of 60 seconds is not yet
        // enough, so the first mark comes at 75. It is set before load(), so old pins are labelled
        // while the new question is still under way.
        if (ago(this.answeredAt) > minute) {
          const since = `as of ${clockTime(new Date(this.answeredAt))}`;
          this.positions.next(MapPositions.knownSince(since, this.positions.value));
        }
        void this.load();
      }),
    );
    this.running.add(
      combineLatest([this.positions, this.scope, this.search.text]).subscribe(([positions, scope, text]) =>
        this.people.next(named(positions[scope], text)),
      ),
    );
    void this.own.open();
    void this.services.gazetteer.ensureLoaded();
  }

  close(): void {
    this.running.unsubscribe();
  }

  /** At first, and each time that the person comes back to its tab. */
  shown(): Promise<void> {
    this.own.mapIsShown.next();
    // Overrides a scope picked earlier each time the person returns while on a channel; load()
    // corrects it if the channel isn't allowed.
    if (this.service.isOnAChannel) this.scope.next('channel');
    return this.load();
  }

  goToPlace({ la, lo, k }: GazetteerPlace): void {
    // Comes before the move, so that following the own position doesn't pull the camera straight
    // back.
    this.own.looksElsewhere();
    this.camera?.move({ latitude: la, longitude: lo }, placeZooms[k] ?? 5);
    this.search.close();
  }

  goToPerson(person: MapPoint): void {
    const { camera, own } = this;
    own.looksElsewhere();
    // Never zooms out: from 5 it goes to 7, while 15 stays 15.
    camera?.move(MapPoint.spot(person), Math.max(camera.zoom, personZoom));
    if (!person.mine && person.userId > 0) this.services.openSheetOf(person, this);
  }

  fitScopePeople(): void {
    this.own.looksElsewhere();
    const fix = this.own.fix.value;
    // The own fix counts as a spot too, so an empty list can still move the camera. No spot gives
    // a toast, one gets zoom 6, and several are fitted or, where that fails, the first is shown at
    // zoom 5.
    const spots = [...this.people.value.map(MapPoint.spot), ...(fix ? [fix] : [])];
    const [first] = spots;
    if (!first) AppNotifications.instance.info('No one is on the map in this list yet.');
    else if (spots.length === 1) this.camera?.move(first, 6);
    else if (!this.camera?.fit(spots, { padding: 70, maxZoom: personZoom })) this.camera?.move(first, 5);
  }

  /** One doesn't wait for another: a server that is slow once must not hold up an SOS. */
  private async load(): Promise<void> {
    try {
      const positions = await this.questions.ask((signal) => this.service.positions(signal));
      // Nothing comes back for a question that a newer answer has overtaken, and the state must
      // then stay as it is.
      if (!positions) return;
      const allowed = MapPositions.allowedScopes(positions);
      this.answeredAt = Date.now();
      this.positions.next(positions);
      this.serverNotice.next(null);
      // Runs after the new positions are out, so the fallback scope reads from this answer. The
      // last allowed scope is the widest: with channel and team left, 'branch' becomes 'team'.
      if (!allowed.includes(this.scope.value)) this.scope.next(allowed.at(-1) ?? 'branch');
    } catch (error) {
      if (!(error instanceof MapServerProblem)) return;
      this.serverNotice.next(this.noticeOf(error));
    }
  }

  private noticeOf({ why }: MapServerProblem): string | null {
    if (why === 'busy') return busyNotice;
    // Looks at all scopes, not just the chosen one: a server without a map is passed over in
    // silence only if no pins are left that could be old.
    const hasPeople = mapScopes.some((scope) => this.positions.value[scope].length > 0);
    return why === 'noMap' && !hasPeople ? null : whyNoAnswerCame();
  }
}

const whyNoAnswerCame = (): string =>
  NetworkInfo.isConnected() ? failureNotice : NoticeWords.text('notice.offline');

function named(people: readonly MapPoint[], text: string): readonly MapPoint[] {
  const wanted = text.trim().toLowerCase();
  return wanted ? people.filter(({ name }) => name.toLowerCase().includes(wanted)) : people;
}
