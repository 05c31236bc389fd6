import type { PanelPress } from '../../src/host/channels/firstFrameOverKeyguardChannel.ts';
import { readObject } from '../../src/host/readers.ts';
import type { HostWire } from './HostWire.ts';

const panelChannel = 'corvane/first_frame_over_keyguard';

/** The lock screen, and the host's own panel that covers the app there until it has drawn something safe. */
export function keyguard(wire: HostWire) {
  const tell = wire.events('corvane/keyguard_events');
  let keptPress: PanelPress | null = null;

  const phone = {
    isLocked: false,
    appMayShowOverIt: false,
    panel: 'away' as 'away' | 'holding' | 'drawing',
    panelWords: {} as Readonly<Record<string, unknown>>,

    lock: () => setLocked(true),
    unlock: () => setLocked(false),

    holdThePanel: () => movePanel('holding', 'holding'),
    letTheAppDraw: () => movePanel('drawing', 'drawingBegan'),
    releaseThePanel: () => movePanel('away', 'released'),

    async pressOnThePanel(press: PanelPress): Promise<void> {
      if ((await wire.callTheApp(panelChannel, 'pressed', { ...press })) !== true) keptPress = press;
    },
  };

  function setLocked(isLocked: boolean): Promise<void> {
    phone.isLocked = isLocked;
    return tell(isLocked);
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
    allow() {
      phone.appMayShowOverIt = true;
    },
    refuse() {
      phone.appMayShowOverIt = false;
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
