// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { firstValueFrom, Subject } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { askTheServer } from '../../account/requests/askTheServer.ts';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { onTheValleyChannel } from '../../calls/onTheValleyChannel.fixture.ts';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import { hostLink } from '../../host/HostLink.ts';
import type { ServerAnswer } from '../../network/ServerAnswer.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { HeadsetCheckPage } from './HeadsetCheckPage.tsx';

vi.mock('../../account/requests/askTheServer.ts');
// The quick test's button is rendered only inside the Android app.
vi.mock('../../host/inAndroidHost.ts', () => ({ inAndroidHost: true }));
// Just turnOf is replaced, as the quick test begins only on `now`; the module's other exports stay
// real.
vi.mock('../../calls/interruptions/turnOf.ts', async (original) => ({
  ...(await original<object>()),
  turnOf: () => 'now',
}));

const debug = LiveDebug.instance;
const asked = () => vi.mocked(askTheServer).mock.calls.map(([path]) => path);

const prefs = await memoryPrefs();
getIt.lazySingleton(SharedPrefsStorageService, () => prefs);

beforeEach(() => {
  vi.spyOn(hostLink, 'call').mockResolvedValue({ kind: 'answered', value: null });
  vi.mocked(askTheServer).mockReset();
  // The quick test also refuses to begin when the person is on no channel.
  OneVoicePath.instance.hooks = onTheValleyChannel;
});
afterEach(() => {
  cleanup();
  // LiveDebug is one shared instance, so a session left in it would reach the next case.
  debug.forget();
  OneVoicePath.instance.hooks = null;
});

// The two buttons decide by different means whether the session is still wanted: the live card by
// its section's ref, which React clears on unmount, the quick test by isBusy, which turns false
// when the page's clean-up calls stop.
it.each(['headset-check-start', 'quick-test-start'])(
  'starts no live session for somebody who has left while %s was at it',
  async (button) => {
    const answer = new Subject<ServerAnswer>();
    vi.mocked(askTheServer).mockImplementation(async (path) =>
      path === '/debug/sessions' ? firstValueFrom(answer) : { kind: 'offline', why: 'network' },
    );
    const page = render(<HeadsetCheckPage />);
    await act(async () => fireEvent.click(screen.getByTestId(button)));
    // A Subject doesn't replay, so the answer must not be sent before the request is waiting for
    // it.
    await vi.waitFor(() => expect(asked()).toContain('/debug/sessions'));
    page.unmount();
    const session = { id: button, status: 'active' };
    answer.next({ kind: 'answered', status: 200, body: { data: { session } }, headers: {} });
    // By now the server has opened the session, so it has to be ended there and not just ignored.
    await vi.waitFor(() => expect(asked()).toContain(`/debug/sessions/${button}/end`));
    expect([debug.streaming, debug.capturing]).toEqual([false, false]);
  },
);
