/*
 * Lets the user choose whether a Bluetooth headset's own microphone is used. The switch reads its
 * state from the shared audio controller, and its subtitle combines that state with the check
 * result of the connected headset.
 */
import { useEffect, useState } from 'react';
import { startWith, switchMap } from 'rxjs';
import { showHeadsetMicCheck } from '../../headset/micCheck/showHeadsetMicCheck.tsx';
import { audioDevicesChanged } from '../../host/channels/audioDevicesChanged.ts';
import { Card } from '../../ui/controls/Card.tsx';
import { TinySwitchTile } from '../../ui/settingsKit/TinySwitchTile.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { useAudioRoute } from '../../voice/useAudioRoute.ts';

const audio = AudioRouteController.instance;

/** It goes on only with a headset that has passed the check. */
export function HeadsetMicSwitch() {
  // The result is not used: what is drawn below is read from the controller itself.
  useAudioRoute();
  const headset = useBluetoothHeadset();

  // Turning off needs no check. Turning on goes straight through for a headset already checked;
  // otherwise the check opens, and a check that ends without a result or without ok leaves the
  // setting as it was.
  async function turn(isOn: boolean): Promise<void> {
    const isChecked = headset !== null && audio.headsetMicCheckedFor(headset);
    const mayChange = !isOn || isChecked || (await showHeadsetMicCheck())?.ok;
    if (mayChange) await audio.setHeadsetMicForBluetooth(isOn);
  }

  return (
    <Card data-testid="hotkeys-headset-mic">
      <TinySwitchTile
        title={t('hotkeys.headsetMic')}
        subtitle={whatItMeans(headset)}
        value={audio.headsetMicForBluetooth}
        onChange={turn}
      />
    </Card>
  );
}

/**
 * The order matters for a failed check: while the switch is on it reads as unchecked, and only
 * while it is off as failed. Without a headset only on or off is told.
 */
function whatItMeans(headset: string | null): string {
  const isOn = audio.headsetMicForBluetooth;
  if (headset !== null) {
    const check = audio.headsetMicCheckFor(headset);
    if (isOn && !check?.ok) return t('hotkeys.headsetMicUnchecked', { headset });
    if (check && !check.ok) return t('hotkeys.headsetMicFailed', { headset });
  }
  return t(isOn ? 'hotkeys.headsetMicOn' : 'hotkeys.headsetMicOff');
}

function useBluetoothHeadset(): string | null {
  const [headset, setHeadset] = useState<string | null>(null);
  useEffect(() => {
    // The leading null makes the first lookup happen at once, before any device change. A newer
    // change drops a lookup still under way, so a late answer can't replace a fresher one.
    const following = audioDevicesChanged
      .pipe(
        startWith(null),
        switchMap(() => audio.connectedBluetoothHeadset()),
      )
      .subscribe(setHeadset);
    return () => following.unsubscribe();
  }, []);
  return headset;
}
