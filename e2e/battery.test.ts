/*
 * Checks how little a page does while there is little to show: it records when the style of a held
 * talk button changes during three seconds, and counts the endless animations that still run once
 * the list of participants covers the chat.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { eventually, openTab } from './steps.ts';
import { practice } from './support.ts';
import { comeOnTheChannel, hold, openParticipants } from './talking.ts';

const here = practice();

it('moves nothing on a covered page, and styles a held button anew only for a new level', async () => {
  const page = await here.newWindow();
  await comeOnTheChannel(page, here.server, 'amara');
  const letGo = await hold(page);
  const core = page.getByTestId('ptt-button-core');
  const changes = await core.evaluateHandle((element) => {
    const seen: number[] = [];
    new MutationObserver(() => seen.push(performance.now())).observe(element, {
      attributeFilter: ['style'],
    });
    return seen;
  });
  await wait(3000);
  // Copied before the button is let go, so that the release adds no change of its own.
  const times = await changes.jsonValue();
  await letGo();
  expect(times.length).toBeGreaterThan(5);
  const [first = 0, last = 0] = [times[0], times.at(-1)];
  // The limit grows with the time observed: 3000 ms between the first and last change allow fewer
  // than 63.
  expect(times.length).toBeLessThan(((last - first) / 1000) * 20 + 3);

  const moving = () =>
    page.evaluate(
      () =>
        document.getAnimations().filter(({ playState, effect }) => {
          const isOn = effect instanceof KeyframeEffect && effect.target?.closest('main, [inert]');
          return isOn && playState === 'running' && effect.getTiming().iterations === Infinity;
        }).length,
    );
  await openTab(page, 'Chat');
  await eventually(moving).toBeGreaterThan(0);
  await openParticipants(page);
  await eventually(moving).toBe(0);
}, 120_000);
