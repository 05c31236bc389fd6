/*
 * Plays three windows in one process and checks how the lead passes between them.
 */
import { expect, it, vi } from 'vitest';

async function newWindow() {
  // A fresh copy of the module has a lead of its own, as a real window would. The copies share
  // nothing but the browser's lock.
  vi.resetModules();
  return (await import('./whileLeading.ts')).whileLeading;
}

it('lets one window work at a time, and the next one that still wants to when it ends', async () => {
  const [first, second, third] = [await newWindow(), await newWindow(), await newWindow()];
  const working = new Set<string>();
  const work = (name: string) => () => {
    working.add(name);
    return () => void working.delete(name);
  };
  const rings = first(work('first rings'));
  const givesUp = second(work('second rings'));
  const waits = third(work('third rings'));
  await expect.poll(() => [...working]).toEqual(['first rings']);

  const speaks = first(work('first speaks'));
  // The second window is still queued, so this withdraws its request and leaves the third as next
  // in line.
  givesUp.unsubscribe();
  rings.unsubscribe();
  // The first window keeps the lead as long as one of its subscriptions is left: ending the ring
  // does not hand it on.
  expect([...working]).toEqual(['first speaks']);
  speaks.unsubscribe();
  await expect.poll(() => [...working]).toEqual(['third rings']);
  waits.unsubscribe();
});
