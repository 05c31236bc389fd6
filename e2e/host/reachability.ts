import type { HostWire } from './HostWire.ts';

/** Whether the phone lets a call through after hours of quiet, and over its lock. It does, until a test says otherwise. */
export function reachability(wire: HostWire) {
  const phone = { batteryExempt: true, fullScreenCalls: true };
  wire.answer('corvane/battery_limits', { exempt: () => phone.batteryExempt, ask: () => true });
  wire.answer('corvane/full_screen_calls', { allowed: () => phone.fullScreenCalls, ask: () => true });
  return phone;
}
