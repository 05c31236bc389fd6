export interface PersonToOpen {
  readonly userId: number;
  readonly name: string;
}

/** What the private and the group chat page are both given. */
export interface ChatPageProps {
  /** The message to open at; the newest when left out. */
  openAt?: number;
  /** The page stands beside the list, in the chat tab of a wide window. */
  inPane?: boolean;
  onOpenProfile: (person: PersonToOpen) => void;
  /** Closes the page: `pushPage`'s own function, or what empties the pane. */
  onClose: () => void;
}
