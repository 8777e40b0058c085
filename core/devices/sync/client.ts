/*
 * Pairs a phone with a computer by a code and then swaps journal changes with it in sealed letters
 * over HTTP. `pair` sends a new device key in a box made with the code's secret, saves the
 * computer as a peer once it has answered, and hands over to `syncNow`. Each round there sends one
 * page from `pushSeq`, asks for one from `pullSeq`, and stores both new positions only when the
 * answer has been applied. The saved peer is the state that the methods share, so it is read again
 * after each exchange. Refusals and unreadable answers end in a `SyncProblem`.
 */
import { equalBytes, randomBytes } from '../../foundation/crypto.ts';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import type { HttpRequester, TextAnswer, TextRequest } from '../http-text.ts';
import { refusalIn } from '../http-text.ts';
import {
  fromBase64url,
  KEY_BYTES,
  openJson,
  pairingKey,
  pairingTag,
  sealJson,
  syncKey,
  toBase64url,
} from '../sealed-box.ts';
import type { Moved, SyncChange } from './changes.ts';
import type { SyncJournal } from './journal.ts';
import { type PairingCode, parsePairingCode } from './pairing-code.ts';
import type { KeyedPeer } from './peers.ts';
import {
  CHANGES_AT_ONCE,
  CODE_RAN_OUT,
  DEVICE_HEADER,
  EXCHANGE_PATH,
  type ExchangeAnswer,
  type ExchangeRequest,
  exchangeContexts,
  PAIR_PATH,
  type PairAnswer,
  type PairHello,
  PROTOCOL,
  pairContexts,
  REFUSALS,
  SyncProblem,
  type SyncProblemKind,
  TIME_HEADER,
} from './protocol.ts';

export interface SyncClientOptions {
  sync: SyncJournal;
  name(): string;
  http: HttpRequester;
  now?(): number;
}

export interface ComputerStatus {
  paired: boolean;
  computer: { name: string; lastSyncAt: string | null } | null;
}

/** Told how many changes have been taken so far. */
type Progress = (received: number) => void;

/**
 * Ends a trade in which one side goes on having more. The positions saved so far stay, so the next
 * `syncNow` goes on from there.
 */
const MOST_EXCHANGES = 10_000;

const FORGOTTEN = "Your computer doesn't know this phone any more. Connect it again.";

/** What a refusal means, and what the owner is told if the computer says nothing itself. */
const MEANINGS: Record<number, [SyncProblemKind, string]> = {
  401: ['removed', FORGOTTEN],
  404: ['expired', CODE_RAN_OUT],
  426: ['mismatch', 'Update Kelvo Vorls on your phone and your computer.'],
};

/** The phone's side: pairs with a computer by its code, and trades changes with it. */
export class SyncClient {
  readonly #needs: Required<SyncClientOptions>;

  constructor(options: SyncClientOptions) {
    this.#needs = { now: Date.now, ...options };
  }

  status(): ComputerStatus {
    const [computer] = this.#needs.sync.peers('computer');
    if (!computer) return { paired: false, computer: null };
    return { paired: true, computer: { name: computer.name, lastSyncAt: computer.lastSyncAt } };
  }

  /** Replaces all that is on this phone with the computer's, but only once the computer has said yes. */
  async pair(text: string, onProgress?: Progress): Promise<{ computerName: string }> {
    const { sync } = this.#needs;
    const code = parsePairingCode(text);
    const key = randomBytes(KEY_BYTES);
    // New for each pairing. Both sides keep it and derive the key of their exchanges from it, and
    // `#stillPaired` tells by it one pairing from the next.
    const answer = await this.#sayHello(code, key);

    await sync.startOver();
    const computerName = answer.name || code.n || 'Computer';
    sync.savePeer({
      id: answer.id,
      name: computerName,
      role: 'computer',
      key,
      hosts: [...new Set([...answer.addresses, ...code.a])],
      pullSeq: 0,
      pushSeq: 0,
      pairedAt: this.#nowText(),
      lastSyncAt: null,
    });
    // The peer is already saved, so if this throws, a later `syncNow` carries on from the stored
    // positions without a new code.
    await this.syncNow(onProgress);
    return { computerName };
  }

  /** Trades changes until neither has any left. Whatever fails is sent and asked for again the next time. */
  async syncNow(onProgress?: Progress): Promise<Moved> {
    const { sync } = this.#needs;
    const [paired] = sync.peers('computer');
    if (!paired) throw new SyncProblem('failed', "This phone isn't connected to a computer yet.");
    const { id, key } = paired;
    if (!key) throw new SyncProblem('removed', FORGOTTEN);

    const moved = { received: 0, sent: 0 };
    for (let round = 0; round < MOST_EXCHANGES; round++) {
      const before = this.#stillPaired(id, key);
      if (!before) break;
      const out = sync.changesSince(before.pushSeq, { skipOrigin: id, limit: CHANGES_AT_ONCE });
      const { answer, address } = await this.#exchange(before, out.changes);
      // Read again because the owner may have unpaired or paired anew during the request. Saving
      // `before` instead would bring back a peer that is gone; here the answer is dropped
      // unapplied.
      const computer = this.#stillPaired(id, key);
      if (!computer) break;

      moved.received += sync.apply(answer.changes, id).applied;
      moved.sent += out.changes.length;
      // What came from the computer may be lost there, too.
      if (answer.startsOver) sync.adopt(id);
      // Comes after `apply`: if that throws, `pullSeq` stays put and the same page is asked for
      // again. With `startsOver` the computer gives 0 as `next`, so both positions return to 0 and
      // the next round begins both journals from the start.
      sync.savePeer({
        ...computer,
        name: answer.name || computer.name,
        // The one that answered stays in front: each one before it would cost a time limit, every time.
        hosts: [...new Set([address, ...answer.addresses, ...computer.hosts])],
        pullSeq: answer.next,
        pushSeq: answer.startsOver ? 0 : out.next,
        lastSyncAt: this.#nowText(),
      });
      onProgress?.(moved.received);
      if (answer.more || out.more || answer.startsOver) continue;
      sync.vorlsHaveCome();
      break;
    }
    return moved;
  }

  /** The vorls stay on the phone. */
  unpair(): void {
    const { sync } = this.#needs;
    for (const { id } of sync.peers('computer')) sync.removePeer(id);
  }

  /** Null when the owner has disconnected meanwhile, or paired anew. */
  #stillPaired(id: string, key: Uint8Array): KeyedPeer | null {
    const computer = this.#needs.sync.peer(id);
    // The id alone wouldn't tell: a computer that is paired anew can have the same id, but the key
    // is another random one.
    return computer?.key && equalBytes(computer.key, key) ? { ...computer, key } : null;
  }

  async #sayHello(code: PairingCode, deviceKey: Uint8Array): Promise<PairAnswer> {
    const { sync, name } = this.#needs;
    const secret = fromBase64url(code.s);
    const pid = pairingTag(secret);
    const key = pairingKey(secret);
    const context = pairContexts(pid);
    const hello: PairHello = { did: sync.deviceId(), name: name(), dk: toBase64url(deviceKey) };
    // Only the tag goes in the clear, so that the computer can look up the secret. The device key
    // is inside the box.
    const body = JSON.stringify({ pid, sealed: sealJson(key, hello, context.request) });
    const { text } = await this.#postToComputer(code.a, PAIR_PATH, { headers: {}, body, timeoutMs: 8000 });

    const answer = openJson<PairAnswer>(key, text, context.answer);
    if (!answer)
      throw new SyncProblem('failed', "The computer's answer couldn't be read. Try again with a new code.");
    if (answer.protocol !== PROTOCOL)
      throw new SyncProblem('mismatch', 'Your phone and your computer need the same version of Kelvo Vorls.');
    return answer;
  }

  async #exchange(computer: KeyedPeer, push: SyncChange[]) {
    const device = this.#needs.sync.deviceId();
    // Read once for both the header and the context. Two readings a millisecond apart would give
    // the computer another context than the one the box was sealed with, and it wouldn't open.
    const time = this.#needs.now();
    const key = syncKey(computer.key);
    const context = exchangeContexts(device, time);
    const request: ExchangeRequest = {
      protocol: PROTOCOL,
      since: computer.pullSeq,
      push,
      limit: CHANGES_AT_ONCE,
    };
    const { text, address } = await this.#postToComputer(computer.hosts, EXCHANGE_PATH, {
      headers: { [DEVICE_HEADER]: device, [TIME_HEADER]: String(time) },
      body: sealJson(key, request, context.request),
      timeoutMs: 30_000,
    });
    const answer = openJson<ExchangeAnswer>(key, text, context.answer);
    if (!answer) throw new SyncProblem('failed', "The computer's answer couldn't be read.");
    return { answer, address };
  }

  /** The answer of the first address that gives one. */
  async #postToComputer(known: string[], path: string, request: Omit<TextRequest, 'method'>) {
    // A code that a stranger shows on the internet would have all chats go there.
    const addresses = known.filter((address) => {
      // An address that can't be parsed has no host and drops out here too. The port plays no part
      // in the check.
      const host = URL.parse(`http://${address}`)?.hostname;
      return host && isPrivateHostname(host);
    });
    if (addresses.length === 0)
      throw new SyncProblem('unreachable', 'This phone connects only to a computer in its own network.');
    const post = {
      ...request,
      method: 'POST',
      headers: { 'content-type': 'text/plain', ...request.headers },
    };
    for (const address of addresses) {
      // A request that fails gives null, and the next address gets its turn. An HTTP answer ends
      // the search: 200 is returned, while 404, say, throws at once, because asking elsewhere
      // wouldn't change what was said.
      const answer = await this.#needs.http(`http://${address}${path}`, post).catch(() => null);
      if (answer?.status === 200) return { text: answer.text, address };
      if (answer) throw problemForStatus(answer);
    }
    throw new SyncProblem(
      'unreachable',
      "Couldn't reach your computer. Check that Kelvo Vorls is open on it and that this phone is on the same Wi-Fi.",
    );
  }

  #nowText(): string {
    return new Date(this.#needs.now()).toISOString();
  }
}

function problemForStatus(answer: TextAnswer): SyncProblem {
  const { status } = answer;
  // A status without an entry, such as 409, counts as `failed` and is named in the message.
  const [kind, usual] = MEANINGS[status] ?? ['failed', `Your computer said no (${status}).`];
  const said = refusalIn(answer);
  // What the computer said is shown only if it matches one of `REFUSALS` to the letter; other
  // words give way to the usual message.
  return new SyncProblem(kind, REFUSALS.find((refusal) => refusal === said) ?? usual);
}
