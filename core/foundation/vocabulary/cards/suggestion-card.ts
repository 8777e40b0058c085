/** Something that a vorl offers to do, or to do from now on; the card's text says why. */
export type SuggestionCardData = {
  status: 'open' | 'accepted' | 'dismissed';
  title: string;
  /** The project that it becomes, and the owner's words that it follows from. */
  goal?: string;
  because?: string;
  taskId?: string;
  /** The vorl offers to learn something: a rule for a tool, or how it did a project. */
  learn?: 'rule' | 'playbook';
  tool?: string;
  app?: string;
  /** Words in place of the card's own. */
  acceptLabel?: string;
  dismissLabel?: string;
  doneLabel?: string;
};
