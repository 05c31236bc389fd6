import { asapScheduler, observeOn } from 'rxjs';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { bringToFront, type OpenPage, openPages } from '../../ui/pages/openPages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import { CustomerCallService } from '../CustomerCallService.ts';
import { OngoingCall } from '../OngoingCall.ts';
import type { CallState } from '../records/CallState.ts';
import { CallFlow } from './CallFlow.ts';
import { CallScreen } from './CallScreen.tsx';
import { callQuestions } from './callQuestions.tsx';

const name = 'call';
const isForHelp = (page: OpenPage) =>
  page.kind === 'pushed' ? page.name === 'whileTheyAreHeard' : page.path.startsWith('/sos');

/** The page of a call. There is one at a time. */
export class CallPage {
  private static shown: CallPage | null = null;

  /** Brings the one that is open already to the front, if it is this call's. */
  static open(call: CallState, { incoming }: { incoming: boolean }): CallPage {
    const { shown } = CallPage;
    if (shown?.flow.callId === call.callId && !shown.flow.isGone) {
      bringToFront(name);
      return shown;
    }
    shown?.close();
    const page = new CallPage(call, incoming);
    CallPage.shown = page;
    page.flow.start();
    return page;
  }

  static returnToTheCall(): void {
    const call = OngoingCall.instance.current.value;
    if (call) CallPage.open(call, { incoming: false });
  }

  static get isOpen(): boolean {
    return CallPage.shown !== null;
  }

  readonly flow: CallFlow;
  readonly closed: Promise<void>;
  private pop = () => {};

  private constructor(call: CallState, incoming: boolean) {
    const visit = AccountVisit.current.value;
    const close = () => this.close();
    this.flow = new CallFlow(call, incoming, {
      calls: new CustomerCallService({ visit }),
      mayLeaveTheChannel: callQuestions.leaveToAnswer,
      close,
    });
    const build = (pop: () => void) => {
      this.pop = pop;
      return <CallScreen flow={this.flow} onStepOut={close} />;
    };
    // A locked phone must not cover the app again before the page is drawn.
    const handOver = LockSafeSurfaces.handOver();
    this.closed = pushPage(build, { name, slides: false, opensByItself: incoming })
      .then(close)
      .then(handOver.done);
    const staying = openPages.pipe(observeOn(asapScheduler)).subscribe(() => this.stayInFrontWhileItRings());
    void this.closed.then(() => staying.unsubscribe());
  }

  /** What a notice opens meanwhile lies under it. Only a call for help doesn't. */
  private stayInFrontWhileItRings(): void {
    if (!this.flow.mayBeLeft && !openPages.value.some(isForHelp)) bringToFront(name);
  }

  private close(): void {
    if (CallPage.shown === this) CallPage.shown = null;
    this.flow.dispose();
    this.pop();
  }
}
