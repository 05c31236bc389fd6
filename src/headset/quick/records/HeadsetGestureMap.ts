import { readObject } from '../../../host/readers.ts';
import { type JsonObject, textForm } from '../../../network/contractReaders.ts';
import { type Gesture, gestures } from './Gesture.ts';
import { GestureStep } from './GestureStep.ts';

/** What a headset's gestures are to the app. */
export class HeadsetGestureMap {
  readonly steps: Readonly<Record<Gesture, GestureStep | null>>;
  /** Its name, where it is known. */
  readonly headset: string | null;

  /** Of several steps for one gesture, the first counts. */
  constructor(steps: readonly GestureStep[], headset: string | null) {
    const stepOf = (wanted: Gesture) => steps.find(({ gesture }) => gesture === wanted) ?? null;
    this.steps = { one: stepOf('one'), two: stepOf('two'), hold: stepOf('hold') };
    this.headset = headset;
  }

  /** Those that were tried. */
  get tried(): GestureStep[] {
    return gestures.flatMap((gesture) => this.steps[gesture] ?? []);
  }

  /** What starts and stops talk. */
  get talk(): Gesture | null {
    return gestures.find((gesture) => this.steps[gesture]?.meaning === 'one_control') ?? null;
  }

  /** What raises an SOS. */
  get sos(): Gesture | null {
    const raises = (gesture: Gesture) => {
      const meaning = this.steps[gesture]?.meaning;
      return meaning === 'two_controls' || meaning === 'sos_key';
    };
    const order: Gesture[] = ['two', 'hold', 'one'];
    return order.find((gesture) => gesture !== this.talk && raises(gesture)) ?? null;
  }

  /** One tap to talk and two for an SOS, as the app explains it. */
  get asTheAppSays(): boolean {
    return this.talk === 'one' && this.sos === 'two';
  }

  toJson({ withSteps = true } = {}): JsonObject {
    return {
      talk: this.talk,
      sos: this.sos,
      as_the_app_says: this.asTheAppSays,
      ...(this.headset !== null && { headset: this.headset }),
      ...Object.fromEntries(this.tried.map(({ gesture, meaning }) => [gesture, meaning])),
      ...(withSteps && { steps: this.tried.map((step) => step.toJson()) }),
    };
  }

  static fromJson(value: unknown): HeadsetGestureMap | null {
    const json = readObject(value);
    if (!json || !Array.isArray(json.steps)) return null;
    const steps = json.steps.flatMap((step) => GestureStep.fromJson(step) ?? []);
    return new HeadsetGestureMap(steps, textForm(json.headset) || null);
  }
}
