// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { Zoomable } from './Zoomable.tsx';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

it('comes closer around the pointer, at most five times, and never shows what lies beyond the edge', () => {
  // Without a layout every box would measure 0, and nothing could be moved. Here the middle lies
  // at 100, 50.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 200, 100));
  // The box captures the pointer once it is enlarged, so the method has to exist.
  Element.prototype.setPointerCapture = () => {};
  render(<Zoomable>Plan</Zoomable>);
  const plan = screen.getByText('Plan');
  const look = () => plan.style.transform;
  const drag = (x: number, y: number) => {
    fireEvent.pointerDown(plan, { pointerId: 1, clientX: 0, clientY: 0 });
    fireEvent.pointerMove(plan, { pointerId: 1, clientX: x, clientY: y });
    fireEvent.pointerUp(plan, { pointerId: 1 });
  };

  drag(50, 50);
  expect(look()).toBe('translate(0px) scale(1)');
  // The factor is far above the limit and ends at 5. The point 100 right of the middle stays put:
  // 100 - 100 * 5 = -400.
  fireEvent.wheel(plan, { deltaY: -9000, clientX: 200, clientY: 50 });
  expect(look()).toBe('translate(-400px) scale(5)');
  // Sideways, -400 + 100 = -300. Upwards, -1000 stops at the edge: 4 * 100 / 2 = 200.
  drag(100, -1000);
  expect(look()).toBe('translate(-300px, -200px) scale(5)');
  fireEvent.doubleClick(plan);
  expect(look()).toBe('translate(0px) scale(1)');
});
