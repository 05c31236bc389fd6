/*
 * Runs polls on a fake clock and compares the seconds at which their rounds start. Time moves only
 * when a test advances it, and the async form of advancing also lets promises settle, without
 * which a finished round would never schedule the next. The cases cover the pause between rounds,
 * failures, and stopping or restarting around a running round.
 */
import { Subscription } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SteadyPoll, type SteadyPollOptions } from './SteadyPoll.ts';

// Starting at 0 makes `Date.now() / 1000` the seconds since the test began.
beforeEach(() => vi.useFakeTimers({ now: 0 }));
afterEach(() => vi.useRealTimers());

/** Notes the second at which each round starts. */
function pollThatTakes(seconds: number, options: Partial<SteadyPollOptions> = {}) {
  const starts: number[] = [];
  const round = () => {
    starts.push(Date.now() / 1000);
    return new Promise((resolve) => setTimeout(resolve, seconds * 1000));
  };
  return { poll: new SteadyPoll({ every: 3000, atStart: true, round, ...options }), starts };
}

describe('SteadyPoll', () => {
  it('ends with its owner, and does not start for one that is over', async () => {
    const { poll, starts } = pollThatTakes(1);
    const owner = new Subscription();
    poll.startFor(owner);
    await vi.advanceTimersByTimeAsync(6_000);
    owner.unsubscribe();
    // A closed `Subscription` runs an added teardown at once, so the owner is known to be over
    // before `start` would be called.
    poll.startFor(owner);
    await vi.advanceTimersByTimeAsync(20_000);
    // One second of work and three of pause put the second round at 4; the third would be due at
    // 8, after the owner ended at 6.
    expect(starts).toEqual([0, 4]);
  });

  it('waits after the end of a round, so that a slow one is never overtaken', async () => {
    const { poll, starts } = pollThatTakes(7);
    poll.start();
    poll.start();
    await vi.advanceTimersByTimeAsync(25_000);
    // Seven seconds of work and three of pause make ten. The second `start` changes nothing, or
    // starts would come in pairs.
    expect(starts).toEqual([0, 10, 20]);
  });

  it('goes on after a failed round, and after a gate that fails or says no', async () => {
    // Asked at 3, 6, 9 and 12 seconds: no, a failure, then twice yes. Hence no round up to 8.999
    // and two by 12, though the first of them is rejected.
    const answers = [false, new Error('gate'), true, true];
    const onlyWhen = () => {
      const answer = answers.shift();
      if (answer instanceof Error) throw answer;
      return answer ?? false;
    };
    const round = vi.fn(() => Promise.reject(new Error('no network')));
    const { poll } = pollThatTakes(0, { atStart: false, onlyWhen, round });
    poll.start();
    await vi.advanceTimersByTimeAsync(8_999);
    expect(round).toHaveBeenCalledTimes(0);
    await vi.advanceTimersByTimeAsync(3_001);
    expect(round).toHaveBeenCalledTimes(2);
  });

  it('ends with the round that is running, and keeps to one round when started again meanwhile', async () => {
    const { poll, starts } = pollThatTakes(7);
    poll.start();
    await vi.advanceTimersByTimeAsync(1_000);
    poll.stop();
    // The round from second 0 is still busy, so this starts none at once. It only lets that round
    // schedule its successor when it ends at 7, which gives 10.
    poll.start();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(starts).toEqual([0, 10]);

    // The round begun at 10 is running at this point. It ends at 17 and schedules nothing.
    poll.stop();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(starts).toEqual([0, 10]);
  });
});
