/*
 * Checks that the first letter decides the direction, past digits, signs, emoji and line breaks,
 * and that a text without letters runs left to right.
 */
import { expect, it } from 'vitest';
import { chatTextDirection } from './chatTextDirection.ts';

it.each([
  ['سلام Jonas', 'rtl'],
  ['12:30 – 👍\nשלום', 'rtl'],
  ['Jonas سلام', 'ltr'],
  ['12:30 👍', 'ltr'],
  ['', 'ltr'],
])('%j runs %s', (text, direction) => expect(chatTextDirection(text)).toBe(direction));
