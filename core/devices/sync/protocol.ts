// What a phone and its computer say to each other on the local network. Every message is a sealed box.

import type { ChangePage, SyncChange } from './changes.ts';

export const PROTOCOL = 1;

export const PAIR_PATH = '/sync/v1/pair';
export const EXCHANGE_PATH = '/sync/v1/exchange';
export const DEVICE_HEADER = 'x-vorls-device';
export const TIME_HEADER = 'x-vorls-time';

/** How many changes go each way in one exchange. */
export const CHANGES_AT_ONCE = 200;

export const CODE_RAN_OUT = 'That code has run out. Show a new one on your computer.';

/** The contexts of a request and its answer: neither opens as the other, nor as part of another talk. */
export const pairContexts = (pid: string) => ({ request: `pair|${pid}`, answer: `pair-res|${pid}` });

export const exchangeContexts = (device: string, time: number) => ({
  request: `exchange|${device}|${time}`,
  answer: `exchange-res|${device}|${time}`,
});

export interface PairHello {
  /** The phone's device id. */
  did: string;
  name: string;
  /** The key that the two share from now on, in base64url. */
  dk: string;
}

export interface PairAnswer {
  ok: true;
  id: string;
  name: string;
  addresses: string[];
  protocol: number;
  schema: number;
}

export interface ExchangeRequest {
  protocol: number;
  /** How far the phone has read the computer's journal. */
  since: number;
  push: SyncChange[];
  limit: number;
}

export interface ExchangeAnswer extends ChangePage {
  /**
   * The phone has read more than this computer ever told it: the computer was restored from a backup. Both begin at 0,
   * and the phone sends all that it has.
   */
  startsOver?: true;
  addresses: string[];
  name: string;
}

/** All that a phone shows of what a computer says when it refuses: anybody in the network could answer in its place. */
export const REFUSALS = [
  CODE_RAN_OUT,
  "That code doesn't match.",
  "This computer doesn't know this phone. Connect it again.",
  'The clocks on the phone and the computer are too far apart.',
  "That phone sent something this computer doesn't understand.",
  'This computer is paired with as many phones as it can be. Remove one first.',
  'That message was already received.',
  "That message couldn't be opened.",
  'The phone and the computer need the same version of Kelvo Vorls.',
  'This computer is busy with other phones. Try again in a minute.',
  "That message didn't arrive whole.",
  "That's more than Kelvo can take at once.",
] as const;

/** Why a computer refuses a phone. */
export class SyncError extends Error {
  override readonly name = 'SyncError';
  readonly status: number;

  constructor(status: number, message: (typeof REFUSALS)[number]) {
    super(message);
    this.status = status;
  }
}

export type SyncProblemKind = 'failed' | 'mismatch' | 'unreachable' | 'expired' | 'removed';

/** Why a phone isn't in step with its computer, in a sentence for its owner. */
export class SyncProblem extends Error {
  override readonly name = 'SyncProblem';
  readonly kind: SyncProblemKind;

  constructor(kind: SyncProblemKind, message: string) {
    super(message);
    this.kind = kind;
  }
}
