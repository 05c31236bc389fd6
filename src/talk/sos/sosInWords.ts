import type { ChannelLink } from '../../channel/bloc/nextChannelLink.ts';
import type { OwnSos } from '../../channel/sos/OwnSos.ts';
import type { VoiceWay } from '../../channel/sound/VoiceWay.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';

interface Around {
  readonly channelLink: ChannelLink;
  readonly voiceWay: VoiceWay;
  readonly isAnotherOn: boolean;
  readonly isAlone: boolean;
  /** The microphone is open, though the service may not have confirmed the call. */
  readonly isOnTheAir: boolean;
}

interface SosWords {
  readonly title: string;
  readonly hint: string;
  /** Over other pages, where the title alone would not do. */
  readonly inShort?: string;
}

/** Why nobody hears the caller, although their SOS is on. */
export const sosUnheard = (way: VoiceWay) =>
  way === 'noMicrophone' ? 'sos.noMicrophoneHint' : 'sos.noVoiceHint';

/** The others have its alert since before the break. */
export const sosUnconfirmed = (isOnTheAir: boolean, way: VoiceWay) =>
  isOnTheAir && way === 'open' ? 'sos.unconfirmedOnTheAirHint' : 'sos.unconfirmedHint';

/** "Speak Now" is said only to somebody who can be heard. */
export function sosInWords(sos: OwnSos, around: Around): SosWords | null {
  const { channelLink, voiceWay, isAnotherOn, isAlone, isOnTheAir } = around;
  const voiceGoesOut = voiceWay === 'open';
  // Where the sound alone is lost, the alert goes out all the same.
  const isOffline = channelLink === 'reconnecting' && voiceWay !== 'blocked';
  switch (sos.kind) {
    case 'none':
      return null;
    case 'counting':
      return isOffline
        ? { title: t('sos.title'), hint: t('sos.goesOutLater') }
        : { title: t('sos.title'), hint: t('sos.countdownMessage'), inShort: t('sos.goesOutSoon') };
    case 'sending':
      return { title: t('sos.sending'), hint: t(isOffline ? 'sos.goesOutLater' : 'sos.sendingHint') };
    case 'waiting':
      return {
        title: t('sos.notConfirmed'),
        hint: t(channelLink === 'onTheChannel' ? 'sos.notConfirmedHint' : 'sos.goesOutLater'),
      };
    case 'live':
      if (!voiceGoesOut) return { title: t('sos.noMicrophone'), hint: t(sosUnheard(voiceWay)) };
      if (isAlone) return { title: t('ptt.nobodyElse'), hint: t('sos.aloneHint'), inShort: t('sos.alone') };
      // Some services let only one of them through.
      return isAnotherOn
        ? { title: t('sos.speakNow'), hint: t('sos.oneOfSeveralHint'), inShort: t('sos.othersMayHear') }
        : { title: t('sos.speakNow'), hint: t('sos.liveHint'), inShort: t('sos.confirmedAloud') };
    case 'notHeard':
      return { title: t('sos.notHeard'), hint: t(isAnotherOn ? 'sos.givingWayHint' : 'sos.notHeardHint') };
    case 'unconfirmed':
      return { title: t('sos.unconfirmed'), hint: t(sosUnconfirmed(isOnTheAir, voiceWay)) };
    case 'notSent':
      return { title: t('sos.nothingSent'), hint: sos.why };
    case 'stopped':
      return { title: t('sos.stopped'), hint: t('sos.stoppedHint') };
  }
}
