/*
 * Opens the attachment panel and resolves to what was picked in it. It starts at the first choice
 * that the options allow. Pasted files and larger screens get a dialog; otherwise a sheet opens
 * whose height the panel can raise through `grow`.
 */
import { BehaviorSubject } from 'rxjs';
import { BaseResponsiveFramework } from '../../../ui/layout/AppResponsive.ts';
import { showDialog, showSheetOrDialog } from '../../../ui/layout/modals.ts';
import { whileOpen } from '../../actions/whileOpen.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import type { AttachmentOptions } from '../AttachmentOptions.ts';
import { PhotoUnderWay } from '../PhotoUnderWay.ts';
import { AttachmentPanel, type AttachmentPanelProps } from './AttachmentPanel.tsx';
import type { AttachmentPicked } from './AttachmentPicked.ts';
import { attachmentChoices } from './attachmentChoices.ts';

/**
 * Shares of the full height, at which the sheet can come to rest.
 */
const heights = { low: 0.34, usual: 0.55, full: 1 };
/** On a screen as low as a watch, the usual height holds little more than the row of choices. */
const lowScreen = 480;
const label = 'Attach';

/** Gives nothing when it was dismissed, or when every choice is refused. */
export async function askWhatToAttach(
  thread: ChatThread,
  options: AttachmentOptions,
  loadPeople: AttachmentPanelProps['loadPeople'],
  pasted: readonly File[],
): Promise<AttachmentPicked | undefined> {
  const first = attachmentChoices.find(({ isAllowed }) => isAllowed(options));
  if (!first) return undefined;
  // `close` serves as `onPicked`, so the first pick ends the panel and becomes the result. Without
  // `grow` the panel takes its dialog layout.
  const panel = (grow?: () => void) =>
    whileOpen<AttachmentPicked>(thread, (close) => (
      <AttachmentPanel
        first={first}
        options={options}
        loadPeople={loadPeople}
        pasted={pasted}
        takePhoto={() => PhotoUnderWay.take(thread)}
        onPicked={close}
        grow={grow}
      />
    ));
  if (pasted.length > 0 || !BaseResponsiveFramework.isSmallThanTablet()) {
    return showDialog(panel(), { label, maxWidth: 520 });
  }

  // `location` comes first only where pictures, videos and files are all refused. The panel calls
  // `grow` only on a change of choice, so the height for a first one has to be set here.
  const needsAllTheRoom = first.name === 'location' || window.innerHeight < lowScreen;
  // Holds the sheet's height from outside. `grow` pushes 1 into it, and the sheet gets the same
  // subject as `height`.
  const height = new BehaviorSubject(needsAllTheRoom ? heights.full : heights.usual);
  return showSheetOrDialog(
    panel(() => height.next(heights.full)),
    {
      label,
      snapping: { heights: Object.values(heights), height },
      showDragHandle: true,
      barrierColor: 'rgb(0 0 0 / 28%)',
      corner: 26,
    },
  );
}
