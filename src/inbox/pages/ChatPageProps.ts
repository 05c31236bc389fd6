/** What the private and the group chat page are both given. */
export interface ChatPageProps {
  /** The message to open at; the newest when left out. */
  openAt?: number;
  /** The page stands beside the list, in the chat tab of a wide window. */
  inPane?: boolean;
  onOpenProfile: (userId: number) => void;
  /** Closes the page: `pushPage`'s own function, or what empties the pane. */
  onClose: () => void;
}
