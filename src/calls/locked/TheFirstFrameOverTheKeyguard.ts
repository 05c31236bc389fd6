import { animationFrames, BehaviorSubject, EMPTY, Subscription, skip, switchMap, take } from 'rxjs';
import {
  firstFrameOverKeyguardChannel as host,
  type PanelPress,
} from '../../host/channels/firstFrameOverKeyguardChannel.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { lockPanel } from '../../ui/texts/en/lockPanel.ts';
import { ChannelInviteNotifications } from '../invites/ChannelInviteNotifications.ts';
import { CallNotifications } from '../notices/CallNotifications.ts';

/** The first may still hold what was on screen before. */
const framesToBeSure = 2;

type Panel = 'away' | 'holding' | 'drawing';

/** Over the lock screen the host covers the app with its own panel, until it is told that anybody may see the app. */
export const TheFirstFrameOverTheKeyguard = {
  start(): Subscription {
    const panel = new BehaviorSubject<Panel>('away');
    const running = new Subscription();
    host.listen({
      holding: () => panel.next('holding'),
      drawingBegan: () => panel.value !== 'away' && panel.next('drawing'),
      released: () => panel.next('away'),
      pressed: (press) => !running.closed && pressedOnThePanel(press),
    });
    const safeFrames = panel.pipe(switchMap((state) => (state === 'drawing' ? safeFramesDrawn : EMPTY)));
    running.add(safeFrames.subscribe(() => void host.aSafeFrameWasShown()));
    running.add(
      ThePhoneIsLocked.instance.locked.subscribe((locked) => {
        if (locked || panel.value === 'away') return;
        panel.next('away');
        void host.theyUnlocked();
      }),
    );
    // In English, as all that the host shows by itself.
    void host.keepWords(lockPanel);
    void askHowItStands(panel);
    return running;
  },
};

/** A frame is drawn after its callback, so the next callback tells that it was. */
const safeFramesDrawn = LockSafeSurfaces.covering.pipe(
  switchMap((count) => (count > 0 ? animationFrames().pipe(skip(framesToBeSure)) : EMPTY)),
  take(1),
);

async function askHowItStands(panel: BehaviorSubject<Panel>): Promise<void> {
  if (!(await host.isHolding())) return;
  panel.next('holding');
  if ((await host.isDrawing()) && panel.value === 'holding') panel.next('drawing');
}

/** The host keeps a press that is not taken, until it is asked for. */
function pressedOnThePanel({ kind, id, action }: PanelPress): boolean {
  if (id && kind === 'invite') void ChannelInviteNotifications.instance.takePress(id, action);
  if (id && kind === 'call') {
    if (!CallNotifications.instance.listening) return false;
    CallNotifications.takeResponse({ payload: id, actionId: action });
  }
  return true;
}
