/*
 * Runs one scenario twice, with the environment's own `navigator` and with an empty one, which
 * sends `withLock` to its queue within the page.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { withLock } from './withLock.ts';

afterEach(() => vi.unstubAllGlobals());

describe.each([
  ['the locks of the browser', () => {}],
  ['a browser without locks', () => vi.stubGlobal('navigator', {})],
])('withLock with %s', (_name, prepare) => {
  it('runs one piece of work after the other, and lets a failure hold up nobody', async () => {
    prepare();
    const steps: string[] = [];
    const work = (name: string) => async () => {
      steps.push(`${name} begins`);
      await new Promise((resolve) => setTimeout(resolve, 2));
      steps.push(`${name} ends`);
      // It fails after noting its end, so the steps stay complete while `first` rejects.
      if (name === 'first') throw new Error('first failed');
      return name;
    };

    const first = withLock('session', work('first'));
    const second = withLock('session', work('second'));
    const elsewhere = withLock('database', work('elsewhere'));

    await expect(first).rejects.toThrow('first failed');
    expect(await second).toBe('second');
    expect(await elsewhere).toBe('elsewhere');
    // The steps of `elsewhere` are left out, since they may fall between the others.
    expect(steps.filter((step) => !step.startsWith('elsewhere'))).toEqual([
      'first begins',
      'first ends',
      'second begins',
      'second ends',
    ]);
    // Work under another name doesn't wait for `first` to finish.
    expect(steps.indexOf('elsewhere begins')).toBeLessThan(steps.indexOf('first ends'));
  });
});
