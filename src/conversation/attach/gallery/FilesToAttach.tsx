import { chooseFiles } from '../../../host/files/chooseFiles.ts';
import { notBuiltYet } from '../../../notBuiltYet.ts';
import { Button } from '../../../ui/controls/Button.tsx';

/** Files to choose one from: any on this device, or one that was received. It fills the height that it is given. */
export function FilesToAttach({ onPicked }: { onPicked: (file: File) => void }) {
  async function browse() {
    const [file] = await chooseFiles();
    if (file) onPicked(file);
  }

  // The files that were received stand under it.
  notBuiltYet('media');
  return (
    <Button kind="text" wide data-testid="attach-files-browse" onClick={browse}>
      Browse the files on this device
    </Button>
  );
}
