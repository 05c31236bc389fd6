/*
 * Opens the action menu of one private conversation and carries out the choice. Pinning goes
 * straight to the list; deleting first asks how to empty the chat and then goes through the tab.
 * The rights are read once, when the menu opens.
 */
import DeleteIcon from '~icons/material-symbols/delete-outline-rounded';
import UnpinIcon from '~icons/material-symbols/keep-outline-rounded';
import PinIcon from '~icons/material-symbols/keep-rounded';
import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { showActionMenu } from '../../ui/elements/showActionMenu.tsx';
import { askHowToEmpty } from '../askHowToEmpty.tsx';
import { MayEmpty } from '../MayEmpty.ts';
import type { ChatTab } from '../tab/ChatTab.ts';

/** Offers to pin or to delete a colleague's conversation, and does what was chosen. */
export async function whatToDoWith(row: PrivateConversation, tab: ChatTab): Promise<void> {
  // The system thread can be neither pinned nor deleted. Callers may pass it, as the tile's
  // context menu does.
  if (fromSystem(row)) return;
  const may = MayEmpty.of(tab.rights.value);
  const pin = row.pinned
    ? { icon: UnpinIcon, title: 'Unpin', subtitle: 'It goes back among the rest' }
    : { icon: PinIcon, title: 'Pin to the top', subtitle: 'It stays at the top of your list' };
  // Without an answer to the question nothing is deleted.
  async function empty() {
    const how = await askHowToEmpty(may, false, row.displayName);
    if (how) await tab.deleteConversation(row, how);
  }
  // Without either right the second entry is `false`, not an item. The pin entry turns round the
  // state that `row` had when the menu opened.
  await showActionMenu(
    [
      { ...pin, key: 'conversation-pin', run: () => tab.list.pin(row, !row.pinned) },
      (may.mine || may.both) && {
        key: 'conversation-delete',
        icon: DeleteIcon,
        title: 'Delete chat',
        subtitle: 'It leaves your list',
        danger: true,
        run: empty,
      },
    ],
    row.displayName,
  );
}
