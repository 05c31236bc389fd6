import { defer, merge, type Observable } from 'rxjs';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { voicesUnderWay } from '../../chat/voicesUnderWay.ts';
import { getIt } from '../../services.ts';
import { isWriting } from '../../ui/isWriting.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { isPageOpen, openPages } from '../../ui/pages/openPages.ts';
import { OnTheAir } from '../../voice/OnTheAir.ts';
import { ActiveCallGuard } from '../ActiveCallGuard.ts';

const { busy } = ActiveCallGuard.instance;
const air = OnTheAir.instance;
const ownSos = () => getIt.get(SocketBloc).ownSos;
const sosCalls = () => getIt.get(SocketBloc).sosCalls;

/** In a call for help that they have sent from a chat: whoever calls back then is help. */
const theySayWhatIsWrong = () =>
  openPages.value.some((page) => page.kind === 'pushed' && page.name === 'whileTheyAreHeard');

/** What a person may be in the middle of, and how that is known. Nothing is kept here, so nothing can be out of date. */
const isUnderWay = {
  /** Their own SOS, from its countdown on. */
  sos: () => OwnSos.isUnderWay(ownSos().value),
  /** It did not go out, or has stopped, and its page tells them so. */
  failedSos: () => isPageOpen('/sos_speak') && OwnSos.hasFailed(ownSos().value),
  /** What they said for a call for help in a chat is in this window alone until it is sent. */
  voiceForHelp: () => voicesUnderWay.value.length > 0,
  /** Also somebody else's, on their channel, and during a break too. */
  anybodysSos: () => sosCalls().value.length > 0,
  /** On a channel, in a whisper or into a voice note. A call's microphone belongs to the call. */
  speaking: () =>
    air.held().has('microphoneOpen') &&
    busy.value !== 'inCall' &&
    (!theySayWhatIsWrong() || getIt.get(SocketBloc).talk.isOn),
  /** On either side. */
  ringing: () => busy.value === 'ringing',
  inCall: () => busy.value === 'inCall',
  /** Something is asked or chosen in a sheet or a dialog. */
  inASheet: () => openModals.value.some(({ options }) => !options.opensByItself),
  /** Under a page that opens now, what they type would get lost. */
  writing: () => isWriting.value,
};

export type Doing = keyof typeof isUnderWay;

const all = Object.keys(isUnderWay) as Doing[];

export const Doing = {
  /** All that the person is doing now. */
  now: (): Doing[] => all.filter((doing) => isUnderWay[doing]()),

  /** Tells that this may have changed. */
  changes: defer(
    (): Observable<unknown> =>
      merge(busy, air.changes, ownSos(), sosCalls(), voicesUnderWay, openPages, openModals, isWriting),
  ),
};
