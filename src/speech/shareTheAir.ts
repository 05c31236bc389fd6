import { distinctUntilChanged, map, Subscription } from 'rxjs';
import { readList, readObject, readText } from '../host/readers.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { airKinds } from '../voice/AirKind.ts';
import type { OnTheAir } from '../voice/OnTheAir.ts';
import type { Saying, SpeakingWindows } from './queue/SpeakingWindows.ts';
import { speechKinds, speechLevels } from './SpeechItem.ts';

const elsewhere = 'window#';

const lockOf = (windowId: string) => `corvane_on_the_air_${windowId}`;

/**
 * The window that reads aloud need not be the one whose microphone is open, so each tells the others of its holds,
 * and of what it is saying. Each also keeps a lock: one that is closed in the middle of a sentence says no goodbye,
 * but its lock comes free.
 */
export function shareTheAir(
  air: OnTheAir,
  windows: SpeakingWindows,
  store: SharedPrefsStorageService,
): Subscription {
  const sharing = new Subscription();
  const locks = globalThis.navigator?.locks;
  if (!locks) return sharing;

  const me = crypto.randomUUID();
  const ending = new AbortController();
  sharing.add(() => {
    ending.abort();
    air.releaseEverythingFrom(elsewhere);
    windows.others.next(new Map());
  });

  const ownHolds = () => [...air.held((name) => !name.startsWith(elsewhere))].sort();
  const tell = () => store.tellOtherWindows({ onTheAir: me, holds: ownHolds(), saying: windows.own.value });

  const meet = (other: string) => {
    tell();
    const release = async () => {
      // Should a last word of it arrive late, it is met and released again.
      windows.hasGone(other);
      air.releaseEverythingFrom(`${elsewhere}${other}/`);
    };
    locks.request(lockOf(other), { mode: 'shared', signal: ending.signal }, release).catch(() => {});
  };

  const hear = (word: unknown) => {
    const { onTheAir, holds, saying } = readObject(word) ?? {};
    const other = readText(onTheAir);
    if (other === null) return;
    for (const kind of airKinds) {
      air.hold(`${elsewhere}${other}/${kind}`, readList(holds).includes(kind) ? kind : null);
    }
    const isKnown = windows.others.value.has(other);
    windows.heardFrom(other, readSaying(saying));
    if (!isKnown) meet(other);
  };

  const takePart = () =>
    new Promise<void>((release) => {
      sharing.add(() => release());
      sharing.add(store.toldByOtherWindows.subscribe(hear));
      const ownChanges = air.changes.pipe(
        map(() => ownHolds().join()),
        distinctUntilChanged(),
      );
      sharing.add(ownChanges.subscribe(tell));
      sharing.add(windows.own.subscribe(tell));
    });
  locks.request(lockOf(me), { signal: ending.signal }, takePart).catch(() => {});
  return sharing;
}

function readSaying(value: unknown): Saying | null {
  const json = readObject(value) ?? {};
  const level = speechLevels.find((name) => name === json.level);
  const kind = speechKinds.find((name) => name === json.kind);
  if (!level || !kind || typeof json.order !== 'number') return null;
  return { level, kind, order: json.order, lowersTheVoices: json.lowersTheVoices === true };
}
