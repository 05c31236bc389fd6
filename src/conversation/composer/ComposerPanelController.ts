import { BehaviorSubject } from 'rxjs';
import type { ComposerText } from './ComposerText.ts';

/** What lies under the composer. */
type ComposerPanel = 'none' | 'keyboard' | 'emoji';

// Lower than this is a floating keyboard, or the bar of a real one.
const leastKeyboard = 80;

/** Lets the on-screen keyboard and the emoji panel take turns in one place. */
export class ComposerPanelController {
  readonly panel = new BehaviorSubject<ComposerPanel>('none');
  /** The emoji panel is as high as the keyboard that it replaces. */
  readonly keyboardHeight = new BehaviorSubject(280);
  private readonly text: ComposerText;

  constructor(text: ComposerText) {
    this.text = text;
  }

  /** With a real keyboard the field keeps the focus: what is typed next is written there. */
  toggleEmoji(keyboard: 'onScreen' | 'real'): void {
    const opens = this.panel.value !== 'emoji';
    if (opens && keyboard === 'onScreen') this.text.blur();
    else this.text.focus();
    this.panel.next(opens ? 'emoji' : 'keyboard');
  }

  /** False where nothing was open. */
  closeEverything(): boolean {
    const wasOpen = this.panel.value !== 'none';
    this.panel.next('none');
    this.text.blur();
    return wasOpen;
  }

  focusMoved(hasFocus: boolean): void {
    if (hasFocus) this.panel.next('keyboard');
    else if (this.panel.value === 'keyboard') this.panel.next('none');
  }

  sawKeyboardHeight(height: number): void {
    if (this.panel.value === 'keyboard' && height > leastKeyboard) this.keyboardHeight.next(height);
  }
}
