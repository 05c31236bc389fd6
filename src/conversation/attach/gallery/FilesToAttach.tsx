import { notBuiltYet } from '../../../notBuiltYet.ts';

/** Files to choose one from: any on this device, or one that was received. It fills the height that it is given. */
export function FilesToAttach(_props: { onPicked: (file: File) => void }) {
  notBuiltYet('media');
  return null;
}
