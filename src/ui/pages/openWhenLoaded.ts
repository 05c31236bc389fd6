import { sayItDidNotLoad } from '../toasts/sayItDidNotLoad.ts';

let lastPress = 0;

/** Opens a page or a sheet whose code is still to come. Of several presses meanwhile, only the last one opens something. */
export function openWhenLoaded<Code, T>(
  loading: Promise<Code>,
  open: (code: Code) => Promise<T>,
): Promise<T | undefined> {
  const press = ++lastPress;
  return loading.then((code) => (press === lastPress ? open(code) : undefined), sayItDidNotLoad);
}
