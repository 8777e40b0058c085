/**
 * How those keys of the key-value table begin that tell something of one row, and end with its id. They go with the row's
 * vorl (`queries/vorl-deletion.ts`).
 */
export const ROW_KEYS = {
  /** A project or a call that this device runs. */
  runsHere: 'here:',
  /** When a routine last ran on this device. */
  ranHere: 'ran:',
  /** When a project should have begun that a routine began late, since no device was on. */
  lateRun: 'late:',
  taskClock: 'taskclock:',
  /** What a project filled in on web pages, the newest first. */
  filledIn: 'filled-in.',
  triggerPayload: 'trigger-payload:',
  /** What a project is asked for that began without anything private in view. */
  openProject: 'open-project:',
  approvalPrint: 'approval-print.',
  /** The web page that a card is about, as an SVG, until it is decided. */
  approvalPicture: 'approval-picture.',
  answeredMail: 'mail.answered.',
  relayedLately: 'relay:',
  slackPost: 'slack.post.',
  /** Ends with the thread's place in Slack, and holds the question's id. */
  slackThread: 'slack.thread.',
  /** The sites that a vorl's owner has signed in to in its browser. */
  signedIn: 'accounts.',
  /** What a vorl has lately made and moved in the shared folders. */
  filesChanged: 'files-changed.',
} as const;
