/*
 * Drives `ChannelDial` without a screen or a clock. The `glide` given here runs through all its
 * steps at once, so a wheel that is let go of has come to rest when `letGo` returns. `asked` and
 * `ticks` record what the hooks were told, and `answer` settles the question that was asked last.
 */
import { beforeEach, expect, it } from 'vitest';
import { ChannelDial, channelAt, type Glide, shortestDelta } from './ChannelDial.ts';

let asked: number[];
let ticks: number;
let answer: (isSwitched: boolean) => void;
let dial: ChannelDial;
/**
 * `shown` reads this and not the dial's own count, so it has to be changed by hand when `follow`
 * brings another number of channels.
 */
let count = 5;

/** Passes every channel on the way, and is there at once. */
const glide: Glide = (_ms, at, end) => {
  // Small steps make the wheel pass each channel on its way, so that ticks are counted as in a
  // real turn.
  for (let step = 0; step <= 100; step++) at(step / 100);
  end();
  return () => {};
};

const make = (count: number, tuned: number) =>
  new ChannelDial(
    {
      onSwitchTo(index) {
        asked.push(index);
        return new Promise((resolve) => {
          answer = resolve;
        });
      },
      onTick: () => ticks++,
      glide,
    },
    count,
    tuned,
  );
const shown = () => channelAt(dial.state.value.item, count);
/**
 * The dial goes on after its own `await` one microtask later, hence the wait before anything is
 * checked.
 */
const answered = async (isSwitched: boolean) => {
  answer(isSwitched);
  await Promise.resolve();
};

beforeEach(() => {
  asked = [];
  ticks = 0;
  count = 5;
  dial = make(5, 4);
});

it.each([
  [0, 2, 4, 2],
  [2, 0, 4, -2],
  [4, 0, 5, 1],
  [0, 3, 5, -2],
  [0, 1, 1, 1],
])('goes from %i to %i of %3$i by %4$i', (from, to, count, delta) => {
  expect(shortestDelta(from, to, count)).toBe(delta);
});

// From 4, a turn of 1.2 gives 5.2, which is item 5 and channel 0 of 5. The second `letGo` rests on
// channel 1 but asks nothing, as the first question is still open.
it('asks once for the channel on which it comes to rest', async () => {
  dial.turn(1.2);
  expect(shown()).toBe(0);
  dial.letGo();
  dial.turn(1);
  dial.letGo();
  expect([asked, ticks]).toEqual([[0], 2]);
  dial.turn(-1);
  dial.letGo();
  await answered(true);
  dial.letGo();
  expect(asked).toEqual([0]);
});

it('swings back without a sound where the person stays', async () => {
  dial.turn(-1);
  dial.turn(-1);
  dial.letGo();
  expect([asked, ticks, shown()]).toEqual([[2], 2, 2]);
  await answered(false);
  expect([shown(), ticks]).toEqual([4, 2]);
});

// From 4 to 1 of 5 is -3, more than half a ring, so the wheel goes on by 2 to position 6. That is
// channel 1 again, and no tick sounds as nobody turned it.
it('follows a choice that was made elsewhere, but not over an open question', async () => {
  dial.follow(5, 1);
  expect([shown(), dial.position.value, ticks]).toEqual([1, 6, 0]);
  dial.turn(1);
  dial.letGo();
  dial.follow(3, 0);
  expect(shown()).toBe(2);
  await answered(false);
  dial.follow(3, 0);
  count = 3;
  expect(shown()).toBe(0);
});

// A speed of 0.004 runs on by 0.88, from 4 to 4.88, which rounds to item 5 and channel 0. A speed
// of 1 would run on by 220 and is held to 2.5, which rounds to 3.
it('runs on when it is let go of in motion, and never more than half a turn', () => {
  dial.letGo(0.004);
  expect(shown()).toBe(0);
  dial = make(5, 0);
  dial.letGo(1);
  expect(shown()).toBe(3);
});
