import { AppPermissions } from '../../account/AppPermissions.ts';
import { CustomerFeaturePolicySnapshot } from '../../account/CustomerFeaturePolicySnapshot.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { useValue } from '../../ui/useValue.ts';
import { type ChannelTuning, TuningState } from '../ChannelTuning.ts';
import { ChannelRadioDial } from '../dial/ChannelRadioDial.tsx';
import { ChannelBarNotice } from './ChannelBarNotice.tsx';
import { WatchChannelControl } from './WatchChannelControl.tsx';

/** Which channel it is, and the way onto it. */
export function ChannelControl({ tuning, compact = false }: { tuning: ChannelTuning; compact?: boolean }) {
  const now = useValue(tuning.state);
  useValue(AppPermissions.changes);
  const { channels, isLoading, failure, selected, link } = now;
  if (channels.length === 0) {
    const retry = failure ? () => void getIt.get('ChannelListBloc').loadChannelList() : undefined;
    return <ChannelBarNotice loading={isLoading} failure={failure} retry={retry} compact={compact} />;
  }
  const Control = compact ? WatchChannelControl : ChannelRadioDial;
  return (
    <Control
      channels={channels}
      selectedName={selected}
      onSwitchTo={(channel) => tuning.switchTo(channel)}
      onPick={(name) => void tuning.pick(name)}
      channelJoined={TuningState.isJoined(now)}
      busy={link === 'connecting'}
      mayJoinChannels={AppPermissions.of(prefs()).channelJoin}
      talkAllowed={CustomerFeaturePolicySnapshot.fromPrefs(prefs()).allows('webrtcPtt')}
      onConnect={() => void tuning.connect()}
      onDisconnect={() => tuning.disconnect()}
    />
  );
}
