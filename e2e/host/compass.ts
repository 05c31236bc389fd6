import type { HostWire } from './HostWire.ts';

/** The phone's accelerometer and magnetometer. They are silent until a test holds it. */
export function compass(wire: HostWire) {
  const tell = wire.events('corvane/compass');
  return {
    /** One sample of each, with the phone flat and its upper edge at this heading, in a field of so many microtesla. */
    async pointAt(degrees: number, field = 50): Promise<void> {
      const heading = (degrees * Math.PI) / 180;
      const [level, down] = [field * 0.6, field * 0.8];
      await tell({ sensor: 'accelerometer', x: 0, y: 0, z: 9.81 });
      await tell({
        sensor: 'magnetometer',
        x: -level * Math.sin(heading),
        y: level * Math.cos(heading),
        z: -down,
      });
    },
  };
}
