import { useEffect } from 'react';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { isWriting } from '../../ui/isWriting.ts';
import { showDialog } from '../../ui/layout/modals.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChannelTuning } from '../ChannelTuning.ts';
import { openSOS } from '../sos/openSOS.ts';
import { ReconnectingPanel } from './ReconnectingPanel.tsx';

/**
 * Says that the channel is lost for as long as it is, and offers an SOS, or to give it up. It never lies over another page: an SOS
 * must stay within reach of the finger that ends it. Whoever looks at another tab or page is told in passing, and so is whoever
 * writes beside the talk button: what they type would get lost under it.
 */
export function ReconnectingDialog({ tuning }: { tuning: Pick<ChannelTuning, 'state' | 'disconnect'> }) {
  const isLookedFor = useValue(getIt.get(SocketBloc).channelLink) === 'reconnecting';
  // Whoever only tries to join has lost none.
  const isLost = useValue(tuning.state).link === 'reconnecting' && isLookedFor;
  const reason = useReason();
  const isInTheirWay = useValue(isWriting);
  const inPassing = useIsInFront() && !isInTheirWay ? null : reason;
  useEffect(() => {
    if (!isLost || !prefs().getBoolValue('connection_warnings', true)) return;
    if (inPassing !== null) return tellInPassing(inPassing);
    let hide: (() => void) | undefined;
    void showDialog(
      (close) => {
        hide = close;
        const disconnect = () => {
          close();
          tuning.disconnect();
        };
        return <ReconnectingPanel reason={<Reason />} onSos={openSOS} onDisconnect={disconnect} />;
      },
      { maxWidth: 340, barrierColor: 'rgb(0 0 0 / 35%)', barrierDismissible: false },
    );
    return () => hide?.();
  }, [isLost, inPassing, tuning]);
  return null;
}

function useReason(): string {
  const isVoiceBlocked = useValue(getIt.get(SocketBloc).voiceWay) === 'blocked';
  return isVoiceBlocked ? t('ptt.noWay') : NoticeWords.text('notice.onChannel.reconnecting');
}

/** Changes by itself, so that the dialog stays as it is under a finger. */
const Reason = () => useReason();

/** Gives what takes the words back. The pages of an SOS are left free. */
function tellInPassing(words: string): (() => void) | undefined {
  if (Pages.top?.startsWith('/sos')) return;
  const dedupeKey = 'channel-lost';
  AppNotifications.instance.warning(words, { dedupeKey });
  return () => AppNotifications.instance.takeBack(dedupeKey);
}
