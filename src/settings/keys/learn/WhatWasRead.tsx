/*
 * Shows a learned key by its label, with a list of facts about the press. factsOf gathers them as
 * strings or false, and the component drops whatever is empty or false before drawing.
 */
import type { HwKeyEvent } from '../../../host/channels/hardwareKeysChannel.ts';
import { HardwareKeys } from '../../../keys/HardwareKeys.ts';
import styles from './LearnAPhoneKeySheet.module.css';

/** The name of a key, and all that is known of its press. */
export function WhatWasRead({ event, readAt }: { event: HwKeyEvent; readAt: Date }) {
  const facts = Object.entries(factsOf(event, readAt)).filter(([, value]) => value);
  return (
    <div className={styles.read} data-testid="learn-key-detected">
      <strong>{HardwareKeys.labelFor(event.keyCode, event.scanCode)}</strong>
      <dl>
        {facts.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}

/**
 * A scanCode or source of 0 gives false and so no row, while a deviceId of 0 becomes the text "0"
 * and is kept. A source of 257 reads 0x101. The time of reading stands in when the event has no
 * timestamp of its own.
 */
function factsOf({ keyCode, scanCode, origin }: HwKeyEvent, readAt: Date): Record<string, string | false> {
  const time = { 'Read at': readAt.toTimeString().slice(0, 8) };
  // A browser knows neither numbers nor devices.
  if (!origin) return time;
  return {
    Key: String(keyCode),
    Scan: scanCode !== 0 && String(scanCode),
    From: origin.deviceName,
    Input: String(origin.deviceId),
    Source: origin.source !== 0 && `0x${origin.source.toString(16)}`,
    'Arrived by': origin.transport,
    ...(origin.timestamp === null ? time : { 'Event time': `${origin.timestamp} ms` }),
  };
}
