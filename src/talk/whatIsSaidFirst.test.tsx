// @vitest-environment jsdom
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { PttFloorStatusPanel } from './elements/PttFloorStatusPanel.tsx';
import { SosPage } from './sos/SosPage.tsx';

afterEach(cleanup);

it('announces of an SOS that can still be taken back how long that is possible, and how', () => {
  render(
    <SosPage mark="5" title="Emergency Situation" hint="A long explanation." saysFirst="5 seconds">
      <button type="button">Cancel SOS</button>
    </SosPage>,
  );
  expect(screen.getByRole('alert').textContent).toBe('Emergency Situation');
  const focused = screen.getByRole('main', { name: '5 seconds', description: 'Cancel SOS' });
  expect(document.activeElement).toBe(focused);
});

it('announces who speaks, and not each time what to do then', () => {
  const floor = {
    title: 'On air',
    line: 'Mei is speaking...',
    hint: 'Listen now.',
    look: 'blocked',
  } as const;
  render(<PttFloorStatusPanel floor={floor} />);
  expect(screen.getByRole('status').textContent).toBe('Mei is speaking...');
  screen.getByText('Listen now.');
});
