import { fromSystem, type PrivateConversation } from '../../chat/PrivateConversation.ts';
import { askHowToEmpty } from '../askHowToEmpty.tsx';
import { MayEmpty } from '../MayEmpty.ts';
import type { ChatTab } from '../tab/ChatTab.ts';
import { askWhatToDo } from './askWhatToDo.tsx';

/** Offers to pin or to delete a colleague's conversation, and does what was chosen. */
export async function whatToDoWith(row: PrivateConversation, tab: ChatTab): Promise<void> {
  if (fromSystem(row)) return;
  const may = MayEmpty.of(tab.rights.value);
  const choice = await askWhatToDo(row.displayName, row.pinned, may.mine || may.both);
  if (choice === 'pin') return tab.list.pin(row, !row.pinned);
  const how = choice === 'delete' && (await askHowToEmpty(may, false, row.displayName));
  if (how) await tab.deleteConversation(row, how);
}
