// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, expect, it } from 'vitest';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { ModalHost } from '../ui/layout/ModalHost.tsx';
import { MapPoint } from './MapPoint.ts';
import { MapPositions, type MapScope } from './MapPositions.ts';
import { openSheetOf } from './openSheetOf.tsx';

afterEach(cleanup);

// The sheet is opened once and stays open; only the map's positions change below it, and the
// subtitle has to follow.
it('says what a colleague does by now, and nothing once they may no longer be seen', async () => {
  await AccountInTest.start();
  // Fails the test at once if the point can't be read, so the rest never works with null.
  const mei = (now: object) => MapPoint.fromJson({ user_id: 3, name: 'Mei', ...now }) ?? expect.fail();
  const map = {
    positions: new BehaviorSubject(MapPositions.empty),
    scope: new BehaviorSubject<MapScope>('channel'),
  };
  // Scopes that are not named become empty. `act` lets the sheet redraw before its text is read.
  const says = (words: string, where: Partial<MapPositions>) => {
    act(() => map.positions.next({ ...MapPositions.empty, ...where }));
    expect(screen.getByRole('heading', { name: 'Mei' }).nextSibling?.textContent).toBe(words);
  };
  render(<ModalHost />);
  void openSheetOf(mei({ online: true, ago: '9 minutes ago' }), map);
  await screen.findByRole('heading', { name: 'Mei' });
  says('SOS · just now', { channel: [mei({ sos: true, ago: 'just now' })] });
  // The map's scope is still the channel, where she no longer stands, so she has to be found
  // through the team.
  says('Online', { team: [mei({ online: true })] });
  // She is in no scope now. The element after the heading must remain, but without words.
  says('', {});
});
