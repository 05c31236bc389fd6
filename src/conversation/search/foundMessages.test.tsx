// @vitest-environment jsdom
import { Dialog } from '@base-ui/react/dialog';
import { render } from '@testing-library/react';
import { expect, it } from 'vitest';
import { aMessage } from '../../messages/ChatMessage.fixture.ts';
import { FoundFurtherBack } from './FoundFurtherBack.tsx';
import { MarkedWords } from './MarkedWords.tsx';

// The body has 3998 characters, and both components cut it at 500. The limit of 600 leaves room
// for the words around it, while the repeated sign proves that the text itself is there.
it('lays out of a long message that a search has found no more than it shows', () => {
  const body = 'ﷺ '.repeat(1999);
  for (const found of [
    <MarkedWords key="1" text={body} words="ﷺ" />,
    <Dialog.Root key="2" open>
      <FoundFurtherBack found={[aMessage({ body })]} onPick={() => {}} />
    </Dialog.Root>,
  ]) {
    const shown = render(found).container.textContent ?? '';
    expect([shown.includes('ﷺ ﷺ'), shown.length < 600]).toEqual([true, true]);
  }
});
