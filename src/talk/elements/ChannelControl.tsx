/*
 * Picks the channel control that fits the tuning state: a notice while the list is empty,
 * otherwise the dial or, in the compact form, the watch's control. Both controls take the same
 * props, so only the component differs, and what the person does in them goes to tuning. Under the
 * full-size dial a note appears while the person is not joined and the network is gone.
 */
import { useEffect, useState } from 'react';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { ChannelListBloc } from '../../channel/bloc/ChannelListBloc.ts';
import { NetworkInfoBloc } from '../../network/NetworkInfoBloc.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import type { ChannelTuning } from '../ChannelTuning.ts';
import { ChannelRadioDial } from '../dial/ChannelRadioDial.tsx';
import { TuningState } from '../tuning/TuningState.ts';
import { ChannelBarNotice } from './ChannelBarNotice.tsx';
import styles from './ChannelControl.module.css';
import { WatchChannelControl } from './WatchChannelControl.tsx';

/** Which channel it is, and the way onto it. */
export function ChannelControl({ tuning, compact = false }: { tuning: ChannelTuning; compact?: boolean }) {
  const now = useValue(tuning.state);
  const { channelJoin } = usePermissions();
  const { channels, isLoading, failure, selectedId, link } = now;
  // Loading and failure count only for an empty list. Channels already there stay usable during a
  // reload or after one that failed.
  if (channels.length === 0) {
    // A list that came back empty without a failure offers no second try.
    const retry = failure ? () => void getIt.get(ChannelListBloc).loadChannelList() : undefined;
    return <ChannelBarNotice loading={isLoading} failure={failure} retry={retry} compact={compact} />;
  }
  const isJoined = TuningState.isJoined(now);
  const Control = compact ? WatchChannelControl : ChannelRadioDial;
  return (
    <>
      <Control
        channels={channels}
        selectedId={selectedId}
        onSwitchTo={(channel) => tuning.switchTo(channel)}
        onPick={(id) => void tuning.pick(id)}
        channelJoined={isJoined}
        busy={link === 'connecting'}
        mayJoinChannels={channelJoin}
        talkAllowed={CustomerFeaturePolicySnapshot.fromPrefs(prefs()).allows('webrtcPtt')}
        onConnect={() => void tuning.connect()}
        onDisconnect={() => tuning.disconnect()}
      />
      {!isJoined && !compact && <AsLastSeen />}
    </>
  );
}

/** The channels are there without a network too. Nobody should take them for today's. */
function AsLastSeen() {
  // Kept in state so that all renders share one bloc, which the effect below closes on unmount.
  const [network] = useState(() => getIt.get(NetworkInfoBloc));
  useEffect(() => () => network.close(), [network]);
  const { isConnected } = useValue(network.state);
  return isConnected ? null : <p className={styles.note}>{t('ptt.channels.asLastSeen')}</p>;
}
