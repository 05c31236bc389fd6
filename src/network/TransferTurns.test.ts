/*
 * Checks in which order transfers begin, wait, make way and give their turn back. `take` queues
 * work that notes its name in `begun` and stays open until the test calls its entry in `ends`. The
 * helpers then let pending promises run and hand out the names begun since the last look, so each
 * expectation covers one step. Waiting for a transfer before ending it would hang the test.
 */
import { getEventListeners } from 'node:events';
import { beforeEach, expect, it } from 'vitest';
import { type Transfer, TransferTurns } from './TransferTurns.ts';

let turns: TransferTurns;
let begun: string[];
let ends: Map<string, () => void>;
beforeEach(() => {
  // A new one each time, as the shared `instance` would carry running turns from one test into the
  // next.
  turns = new TransferTurns();
  begun = [];
  ends = new Map();
});

/** "up long 1" goes up and is long. */
function take(name: string, signal?: AbortSignal) {
  // Only the first two words count; a number after them merely keeps the names apart.
  const [way, size] = name.split(' ') as [Transfer['way'], Transfer['size']];
  return turns.take({ way, size }, signal, () => {
    begun.push(name);
    return new Promise<string>((resolve) => ends.set(name, () => resolve(name)));
  });
}
/**
 * A timer fires after all promise callbacks that are already queued, and a turn passes on through
 * several of them.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

async function begunAfter(...names: string[]): Promise<string[]> {
  for (const name of names) void take(name);
  await settled();
  // Emptying the list makes the next call report only what begins after this one.
  return begun.splice(0);
}

async function begunWhenEnds(name: string): Promise<string[]> {
  ends.get(name)?.();
  await settled();
  return begun.splice(0);
}

it('lets three go at a time, and two small ones beside them', async () => {
  const pictures = [1, 2, 3, 4, 5].map((one) => `up medium ${one}`);
  expect(await begunAfter(...pictures)).toEqual(pictures.slice(0, 3));
  expect(await begunAfter('down small 1', 'down small 2', 'down small 3')).toEqual([
    'down small 1',
    'down small 2',
  ]);
  // Each kind refills its own places: a medium that ends lets in the fourth picture, a small one
  // the third small.
  expect(await begunWhenEnds('up medium 2')).toEqual(['up medium 4']);
  expect(await begunWhenEnds('down small 1')).toEqual(['down small 3']);
});

it('lets what somebody looks for go before what is sent', async () => {
  await begunAfter('up medium 1', 'up medium 2', 'up medium 3', 'up medium 4', 'down medium');
  // "up medium 4" has waited longer, but what comes down ranks before what goes up.
  expect(await begunWhenEnds('up medium 1')).toEqual(['down medium']);
  expect(await begunWhenEnds('down medium')).toEqual(['up medium 4']);
});

it('keeps a turn from videos and files, and another from those that are sent', async () => {
  // "up long 2" finds a long one going up already, and "down long 2" finds two long ones running.
  // Two of three turns are taken, which leaves the third to the medium one below.
  expect(await begunAfter('up long 1', 'up long 2', 'down long 1', 'down long 2')).toEqual([
    'up long 1',
    'down long 1',
  ]);
  expect(await begunAfter('up medium')).toEqual(['up medium']);
  expect(await begunWhenEnds('up long 1')).toEqual(['down long 2']);
  expect(await begunWhenEnds('down long 1')).toEqual(['up long 2']);
});

it('lets what somebody opens go before what nobody waits for, which begins anew', async () => {
  const watched = new Set<string>();
  const open = (name: string) => {
    watched.clear();
    watched.add(name);
    // `canWait` is asked anew each time, so opening another name turns the earlier ones into
    // transfers that can wait.
    const transfer = { way: 'down', size: 'long', canWait: () => !watched.has(name) } as const;
    return turns.take(transfer, undefined, (makesWay) => {
      begun.push(name);
      return new Promise<string>((resolve, reject) => {
        ends.set(name, () => resolve(name));
        // The rejection after this abort never reaches the caller: `take` queues the work again.
        makesWay.addEventListener('abort', reject);
      });
    });
  };
  void open('first');
  const second = open('second');
  await settled();
  const third = open('third');
  await settled();
  // Both running ones can wait when "third" comes, and "second" gives way because it began last.
  expect(begun.splice(0)).toEqual(['first', 'second', 'third']);
  expect(await begunWhenEnds('third')).toEqual(['second']);
  // The work ran twice, and the second run has put its own end into `ends`.
  ends.get('second')?.();
  expect([await second, await third]).toEqual(['second', 'third']);
});

it('keeps what was finished all the same when it was asked to make way', async () => {
  let times = 0;
  const later = () =>
    turns.take({ way: 'down', size: 'long', canWait: () => true }, undefined, async (makesWay) => {
      times += 1;
      // Ends well on the request to make way instead of failing, so its result counts and the work
      // isn't repeated.
      await new Promise((resolve) => makesWay.addEventListener('abort', resolve));
      return 'handed over';
    });
  const both = [later(), later()];
  await settled();
  await begunAfter('down long');
  // Only the one that began last is asked; the other stays pending, which is why this is a race.
  expect(await Promise.race(both)).toBe('handed over');
  expect(times).toBe(2);
});

it('stops one that waits at once, and one that fails gives its turn back', async () => {
  const stop = new AbortController();
  await begunAfter('up medium 1', 'up medium 2');
  const failing = turns.take({ way: 'up', size: 'medium' }, stop.signal, () =>
    Promise.reject(new Error('cut')),
  );
  // Three are running, so this waits until the failing one gives its turn back.
  const waiting = take('up medium 3', stop.signal);
  await expect(failing).rejects.toThrow('cut');
  await settled();
  const next = take('up medium 4', stop.signal);
  // Nothing of those that have begun.
  expect(getEventListeners(stop.signal, 'abort')).toHaveLength(1);
  stop.abort();
  // "up medium 4" was in line when the signal stopped it, "up medium 5" comes with a signal
  // already stopped. Neither begins.
  expect([await next, await take('up medium 5', stop.signal)]).toEqual([null, null]);
  // It began before the stop and runs on, as the signal only reaches those in line. The name was
  // noted back then, and its end lets nobody else begin.
  expect(await begunWhenEnds('up medium 3')).toEqual(['up medium 3']);
  expect(await waiting).toBe('up medium 3');
});
