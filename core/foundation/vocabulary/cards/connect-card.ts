/** An account that the owner is asked to connect. */
export type ConnectCardData = {
  status: 'open' | 'connected';
  service: 'email' | 'website';
  /** They sign in in a window of the vorl's browser. Mail without it is connected with an app password. */
  via?: 'window';
  /** It still asks which email they use. */
  choose?: boolean;
  provider?: string;
  /** Where the window opens. */
  url?: string;
  host?: string;
  site?: string;
  /** What to look at before signing in there. */
  warning?: string;
  /** The mail address that was connected. */
  address?: string;
};
