import { hostLink, saidYes } from '../HostLink.ts';
import { readObject, readText } from '../readers.ts';

/** A press on the host's own lock-screen panel; what the host left out is an empty text. */
export interface PanelPress {
  kind: string;
  id: string;
  action: string;
}

export interface PanelEvents {
  holding(): void;
  drawingBegan(): void;
  released(): void;
  /** Answers whether the app took the press; the host keeps one that it did not. */
  pressed(press: PanelPress): boolean;
}

const name = 'corvane/first_frame_over_keyguard';

/** The host holds a panel of its own over the lock screen until the app has drawn. A browser has no such panel. */
export const firstFrameOverKeyguardChannel = {
  /** For the panel, which comes up while no page of the app may run. */
  async keepWords(words: Readonly<Record<string, string>>): Promise<void> {
    await hostLink.call(name, 'keepWords', { words });
  },

  async isHolding(): Promise<boolean> {
    return saidYes(await hostLink.call(name, 'isHolding'));
  },

  async isDrawing(): Promise<boolean> {
    return saidYes(await hostLink.call(name, 'isDrawing'));
  },

  async aSafeFrameWasShown(): Promise<void> {
    await hostLink.call(name, 'aSafeFrameWasShown');
  },

  async theyUnlocked(): Promise<void> {
    await hostLink.call(name, 'theyUnlocked');
  },

  /** The press that the app could not take when it was made, if there is one. */
  async takePressed(): Promise<PanelPress | null> {
    const press = readObject(await hostLink.takeKept(name, 'takePressed'));
    return press && readPress(press);
  },

  listen(panel: PanelEvents): void {
    hostLink.handleCalls(name, (method, values) => {
      switch (method) {
        case 'pressed':
          return panel.pressed(readPress(values));
        case 'holding':
        case 'drawingBegan':
        case 'released':
          panel[method]();
          return true;
        default:
          return null;
      }
    });
  },
};

function readPress(press: Record<string, unknown>): PanelPress {
  return {
    kind: readText(press.kind) ?? '',
    id: readText(press.id) ?? '',
    action: readText(press.action) ?? '',
  };
}
