import type { PanelPress } from '../../src/host/channels/firstFrameOverKeyguardChannel.ts';
import { readObject } from '../../src/host/readers.ts';
import type { HostWire } from './HostWire.ts';

const panelChannel = 'corvane/first_frame_over_keyguard';

/** The lock screen, and the host's own panel that covers the app there until it has drawn something safe. */
export function keyguard(wire: HostWire, turn: (isInFront: boolean) => Promise<void>) {
  const tell = wire.events('corvane/keyguard_events');
  let keptPress: PanelPress | null = null;

  const phone = {
    isLocked: false,
    appMayShowOverIt: false,
    /** How often the app was put away behind it. */
    timesPutAway: 0,
    /** As a phone does it: the app is away while it may not show over the lock screen. Most tests look at it all the same. */
    hidesTheApp: false,
    panel: 'away' as 'away' | 'holding' | 'drawing',
    panelWords: {} as Readonly<Record<string, unknown>>,

    lock: () => setLocked(true),
    unlock: () => setLocked(false),

    /** The app's window comes up, also over the lock screen. */
    show: (isShown = true) => (phone.hidesTheApp ? turn(isShown) : undefined),

    holdThePanel: () => movePanel('holding', 'holding'),
    letTheAppDraw: () => movePanel('drawing', 'drawingBegan'),
    releaseThePanel: () => movePanel('away', 'released'),

    async pressOnThePanel(press: PanelPress): Promise<void> {
      if ((await wire.callTheApp(panelChannel, 'pressed', { ...press })) !== true) keptPress = press;
    },
  };

  async function setLocked(isLocked: boolean): Promise<void> {
    phone.isLocked = isLocked;
    await tell(isLocked);
    await phone.show(!isLocked || phone.appMayShowOverIt);
  }

  async function movePanel(panel: typeof phone.panel, word: string): Promise<void> {
    phone.panel = panel;
    await wire.callTheApp(panelChannel, word);
  }

  function takeThePanelAway(): void {
    if (phone.panel !== 'away') void phone.releaseThePanel();
  }

  wire.answer('corvane/keyguard', { isLocked: () => phone.isLocked });
  wire.answer('corvane/over_keyguard', {
    async allow() {
      phone.appMayShowOverIt = true;
      if (phone.isLocked) await phone.show();
    },
    async refuse() {
      phone.appMayShowOverIt = false;
      phone.timesPutAway += 1;
      if (phone.isLocked) await phone.show(false);
    },
  });
  wire.answer(panelChannel, {
    keepWords({ words }) {
      phone.panelWords = readObject(words) ?? {};
    },
    isHolding: () => phone.panel !== 'away',
    isDrawing: () => phone.panel === 'drawing',
    aSafeFrameWasShown: takeThePanelAway,
    theyUnlocked: takeThePanelAway,
    takePressed() {
      const press = keptPress;
      keptPress = null;
      return press;
    },
  });
  return phone;
}
