/*
 * Lays out the states of the quick headset test card as gallery examples, with no real test behind
 * them. Small builders stack on each other: card fills in every prop, running adds a test to it,
 * and learning and settled narrow that down to one stage. Each takes only what differs from the
 * defaults, so an example names just what it is about. The callbacks do no work beyond showing a
 * message.
 */
import { Counter } from '../../../Counter.ts';
import { type RowCounts, RowsDelivery } from '../../../diagnostics/RowsDelivery.ts';
import type { GalleryPage } from '../../../ui/gallery/GalleryPage.ts';
import { AppNotifications } from '../../../ui/toasts/AppNotifications.ts';
import { HeadsetGestureMap } from '../records/HeadsetGestureMap.ts';
import { learned, resultOf, stepOf, tryOf, usualMap } from './aQuickTest.fixture.ts';
import type { ShownLearner } from './Learning.tsx';
import { QuickHeadsetTestCard, type QuickHeadsetTestCardProps } from './QuickHeadsetTestCard.tsx';
import type { ShownTest } from './Running.tsx';

/**
 * The first call fixes the words and the second, made by the press, shows them. A press on the
 * page thus tells which callback fired.
 */
const says = (what: string) => () => AppNotifications.instance.info(what);

/**
 * The overrides are spread last and win over the defaults. The copy callback is worked out from
 * the finished result, so the copy button appears with a result without each example asking for
 * it.
 */
const card = (more: Partial<QuickHeadsetTestCardProps>) => () => (
  <QuickHeadsetTestCard
    onCopyReport={more.finishedResult ? says('Copies the report') : null}
    runningTest={null}
    finishedResult={null}
    lastStored={null}
    lastStoredAt={null}
    onChannel
    channelName="Dispatch North"
    sessionCode={null}
    starting={false}
    sessionWhy={null}
    finishedSession={null}
    isSaved
    delivery={null}
    onStart={says('Starts')}
    onStop={says('Stops')}
    onGoToChannel={says('Goes to the talk screen')}
    onClose={says('Closes')}
    {...more}
  />
);

/**
 * A learner without a step. It goes unread while learning is false, and would show the empty stage
 * if learning were true.
 */
const nobody: ShownLearner = { step: null, done: [], betweenSteps: false, next: says('Goes on') };
/**
 * Without overrides this is neither learning nor at a step, which is the empty stage between the
 * two. The counter is never raised here, so an example does not move on. The numbers stay at 3 of
 * 10 whatever the step.
 */
const running = (more: Partial<ShownTest>) =>
  card({
    runningTest: {
      changes: new Counter(),
      learner: nobody,
      learning: false,
      current: null,
      settling: false,
      heard: false,
      shownNumber: 3,
      shownTotal: 10,
      ...more,
    },
  });
/**
 * The partial learner is merged into nobody first, because the spread in running replaces the
 * learner as a whole and would lose the fields an example leaves out.
 */
const learning = (more: Partial<ShownLearner>) =>
  running({ learning: true, learner: { ...nobody, ...more } });
const settled = (...step: Parameters<typeof stepOf>) => running({ settling: true, current: stepOf(...step) });

/**
 * Kept as shared objects because Learning looks for the current step in done by identity. "Learned
 * a gesture" has two in both places and counts 2 of 3; an equal copy would not be found and would
 * count 3.
 */
const [one, two] = [learned('one', 'tap'), learned('two', 'doubleTap')];
/**
 * Shared for the same reason: with all three done, a copy of this step would read 4 of 3.
 */
const silent = learned('hold', 'nothing');

/**
 * The total stays at 80 unless overridden, so the other counts of an example have to add up to it,
 * as 68 stored and 12 waiting do.
 */
const delivery = (counts: Partial<RowCounts>, why: string | null = null) =>
  new RowsDelivery(
    { total: 80, stored: 0, waiting: 0, lost: 0, localOnly: 0, unknown: 0, ...counts },
    false,
    '4711',
    why,
  );

/**
 * The examples follow the course of a test: before it, learning, the steps, how steps settled, and
 * the results. Months count from zero in Date, so the last run under Ready was on 5 March at 09:05
 * local time.
 */
export const page: GalleryPage = {
  title: 'Quick headset test',
  about: 'The quick headset test before, while and after it runs.',
  examples: {
    Ready: card({ lastStored: resultOf(), lastStoredAt: new Date(2026, 2, 5, 9, 5) }),
    'Ready, while support watches': card({ sessionCode: '4711' }),
    Starting: card({ starting: true }),
    'Not on a channel': card({ onChannel: false }),
    'Learning one tap': learning({ step: learned('one', 'nothing') }),
    'Learning two taps, heard': learning({ step: two, done: [one] }),
    'Learning a hold': learning({ step: silent, done: [one, two] }),
    'Learned a gesture': learning({ step: two, done: [one, two], betweenSteps: true }),
    'Nothing reached the app': learning({ step: silent, done: [one, two, silent], betweenSteps: true }),
    'Between learning and the steps': running({}),
    'A tap': running({ current: stepOf('tap') }),
    'A tap, heard': running({ current: stepOf('tap'), heard: true }),
    'A practice SOS': running({ current: stepOf('double_tap') }),
    'A practice SOS, once more': running({
      current: stepOf('double_tap', 'missed', 'nothing', { retry: tryOf('missed', 'nothing') }),
    }),
    'A cancel by a hold': running({ current: stepOf('cancel', null, '', { gesture: 'hold' }) }),
    'A step worked': settled('tap', 'worked'),
    'A step was not heard': settled('double_tap', 'missed', 'nothing'),
    'Something else happened': settled('double_tap', 'wrong', 'talk_started'),
    'The test cancelled the SOS': settled('cancel', 'missed', 'nothing', { safetyCancel: true }),
    'A practice SOS ran out': settled('cancel', 'missed', 'nothing', { practiceWouldSend: true }),
    'Everything worked': card({
      finishedResult: resultOf({ session: '4711' }),
      delivery: delivery({ stored: 80 }),
    }),
    'Some steps did not work': card({
      finishedResult: resultOf({
        stepRows: [
          stepOf('tap', 'missed', 'nothing', { step: 2, retry: tryOf('worked', 'talk_started') }),
          stepOf('double_tap', 'wrong', 'talk_started', { step: 7 }),
          stepOf('cancel', 'missed', 'not_acted', { step: 8, practiceWouldSend: true }),
          stepOf('cancel', 'skipped', '', { step: 0 }),
        ],
        practiceWouldSend: 1,
        safetyCancels: 1,
        sosRanOut: true,
        talkMayBeOn: true,
      }),
      delivery: delivery({ waiting: 12, stored: 68 }, 'http 503'),
    }),
    'Nothing raises an SOS': card({
      finishedResult: resultOf({
        gestureMap: new HeadsetGestureMap([learned('two', 'tap')], null),
        doubleOf: 0,
        cancelOf: 0,
      }),
      sessionWhy: 'network: offline',
    }),
    'Nothing starts talk': card({
      finishedResult: resultOf({
        gestureMap: new HeadsetGestureMap([silent], null),
        stepRows: [],
        singleOf: 0,
        doubleOf: 0,
        cancelOf: 0,
        pressToTalkMs: null,
      }),
    }),
    'Stopped, and off the channel': card({
      finishedResult: resultOf({ end: 'not_on_a_channel', gestureMap: usualMap }),
      onChannel: false,
    }),
  },
};
