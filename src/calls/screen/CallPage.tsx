import { asapScheduler, first, observeOn, Subscription, switchMap, timer } from 'rxjs';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { bringToFront, type OpenPage, openPages } from '../../ui/pages/openPages.ts';
import { pushPage } from '../../ui/pages/pushPage.ts';
import type { CallFlow } from '../CallFlow.ts';
import { isAtItsEnd } from '../callSteps.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallScreen } from './CallScreen.tsx';

const name = 'call';
const endIsShownFor = 900;
const isForHelp = (page: OpenPage) =>
  page.kind === 'pushed' ? page.name === 'whileTheyAreHeard' : page.path.startsWith('/sos');

/** The page of a call. There is one at a time. */
export class CallPage {
  private static shown: CallPage | null = null;

  /** Brings it to the front, if it is open already. */
  static open(flow: CallFlow): CallPage {
    const { shown } = CallPage;
    // To bring it to the front would close the sheets of what lies over it.
    if (shown?.flow === flow && !CallPage.isOutOfReach) {
      bringToFront(name);
      return shown;
    }
    shown?.close();
    return new CallPage(flow);
  }

  static returnToTheCall(): void {
    const { flow } = OngoingCall.instance;
    if (flow) CallPage.open(flow);
  }

  static get isOpen(): boolean {
    return CallPage.shown !== null;
  }

  /** The phone is locked with something of the app over the page of a call that is up: they can't hang up. */
  static get isOutOfReach(): boolean {
    const { shown } = CallPage;
    const isCovered = ThePhoneIsLocked.instance.locked.value && LockSafeSurfaces.covering.value === 0;
    if (!shown?.flow.isUp || !isCovered) return false;
    return !CallPage.isInFront(shown.flow) && !openPages.value.some(isForHelp);
  }

  static isInFront(flow: CallFlow): boolean {
    const front = openPages.value.at(-1);
    return CallPage.shown?.flow === flow && front?.kind === 'pushed' && front.name === name;
  }

  readonly closed: Promise<void>;
  private readonly flow: CallFlow;
  private pop = () => {};

  private constructor(flow: CallFlow) {
    CallPage.shown = this;
    this.flow = flow;
    flow.attend();
    const close = () => this.close();
    const build = (pop: () => void) => {
      this.pop = pop;
      return <CallScreen flow={flow} onStepOut={close} />;
    };
    // A locked phone must not cover the app again before the page is drawn.
    const handOver = LockSafeSurfaces.handOver();
    const whileOpen = new Subscription(() => {
      close();
      flow.leave();
      handOver.done();
    });
    // On a locked phone they don't see what they had open, and mean to close none of it.
    const opensByItself = flow.stage === 'ringing' || ThePhoneIsLocked.instance.locked.value;
    this.closed = pushPage(build, { name, slides: false, opensByItself }).then(() => whileOpen.unsubscribe());
    whileOpen.add(openPages.pipe(observeOn(asapScheduler)).subscribe(() => this.stayInFrontWhileItRings()));
    const ending = flow.state.pipe(
      first(({ stage }) => isAtItsEnd(stage)),
      switchMap(({ stage }) => timer(stage === 'putAside' ? 0 : endIsShownFor)),
    );
    whileOpen.add(ending.subscribe(close));
  }

  /** What a notice opens meanwhile lies under it. Only a call for help doesn't. */
  private stayInFrontWhileItRings(): void {
    if (!this.flow.mayBeLeft && !openPages.value.some(isForHelp)) bringToFront(name);
  }

  private close(): void {
    if (CallPage.shown === this) CallPage.shown = null;
    this.pop();
  }
}
