import { AccountVisit } from '../account/visit/AccountVisit.ts';
import type { SubjectStart } from '../account/visit/SubjectStart.ts';
import { Outbox } from '../chat/outbox/Outbox.ts';
import { resumeUnsent } from '../chat/outbox/resumeUnsent.ts';
import { sayWhatMayStayBehind } from '../chat/uploads/sayWhatStaysBehind.ts';
import { WaitingToSend } from '../chat/WaitingToSend.ts';
import { PhotoUnderWay } from './attach/PhotoUnderWay.ts';
import { goOnWithCallsForHelp, nameLateCallsForHelp } from './help/callsForHelpCutOff.ts';

const inEachOutbox = (send: (outbox: Outbox) => Promise<void>) =>
  Promise.all(Outbox.allOf(AccountVisit.current.value).map(send));

/** Their composer is empty: whoever goes takes all that they wrote for sent. */
export const conversation: SubjectStart = {
  accountCame: { unsentWords: resumeUnsent, callsForHelp: goOnWithCallsForHelp },
  accountSettled: { callsForHelp: nameLateCallsForHelp, photoUnderWay: PhotoUnderWay.goOn },
  wentAway: {
    unsentWords: (_shell, state) =>
      inEachOutbox((outbox) => (state === 'detached' ? outbox.sendAtOnce() : outbox.sendWhatWaits())),
  },
  makingWay: {
    unsentWords() {
      const visit = AccountVisit.current.value;
      const waiting = WaitingToSend.of(visit);
      // The network may be back, and nothing has tried it since.
      const sendHeld = () => waiting.flushAtLast();
      const sendAll = (outbox: Outbox) => outbox.sendAtOnce().then(sendHeld);
      // Side by side: each outbox may wait for an answer that never comes.
      const lastTries = Promise.all([sendHeld(), inEachOutbox(sendAll)]);
      void sayWhatMayStayBehind(visit, lastTries);
      return lastTries;
    },
  },
};
