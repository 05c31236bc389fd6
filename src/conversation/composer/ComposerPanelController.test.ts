/*
 * Runs the panel controller over a text that has no field attached, so its focus and blur calls
 * reach no element on a page.
 */
import { expect, it } from 'vitest';
import { ComposerPanelController } from './ComposerPanelController.ts';
import { ComposerText } from './ComposerText.ts';

it('takes a Back press for the emoji panel, and none for a field that only has the focus', () => {
  const panels = new ComposerPanelController(new ComposerText());
  panels.focusMoved(true);
  expect(panels.closeEverything()).toBe(false);
  panels.toggleEmoji('onScreen');
  expect(panels.closeEverything()).toBe(true);
  expect(panels.panel.value).toBe('none');
});
