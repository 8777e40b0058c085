// What WhatsApp Web gives, and what can go wrong with it.

import { RuntimeError } from '../../foundation/errors.ts';
import type { ElementKey } from './page/selectors.ts';

/** Which screen the page shows; `loading` also stands for one that can't be told. */
export type Screen = 'signed_in' | 'not_signed_in' | 'unsupported' | 'unavailable' | 'loading';

export type WhatsAppProblem =
  | Exclude<Screen, 'signed_in'>
  | 'off'
  | 'sign_in_open'
  | 'changed'
  | 'invalid'
  | 'muted'
  | 'limit'
  | 'ambiguous'
  | 'not_found'
  | 'failed'
  | 'busy'
  | 'timeout';

export class WhatsAppError extends RuntimeError {
  override readonly name = 'WhatsAppError';
  readonly problem: WhatsAppProblem;
  /** The chat names that the owner can choose from. */
  readonly matches: string[];
  /** For the log: what stands on the page where something is missing. */
  detail?: string[];

  constructor(problem: WhatsAppProblem, message: string, matches: string[] = []) {
    super(message, problem === 'invalid' ? 400 : 409);
    this.problem = problem;
    this.matches = matches;
  }
}

export function changed(what: string): WhatsAppError {
  return new WhatsAppError(
    'changed',
    `WhatsApp Web has changed, so I couldn't find ${what}. Your owner can open Settings → WhatsApp and press Check to see what's missing.`,
  );
}

export const NO_BROWSER = "I don't have a browser on this computer, so I can't use WhatsApp Web.";
export const SIGN_IN_OPEN =
  "A sign-in window is open, and my browser can't be used while it is. Once your owner has finished and closed it, I can try again.";

export interface PageState {
  state: Screen;
  detail: string | null;
}

export interface WhatsAppStatus {
  /** `unknown` until something was learned since Kelvo started. */
  state: Screen | 'unknown';
  checkedAt: string | null;
  detail: string | null;
}

export interface WhatsAppView {
  enabled: boolean;
  acknowledgedAt: string | null;
  status: WhatsAppStatus;
  mutedChats: string[];
  limits: { perHour: number; perDay: number; minGapSeconds: number };
  /** This computer has a browser. */
  available: boolean;
  /** No guardian has turned the web off. */
  allowed: boolean;
  signInOpen: boolean;
}

export interface WhatsAppChatRow {
  name: string;
  preview: string;
  /** As the list words it: "14:05", "Yesterday". */
  time: string;
  unread: number;
}

export interface WhatsAppMessage {
  direction: 'in' | 'out';
  /** Null for the owner's own. */
  from: string | null;
  time: string;
  text: string;
}

export interface WhatsAppChatRead {
  /** As the page shows it. */
  chat: string;
  /** How many messages the page showed. */
  total: number;
  /** Oldest first. */
  messages: WhatsAppMessage[];
}

export interface WhatsAppSent {
  /** False when Enter was pressed and the message wasn't seen in the chat: it may have gone or not. */
  confirmed: boolean;
  chat: string;
}

export interface SelfCheckEntry {
  element: ElementKey;
  what: string;
  /** False for what this screen isn't expected to show; `note` says why. */
  checked: boolean;
  /** The first strategy that found it. */
  used: string | null;
  matches: { strategy: string; count: number }[];
  note?: string;
}

export const OPTIONAL = ' (optional)';

export interface SelfCheckReport {
  version: number;
  entries: SelfCheckEntry[];
  /** What wasn't found; that which one can do without ends in `OPTIONAL`. */
  missing: string[];
  /** The side panel, when the search box wasn't found in it. */
  outline?: { viewport: string; lines: string[] };
}

export type PageCheck = PageState & { selfCheck: SelfCheckReport | null };
export type WhatsAppCheck = WhatsAppStatus & Pick<PageCheck, 'selfCheck'>;

/** Told the name of a chat before it is opened, and again when it is. It throws to stop there. */
export type OnName = (name: string) => void;

/** What can be done on the page. */
export interface WhatsAppDriver {
  /** Fails unless the page shows the chats. */
  warm(): Promise<void>;
  check(): Promise<PageCheck>;
  /** The chats with unread messages, or with `all` every one, at the top of the list. Opens none. */
  unread(most: number, all?: boolean): Promise<WhatsAppChatRow[]>;
  /** The names of all chats that a search for one finds. Opens none. */
  called(name: string): Promise<string[]>;
  readChat(chat: string, most: number, onName: OnName): Promise<WhatsAppChatRead>;
  /**
   * `beforeSend` is the last moment to stop it, by throwing. After that it doesn't fail. It is told what the owner
   * wrote there, as far as the chat shows it, and nothing if it got its name since, and what stands last there.
   */
  send(
    chat: string,
    text: string,
    hooks: { beforeSend(own: string[], last: WhatsAppMessage[]): void },
    onName: OnName,
  ): Promise<WhatsAppSent>;
}

/** Keeps each vorl's WhatsApp tab. */
export interface WhatsAppHost {
  readonly available: boolean;
  use<Result>(vorlId: string, job: (web: WhatsAppDriver) => Promise<Result>): Promise<Result>;
  close(vorlId: string): Promise<void>;
}
