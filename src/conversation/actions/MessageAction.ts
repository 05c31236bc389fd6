/** What can be done with one message. */
export type MessageAction =
  | 'reply'
  | 'quote'
  | 'copy'
  | 'forward'
  | 'edit'
  | 'delete'
  | 'choose'
  | 'whoReacted'
  | 'pin'
  | 'unpin'
  | 'save'
  | 'share'
  | 'speak'
  | 'info'
  | 'showInChat';
