import { debounce, type MonoTypeOperatorFunction, timer } from 'rxjs';

/** As `debounceTime`, which asks the device's clock: set back meanwhile, it holds everything up for as long. */
export const onceQuietFor = <T>(milliseconds: number): MonoTypeOperatorFunction<T> =>
  debounce(() => timer(milliseconds));
