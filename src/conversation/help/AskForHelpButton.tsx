/*
 * Shows the SOS button and, when pressed, starts `askForHelp` for the conversation, passing its
 * props along so that a peer's name gets there too; how it ends is not awaited here.
 */
import SosIcon from '~icons/material-symbols/sos-rounded';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { askForHelp } from './askForHelp.tsx';

export function AskForHelpButton(props: { conversation: ConversationId; peerName?: string }) {
  return (
    <IconButton
      kind="danger"
      icon={<SosIcon aria-hidden="true" />}
      label="Ask for help"
      aria-label="SOS: Ask for help"
      data-sure-press
      data-testid="chat-ask-for-help"
      onClick={() => void askForHelp(props.conversation, props)}
    />
  );
}
