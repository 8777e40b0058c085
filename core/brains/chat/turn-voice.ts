import type { Message, Vorl } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import type { RuntimeContext } from '../context.ts';
import { isCallGoodbye } from './call-talk.ts';

/** How the owner hears a vorl during one turn: as messages on its channel and, on a voice call, word by word. */
export class TurnVoice {
  readonly channel: string;
  /** The card of the voice call that the turn speaks on. */
  readonly call: Message<'call'> | null;
  readonly #context: RuntimeContext;
  readonly #vorl: Vorl;
  readonly #said = new Set<string>();
  readonly #words = new Set<string>();

  constructor(context: RuntimeContext, vorl: Vorl, channel: string) {
    this.channel = channel;
    this.call = context.store.callCard(vorl.id, channel);
    this.#context = context;
    this.#vorl = vorl;
  }

  get hasSpoken(): boolean {
    return this.#said.size > 0;
  }

  /** Whether these very words were said in this turn. */
  hasUsed(text: string): boolean {
    return this.#words.has(text);
  }

  /** Whether the message is one of this turn. */
  hasSaid({ id }: Message): boolean {
    return this.#said.has(id);
  }

  /** `undone` is what Kelvo tells at the end of it. */
  say(text: string, { reasoning }: TurnResult, undone = ''): Message {
    const data = { ...(reasoning?.text && { thought: reasoning }), ...(undone && { undone }) };
    const { id: vorlId } = this.#vorl;
    const said = this.#context.writing.postMessage({ vorlId, text, channel: this.channel, data });
    this.#said.add(said.id);
    this.#words.add(text);
    return said;
  }

  /** Says something about the vorl's state that is not part of the conversation. */
  notice(text: string): Message {
    return this.#context.writing.postMessage({
      vorlId: this.#vorl.id,
      kind: 'notice',
      text,
      channel: this.channel,
    });
  }

  /** Words of a call, spoken while the rest is still being written. */
  stream(delta: string): void {
    this.#typing({ delta });
  }

  showThinking(): void {
    this.#typing({ thinking: true });
  }

  /** Drops what was streamed of a reply that will be written again. */
  takeBack(): void {
    if (this.call) this.#typing({ reset: true });
  }

  /** Ends the call when both have said goodbye. */
  hangUpAfter(ownerText: string, reply: string): void {
    if (this.call?.data.status !== 'live' || !isCallGoodbye(ownerText, reply)) return;
    const callId = String(this.call.data.callId);
    this.#context.calls.end(this.#vorl.id, callId, 'vorl', 'they said goodbye');
  }

  #typing(change: { delta?: string; thinking?: true; reset?: true }): void {
    this.#context.bus.emit({
      type: 'vorl.typing',
      vorlId: this.#vorl.id,
      taskId: null,
      delta: '',
      ...change,
    });
  }
}
