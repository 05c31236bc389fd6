/*
 * Sets up sample tests for the gallery and shows the longer test screens with them. The samples
 * are made once, with top-level await, when the module loads, so the examples share their state:
 * closing the list in one view leaves it closed for the next.
 */
import { Button } from '../../ui/controls/Button.tsx';
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import { ranAt, testsAfter, testsWhile } from './HeadsetTests.fixture.ts';
import { HowManyDialog } from './HowManyDialog.tsx';
import { MoreTests } from './MoreTests.tsx';
import { RunningTestCard } from './RunningTestCard.tsx';

const column = { display: 'grid', gap: 8, padding: 8 } as const;

/**
 * Five talks started and five stopped account for all ten presses.
 */
const perfect = { marked: 10, arrived: 10, outcomes: { talk_started: 5, talk_stopped: 5 } };
/**
 * The two runs of single10 give its row a history. The newer one has 12 presses marked but 10
 * arrived, so it shows a result with losses.
 */
const tests = await testsAfter(
  ranAt(31, 'single10', { ...perfect, marked: 12, floor_refused: 1, median_decide_ms: 12 }),
  ranAt(20, 'single10', perfect),
  ranAt(12, 'talk5', perfect),
  ranAt(9, 'double3', { marked: 3 }),
  ranAt(5, 'free', {}),
);
tests.areShown.next(true);
// Picks which result the card shows. The map gives undefined for a missing id, while lastRun uses
// null.
tests.lastRun = tests.latest.get('single10') ?? null;

/**
 * Has presses with a good, a failed and an ignored look in one list.
 */
const missed = await testsWhile(
  'single10',
  'talk_started',
  'talk_stopped',
  'not_acted',
  'ignored_off_channel',
);
/**
 * The second outcome is deliberately not one of the known words.
 */
const offChannel = await testsWhile('offChannel5', 'ignored_off_channel', 'something new');

export const page: GalleryPage = {
  title: 'Longer headset tests',
  about: 'The headset check has them for support. Each asks for presses, and then how many there were.',
  examples: {
    MoreTests: () => (
      <div style={column}>
        <RunningTestCard tests={tests} />
        <MoreTests tests={tests} isQuickTestBusy={false} />
      </div>
    ),
    RunningTestCard: () => (
      <div style={column}>
        <RunningTestCard tests={missed} />
        <RunningTestCard tests={offChannel} />
      </div>
    ),
    HowManyDialog: () => (
      <Button kind="outlined" onClick={() => HowManyDialog.ask(HeadsetTest.byId('single10'), 9)}>
        Ask for the presses
      </Button>
    ),
  },
};
