import { defer, distinctUntilChanged, filter, map, merge, skip } from 'rxjs';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { getIt } from '../services.ts';
import { askQuestion } from '../ui/elements/askQuestion.tsx';
import { lockSafePopup } from '../ui/layout/lockSafePopup.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { ActiveCallGuard } from './ActiveCallGuard.ts';

const callsForHelp = defer(() => getIt.get(SocketBloc).ownSos).pipe(
  map(OwnSos.isOn),
  distinctUntilChanged(),
  skip(1),
  filter(Boolean),
);

/** There is nothing left to end, and they have asked for the channel. */
const isOver = ActiveCallGuard.instance.busy.pipe(
  skip(1),
  filter((state) => state === 'free'),
);

/** An invitation that is taken on a locked phone asks it there. */
export const askToEndTheCall = (channel: string): Promise<boolean> =>
  askQuestion({
    ...lockSafePopup,
    title: t('ptt.oneAtATime'),
    body: t('ptt.oneAtATime.call', { channel }),
    no: { label: t('ptt.oneAtATime.stayOnCall'), key: 'stay-on-the-call' },
    yes: { label: t('ptt.oneAtATime.joinTheChannel'), key: 'join-the-channel' },
    // The page of their SOS hides the question, and without the channel nobody hears them.
    saidOtherwise: merge(callsForHelp, isOver),
  });
