import type { DataOfKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import { peopleIn } from '../../tools/policy/orders.ts';
import { type DoneCalls, runToolCalls } from '../../tools/run-calls.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { TurnBrain } from '../chat/turn-brain.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { asksForAlarm } from '../replies/alarm-requests.ts';
import { ownWords, saysNothing } from '../replies/own-words.ts';
import { polishReply } from '../replies/polish.ts';
import { whatIsUntrue } from '../replies/reply-review.ts';
import { requests } from '../replies/requests.ts';
import { startOfTurn, type TurnSoFar } from '../replies/turn-so-far.ts';
import { admits } from '../replies/undone.ts';
import { type Session, toolResultsOf } from '../sessions/session.ts';
import { markOwnRead } from '../sessions/unread.ts';
import { emojiCap } from '../tone/writing-style.ts';
import { noteForTurn } from './group-note.ts';
import { groupFrame, type SpokenTo } from './group-prompt.ts';
import { openGroupSession } from './group-session.ts';
import { ownLines } from './own-lines.ts';
import type { Seat } from './roster.ts';

/** After these there is nothing more to say. */
const QUIET_TOOLS: ReadonlySet<string> = new Set<ToolName>(['react', 'remember', 'pass']);

const NOTHING_SENT = "Nothing has been sent. I can't send email or messages from a group chat.";
const NO_ALARM = "No alarm is set. I can't set any from a group chat: ask me in our own chat.";

/** Told to the brain. */
const EMPTY = "That's empty. Answer them, or call pass if you have nothing to say.";

/** What came of a member's turn: words, silence that it chose, or nothing at all. */
export type GroupTurnResult = 'said' | 'quiet' | 'nothing';

export interface GroupTurnOptions {
  seat: Seat;
  /** What the owner wrote since the member joined, oldest first. */
  messages: Message[];
  /** What another member said to this one; it is answered in place of the owner. */
  followUp: SpokenTo | null;
  signal: AbortSignal;
  /** Puts the reply into the chat; null when the member has left meanwhile. */
  say(text: string, data: DataOfKind['text']): Message | null;
}

/** Lets one member speak. Throws when its brain can't think. */
export async function runGroupTurn(
  context: RuntimeContext,
  options: GroupTurnOptions,
): Promise<GroupTurnResult> {
  const { seat, messages, signal } = options;
  const frame = await groupFrame(context, seat);
  signal.throwIfAborted();
  const session = openGroupSession(context, seat, frame, messages);
  session.append({ role: 'note', text: noteForTurn(context, session, seat, options) });
  return new GroupTurn(context, options, session).answer();
}

class GroupTurn {
  readonly #context: RuntimeContext;
  readonly #options: GroupTurnOptions;
  readonly #session: Session;
  readonly #soFar: TurnSoFar;
  readonly #brain: TurnBrain;
  readonly #done: DoneCalls = new Map();
  /** What it wrote beside its tool calls, in case nothing follows. */
  #lastText = '';
  #saysNothing = false;

  constructor(context: RuntimeContext, options: GroupTurnOptions, session: Session) {
    const { seat, messages, signal } = options;
    this.#context = context;
    this.#options = options;
    this.#session = session;
    this.#soFar = startOfTurn(context, seat.vorl, { chat: seat.group.id, messages, canSearch: false });
    this.#brain = new TurnBrain(context, session, {
      signal,
      ownWords: (text) => this.#ownWords(text),
      whatIsWrongWith: (reply) => this.#whatIsWrongWith(reply),
      tidy: (reply) => this.#tidy(reply),
      showThinking: () => this.#showThinking(),
    });
  }

  /** Asks the brain, runs the tools it wants, and so on until it has said its word or passed. */
  async answer(): Promise<GroupTurnResult> {
    const { seat } = this.#options;
    for (let step = 0; step < this.#context.config.maxConversationSteps; step++) {
      const reply = await this.#brain.nextReply();
      if (!reply) continue;
      if (reply.stopReason !== 'tool_use' || reply.toolCalls.length === 0) return this.#finish(reply);
      if (await this.#runTools(reply)) return this.#say(this.#lastText, reply) ? 'said' : 'quiet';
    }
    this.#context.log.warn("a group turn didn't settle", { groupId: seat.group.id, vorlId: seat.vorl.id });
    return 'nothing';
  }

  #ownWords(text: string): string {
    const { seat } = this.#options;
    const { transcript } = this.#session;
    const lines = ownLines(text, seat);
    this.#saysNothing = saysNothing(lines) || (text !== '' && lines === '');
    return ownWords(lines, { vorlName: seat.vorl.name, transcript, toOwner: false });
  }

  #whatIsWrongWith(reply: TurnResult): string | null {
    if (reply.text.trim()) return whatIsUntrue(this.#context, reply, this.#soFar);
    return reply.stopReason === 'end' && !this.#saysNothing && !this.#lastText ? EMPTY : null;
  }

  #tidy({ text }: TurnResult): string {
    const polished = polishReply(text, emojiCap(this.#options.seat.vorl.tone, null));
    return [polished, polished && !admits(polished) && this.#cantDo()].filter(Boolean).join('\n\n');
  }

  /** What the owner asked for and no member can do here; the first to answer says it for all. */
  #cantDo(): string | null {
    const { seat } = this.#options;
    const { asked } = this.#soFar;
    const [newest] = this.#context.store.listMessages(seat.group.id, { limit: 1 });
    if (newest?.role !== 'owner') return null;
    const members = seat.roster.map(({ label }) => label.toLowerCase());
    const isForOthers = requests(asked).some((order) =>
      peopleIn(order)?.some((name) => !members.includes(name.toLowerCase())),
    );
    return isForOthers ? NOTHING_SENT : asksForAlarm(asked) ? NO_ALARM : null;
  }

  /** Said before it is remembered: after a crash in between, the member finds its words in the chat. */
  #finish(reply: TurnResult): GroupTurnResult {
    const { stopReason, toolCalls, message } = reply;
    const text = stopReason === 'refusal' ? '' : reply.text.trim() || this.#lastText;
    const hasSpoken = this.#say(text, reply);
    if (text && !hasSpoken) return 'quiet';
    if (toolCalls.length > 0 || message.text.trim()) this.#session.appendLastReply(reply);
    const { group, vorl } = this.#options.seat;
    markOwnRead(this.#context, this.#session, group.id, ({ authorId }) => authorId === vorl.id);
    if (hasSpoken) return 'said';
    return this.#saysNothing || stopReason === 'refusal' ? 'quiet' : 'nothing';
  }

  #say(text: string, { reasoning }: TurnResult): boolean {
    if (!text) return false;
    return this.#options.say(text, reasoning?.text ? { thought: reasoning } : {}) !== null;
  }

  /** Answers whether nothing is left to do afterwards. */
  async #runTools({ message, text, toolCalls }: TurnResult): Promise<boolean> {
    const { seat, messages, signal } = this.#options;
    this.#session.append(message);
    const handled = await runToolCalls(
      this.#context,
      {
        vorl: seat.vorl,
        task: null,
        session: 'group',
        mode: 'active',
        ownerMessage: asOneMessage(messages),
        signal,
        groupId: seat.group.id,
      },
      toolCalls,
      this.#done,
    );
    signal.throwIfAborted();
    const results = toolResultsOf(handled.map(({ call }) => call));
    this.#session.append({ role: 'tool_results', results });
    this.#soFar.results.push(...results);

    const names = results.map(({ name }) => name);
    const onlyQuietTools = results.every(({ name, isError }) => !isError && QUIET_TOOLS.has(name));
    this.#lastText = text.trim() || this.#lastText;
    const needsNoWords = names.includes('pass') || names.every((name) => name === 'react');
    return onlyQuietTools && (this.#lastText !== '' || needsNoWords);
  }

  #showThinking(): void {
    const { group, vorl } = this.#options.seat;
    this.#context.bus.emit({
      type: 'vorl.typing',
      vorlId: group.id,
      authorId: vorl.id,
      taskId: null,
      delta: '',
      thinking: true,
    });
  }
}
