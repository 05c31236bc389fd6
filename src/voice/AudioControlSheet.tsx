/*
 * Draws the sheet for choosing an audio output and for two switches: cutting the speaker and
 * silencing notices. The outputs come from the controller through useOutputs, which asks again
 * after each change, and a chosen tile goes back to the controller. Which tile is ticked is the
 * controller's word, not state of the sheet. The switches do keep state of their own, which starts
 * from the values at opening, and pass each turn on: the first to the caller, the second to the
 * controller.
 */
import { type ComponentType, type SVGProps, useEffect, useState } from 'react';
import { merge, startWith, switchMap } from 'rxjs';
import Bluetooth from '~icons/material-symbols/bluetooth-connected-rounded';
import Check from '~icons/material-symbols/check-rounded';
import Equaliser from '~icons/material-symbols/graphic-eq-rounded';
import Headset from '~icons/material-symbols/headphones-rounded';
import Ear from '~icons/material-symbols/hearing-rounded';
import NoticesOff from '~icons/material-symbols/notifications-off-rounded';
import SpeakerOff from '~icons/material-symbols/volume-off-rounded';
import Speaker from '~icons/material-symbols/volume-up-rounded';
import { audioDevicesChanged } from '../host/channels/audioDevicesChanged.ts';
import type { AudioRoute } from '../host/channels/audioModeChannel.ts';
import { Spinner } from '../ui/controls/Spinner.tsx';
import { Switch } from '../ui/controls/Switch.tsx';
import { ModalTitle } from '../ui/layout/ModalTitle.tsx';
import { RowWords } from '../ui/settingsKit/RowWords.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './AudioControlSheet.module.css';
import type { AudioOutputOption } from './AudioOutputOption.ts';
import { AudioRouteController } from './AudioRouteController.ts';

type Icon = ComponentType<SVGProps<SVGSVGElement>>;

export interface AudioControlSheetProps {
  speakerCut: boolean;
  onSpeakerCutChanged: (isCut: boolean) => void;
  /** Told where the sound is after the person has chosen. */
  onRouteChosen?: (route: AudioRoute) => void;
  controller?: AudioRouteController;
}

/** Where the sound plays, and what of it is silent. Shown by `showAdaptiveModal`, at most 420 pixels wide. */
export function AudioControlSheet({
  speakerCut,
  onSpeakerCutChanged,
  onRouteChosen,
  controller = AudioRouteController.instance,
}: AudioControlSheetProps) {
  // Only the starting value comes from the prop. A later change of speakerCut from outside doesn't
  // move the switch while the sheet is open.
  const [isCut, setIsCut] = useState(speakerCut);
  const [isSilenced, setIsSilenced] = useState(controller.notificationsSilenced);
  const outputs = useOutputs(controller);
  // The route is read after the wait, because the sound may end up elsewhere than asked: a headset
  // can refuse. The callback therefore gets the controller's route and not option.route.
  const choose = async (option: AudioOutputOption) => {
    await controller.choose(option);
    onRouteChosen?.(controller.route);
  };
  // The list has three states: null shows the spinner, an empty list says that the device decides,
  // and anything else gives one tile for each output. Route and device id together make the key,
  // since two headsets can share a route.
  return (
    <div className={styles.sheet}>
      <ModalTitle className={styles.title}>
        <Equaliser aria-hidden="true" />
        {t('audio.title')}
      </ModalTitle>
      <fieldset className={styles.outputs}>
        <legend className={styles.caption}>{t('audio.where')}</legend>
        {outputs === null && <Spinner />}
        {outputs?.length === 0 && <p className={styles.none}>{t('audio.deviceDecides')}</p>}
        {outputs?.map((option) => (
          <RouteTile
            key={`${option.route} ${option.deviceId}`}
            option={option}
            inUse={controller.isInUse(option)}
            onChoose={() => choose(option)}
          />
        ))}
      </fieldset>
      <SwitchTile
        danger
        icon={SpeakerOff}
        title={t('audio.cutSpeaker')}
        subtitle={t('audio.cutSpeakerSubtitle')}
        value={isCut}
        onChange={(cut) => {
          // The switch moves first, without waiting for the caller to hand down a new prop.
          setIsCut(cut);
          onSpeakerCutChanged(cut);
        }}
      />
      <SwitchTile
        icon={NoticesOff}
        title={t('audio.silenceNotices')}
        subtitle={t('audio.silenceNoticesSubtitle')}
        value={isSilenced}
        onChange={(silenced) => {
          setIsSilenced(silenced);
          controller.setNotificationsSilenced(silenced);
        }}
      />
    </div>
  );
}

/** Null until they are known. Looked up anew whenever something about the sound changes, or is plugged in. */
function useOutputs(controller: AudioRouteController): readonly AudioOutputOption[] | null {
  const [outputs, setOutputs] = useState<readonly AudioOutputOption[] | null>(null);
  useEffect(() => {
    // startWith makes the first look-up happen without any event. switchMap drops a look-up that
    // is still running when the next event comes, so a slow old answer can't replace a newer list.
    const following = merge(controller.changes, audioDevicesChanged)
      .pipe(
        startWith(undefined),
        switchMap(() => controller.availableOutputs()),
      )
      .subscribe(setOutputs);
    // Runs when the sheet goes away or gets another controller. Without it, a late answer of the
    // old controller would still set the outputs.
    return () => following.unsubscribe();
  }, [controller]);
  return outputs;
}

/**
 * The Record type demands an icon for each route, so a route added to AudioRoute fails to compile
 * until it has one here.
 */
export const routeIcons: Record<AudioRoute, Icon> = {
  earpiece: Ear,
  speaker: Speaker,
  bluetooth: Bluetooth,
  wired: Headset,
};

interface RouteTileProps {
  option: AudioOutputOption;
  inUse: boolean;
  onChoose: () => void;
}

/**
 * The radio is controlled by inUse, so a press alone doesn't tick it: the tick moves once a render
 * finds that the controller has the sound there. The radio itself is only hidden visually, which
 * keeps it within reach of keyboards and screen readers.
 */
function RouteTile({ option, inUse, onChoose }: RouteTileProps) {
  const Icon = routeIcons[option.route];
  return (
    <label className={styles.output} data-in-use={inUse || undefined}>
      <input
        className="visually-hidden"
        type="radio"
        name="audio-output"
        checked={inUse}
        onChange={onChoose}
      />
      <Icon className={styles.icon} aria-hidden="true" />
      <span className={styles.label}>{option.label}</span>
      {inUse && <Check className={styles.icon} aria-hidden="true" />}
    </label>
  );
}

interface SwitchTileProps {
  danger?: boolean;
  icon: Icon;
  title: string;
  subtitle: string;
  value: boolean;
  onChange: (value: boolean) => void;
}

/**
 * The data attributes get undefined instead of false, because React would write out "false" and a
 * style that asks only for the attribute's presence would still match.
 */
function SwitchTile({ danger, icon: Icon, title, subtitle, value, onChange }: SwitchTileProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch inside is the control
    <label className={styles.switch} data-on={value || undefined} data-danger={danger || undefined}>
      <Icon className={styles.icon} aria-hidden="true" />
      <RowWords title={title} subtitle={subtitle} />
      <Switch label={`${title}, ${subtitle}`} checked={value} onCheckedChange={onChange} />
    </label>
  );
}
