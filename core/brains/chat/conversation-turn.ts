import { newId } from '../../foundation/identifiers.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import type { AttachmentRef } from '../../foundation/vocabulary/message-data.ts';
import type { MessageKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { JsonObject, Message, TranscriptEntry, Vorl } from '../../foundation/vocabulary/records.ts';
import type { TurnRequest, TurnResult } from '../../models/model.ts';
import { type DoneCalls, runToolCalls } from '../../tools/run-calls.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { WHATSAPP_READY } from '../prompts/connect-notes.ts';
import {
  asOneMessage,
  filesOf,
  imagesOf,
  ownerLine,
  ownerText,
  picturesNote,
} from '../prompts/owner-message.ts';
import { offers } from '../prompts/prompt-texts.ts';
import { answerThisNote } from '../prompts/runtime-note.ts';
import { ownWords } from '../replies/own-words.ts';
import { polishReply } from '../replies/polish.ts';
import { rewriteReason } from '../replies/reply-review.ts';
import { asksForText, needsCurrentInfo, requests } from '../replies/requests.ts';
import { LOOKUP_TOOLS } from '../replies/telling-tools.ts';
import { hasSearched, startOfTurn, type TurnSoFar } from '../replies/turn-so-far.ts';
import { leftUndone } from '../replies/undone.ts';
import { openConversation } from '../sessions/compaction.ts';
import { type Session, toolResultsOf } from '../sessions/session.ts';
import { markOwnRead } from '../sessions/unread.ts';
import { capEmoji } from '../tone/emoji.ts';
import { checkingPhrase } from '../tone/tones.ts';
import { emojiCap, type WritingStyle } from '../tone/writing-style.ts';
import { needsThought } from './call-talk.ts';
import { picturesForBrain, withQuestionsLast, withText } from './chat-frame.ts';
import { ownerStyle, turnNote } from './chat-note.ts';
import { doForgotten, type MakeCall } from './forgotten.ts';
import { TurnBrain } from './turn-brain.ts';
import { TurnVoice } from './turn-voice.ts';

/** After these there is nothing more to say. */
const QUIET_TOOLS: ReadonlySet<string> = new Set<ToolName>(['react', 'remember', 'forget', 'end_call']);

/** "Thanks a lot!", in words. */
const LONGEST_REMARK = 3;

/** Only a chat's own tools post these outside of projects, and their results tell the brain. */
const SHOWN_BY_TOOLS: ReadonlySet<MessageKind> = new Set(['cards', 'connect', 'file']);

const CUT_OFF = 'My reply got cut off before I could say anything. Could you ask me again?';
const TANGLED = 'I got a bit tangled up there — could you say that again?';
const REFUSED = "I can't help with that one.";

// Told to the brain.
const UNANSWERED = "That's empty, and they're still waiting for your answer.";
const LOOK_IT_UP =
  "If this needs current information, look it up with search_web before you answer (then read_page on a result if you need more), and answer from what you find. Don't say you searched unless you did.";

export interface TurnOptions {
  /** A word to the vorl that no owner typed. */
  note?: string;
  /** Where to answer when the owner wrote nothing. */
  channel?: string;
  /** Stores that the messages have their answer, in one step with it. */
  answered?: () => void;
}

/**
 * Answers what the owner wrote, all of it together, and gives the last message that the vorl posted. Throws when its
 * brain can't think.
 */
export async function runConversationTurn(
  context: RuntimeContext,
  vorlId: string,
  messages: Message[],
  signal: AbortSignal,
  { note, channel = 'web', answered = () => undefined }: TurnOptions = {},
): Promise<Message | null> {
  const vorl = context.store.getVorl(vorlId);
  if (!vorl || (messages.length === 0 && !note)) return null;

  const session = await openConversation(context, vorl, messages);
  const voice = new TurnVoice(context, vorl, messages.at(-1)?.channel ?? channel);
  const turn = new ConversationTurn(context, { vorl, messages, signal, session, voice, answered });
  turn.listen(note);
  await turn.readFiles();
  return turn.answer();
}

interface TurnParts {
  vorl: Vorl;
  messages: Message[];
  signal: AbortSignal;
  session: Session;
  voice: TurnVoice;
  answered: () => void;
}

class ConversationTurn {
  readonly #context: RuntimeContext;
  readonly #vorl: Vorl;
  readonly #messages: Message[];
  readonly #signal: AbortSignal;
  readonly #session: Session;
  readonly #voice: TurnVoice;
  readonly #answered: () => void;
  readonly #style: WritingStyle | null;
  readonly #soFar: TurnSoFar;
  readonly #brain: TurnBrain;
  readonly #done: DoneCalls = new Map();
  /** What stood last in the chat when the turn began. */
  readonly #lastBefore: string | undefined;

  constructor(context: RuntimeContext, { vorl, messages, signal, session, voice, answered }: TurnParts) {
    this.#context = context;
    this.#vorl = vorl;
    this.#messages = messages;
    this.#signal = signal;
    this.#session = session;
    this.#voice = voice;
    this.#answered = answered;
    this.#lastBefore = this.#lastInChat()?.id;
    this.#style = ownerStyle(context, vorl.id, voice.channel);
    const canSearch = offers(session.record.tools, 'search_web') && context.web.searchEnabled();
    this.#soFar = startOfTurn(context, vorl, { chat: vorl.id, messages, canSearch });
    this.#brain = new TurnBrain(context, session, {
      signal,
      // Nobody waits that long on a call.
      thinksDeeply: !voice.call && messages.some(({ data }) => data.think === true),
      adjustRequest: (transcript) => this.#forPicturesAndCalls(transcript),
      ownWords: (text) => {
        const { transcript } = session;
        return ownWords(text, { vorlName: vorl.name, transcript, toOwner: messages.length > 0 });
      },
      whatIsWrongWith: (reply) => this.#whatIsWrongWith(reply),
      tidy: (reply) => this.#tidy(reply),
      showThinking: () => voice.showThinking(),
      takeBack: () => voice.takeBack(),
    });
  }

  /** Takes the owner's messages into the chat, and after them what the brain should know right now. */
  listen(note?: string): void {
    const { channel, call } = this.#voice;
    const aboutNow = turnNote(this.#context, this.#session, this.#vorl, {
      messages: this.#messages,
      channel,
      greeting: call && String(call.data.greeting ?? 'Hello!'),
      style: this.#style,
    });
    const notes = [
      aboutNow,
      note,
      picturesNote(this.#messages, this.#context.router.brain.vision === true),
      this.#mayNeedSearch() && LOOK_IT_UP,
      !this.#context.shortMode.short && answerThisNote(this.#messages.map(ownerText)),
    ];
    this.#session.append(...this.#newEntries(), { role: 'note', text: notes.filter(Boolean).join('\n\n') });
    if (aboutNow.includes(WHATSAPP_READY)) this.#context.whatsapp.warm(this.#vorl.id);
  }

  /** A small brain answers from a file's name alone, so it reads the files before it is asked. */
  async readFiles(): Promise<void> {
    for (const { id } of this.#filesToRead()) await this.#call('read_attachment', { id });
  }

  /** Makes a call in place of the brain, which finds it in its chat. */
  async #call(name: ToolName, input: JsonObject): Promise<void> {
    const toolCalls = [{ id: newId('call'), name, input }];
    this.#session.append({ role: 'assistant', text: '', toolCalls });
    await this.#runTools({ text: '', toolCalls, isOwners: true });
  }

  #filesToRead(): AttachmentRef[] {
    const files = this.#context.shortMode.short ? this.#messages.flatMap(filesOf) : [];
    return files.filter(({ type }) => !type.startsWith('image/'));
  }

  /** A small brain that is offered tools calls one in place of an answer, whatever it has read. */
  #needsNoTools(): boolean {
    const { asked } = this.#soFar;
    return this.#filesToRead().length > 0 && requests(asked).some((request) => request.includes('?'));
  }

  /** What is asked beside a file is answered from the file. */
  #mayNeedSearch(): boolean {
    const { canSearch, asked } = this.#soFar;
    return canSearch && needsCurrentInfo(asked) && this.#messages.flatMap(filesOf).length === 0;
  }

  /** Asks the brain, runs the tools it wants, and so on until it has said its last word. */
  async answer(): Promise<Message | null> {
    for (let round = 0; round < this.#context.config.maxConversationSteps; round++) {
      if (this.#signal.aborted) return null;
      let reply: TurnResult | null;
      try {
        reply = await this.#brain.nextReply();
      } catch (error) {
        if (this.#signal.aborted) return null;
        await this.#settle('');
        throw error;
      }
      if (!reply) continue;
      if (reply.stopReason !== 'tool_use' || reply.toolCalls.length === 0) {
        return this.#finish(reply, reply.stopReason === 'refusal' ? '' : await this.#settle(reply.text));
      }
      this.#session.append(reply.message);
      this.#speakMeanwhile(reply, round);
      if (await this.#runTools(reply)) {
        const undone = await this.#settle(reply.text);
        if (undone) this.#voice.say(undone, reply, undone);
        this.#markOwnRead();
        return null;
      }
    }
    return this.#voice.notice(TANGLED);
  }

  /** Does what the brain forgot, and tells what is left undone. */
  async #settle(reply: string): Promise<string> {
    const call: MakeCall = (name, input) => this.#call(name, input);
    const unset = await doForgotten(this.#context, this.#soFar, reply, call);
    const undone = leftUndone(this.#context, this.#soFar, reply);
    return [undone?.denial, unset].filter(Boolean).join('\n\n');
  }

  /** A message whose answer a stop cut off comes again at the next start; the chat holds it already. */
  #newEntries(): TranscriptEntry[] {
    const known = new Set(this.#session.transcript.map((entry) => entry.role === 'user' && entry.messageId));
    return this.#messages
      .filter(({ id }) => !known.has(id))
      .map((message) => ({
        role: 'user',
        text: ownerLine(message),
        ...imagesOf(message),
        messageId: message.id,
      }));
  }

  async #forPicturesAndCalls(transcript: TranscriptEntry[]): Promise<Partial<TurnRequest>> {
    const isOnCall = this.#voice.call !== null;
    const chat = this.#context.shortMode.short ? withQuestionsLast(transcript) : transcript;
    return {
      transcript: await picturesForBrain(this.#context, this.#vorl.id, chat),
      quick: isOnCall,
      noThinking: isOnCall && !this.#needsThought(),
      ...(this.#needsNoTools() && { tools: [] }),
      // What a search found has to be checked before it is spoken.
      ...(isOnCall && !hasSearched(this.#soFar) && { onText: (delta: string) => this.#voice.stream(delta) }),
    };
  }

  #needsThought(): boolean {
    const { asked, said } = this.#soFar;
    return needsThought({ text: asked, lastVorl: said.at(-1) ?? '' });
  }

  #whatIsWrongWith(reply: TurnResult): string | null {
    if (reply.text.trim()) return rewriteReason(this.#context, reply, this.#soFar);
    return reply.stopReason === 'end' && this.#isStillWaitedFor() ? UNANSWERED : null;
  }

  /** Without stock phrases. */
  #tidy({ text }: TurnResult): string {
    const mostEmoji = this.#voice.call ? 0 : emojiCap(this.#vorl.tone, this.#style);
    return asksForText(this.#soFar.asked) ? capEmoji(text.trim(), mostEmoji) : polishReply(text, mostEmoji);
  }

  /** In one step: killed in between, Kelvo would answer twice, or take for said what its owner never saw. */
  #finish(reply: TurnResult, undone: string): Message | null {
    return this.#context.store.transaction(() => {
      // Its own words alone: a small brain would say the others again, when they are no longer true.
      this.#session.appendLastReply(reply);
      const said = this.#sayLast(withText(reply, [reply.text, undone].filter(Boolean).join('\n\n')), undone);
      this.#markOwnRead();
      this.#answered();
      return said;
    });
  }

  #markOwnRead(): void {
    const isShown = ({ role, kind, taskId, data }: Message) =>
      role === 'vorl' && !taskId && (SHOWN_BY_TOOLS.has(kind) || 'routineId' in data);
    const isOwn = (message: Message) => this.#voice.hasSaid(message) || isShown(message);
    markOwnRead(this.#context, this.#session, this.#vorl.id, isOwn);
  }

  #sayLast(reply: TurnResult, undone: string): Message | null {
    const { stopReason, toolCalls } = reply;
    const text = reply.text.trim() || (stopReason === 'refusal' ? REFUSED : '');
    if (!text && stopReason === 'max_tokens') return this.#voice.notice(CUT_OFF);
    if (!text) return this.#isStillWaitedFor() ? this.#voice.notice(TANGLED) : null;

    this.#hangUpAfter(text);
    const said = this.#voice.say(text, reply, undone);
    const onlyAnnounced = stopReason === 'max_tokens' && toolCalls.length > 0;
    return onlyAnnounced ? this.#voice.notice(TANGLED) : said;
  }

  /** Lets the owner read something before tools take their time. */
  #speakMeanwhile(reply: TurnResult, round: number): void {
    const names = reply.toolCalls.map(({ name }) => name);
    const text = reply.text.trim();
    if (text) {
      if (names.every((name) => QUIET_TOOLS.has(name))) this.#hangUpAfter(text);
      if (!this.#voice.hasUsed(text)) this.#voice.say(text, reply);
    } else if (!this.#voice.hasSpoken && names.some((name) => LOOKUP_TOOLS.has(name))) {
      const seed = `${this.#vorl.id}:${this.#messages.at(-1)?.id ?? ''}:${round}`;
      this.#voice.say(checkingPhrase(this.#vorl.tone, seed), reply);
    }
  }

  /** Answers whether nothing is left to say afterwards. */
  async #runTools({
    text,
    toolCalls,
    isOwners = false,
  }: Pick<TurnResult, 'text' | 'toolCalls'> & { isOwners?: boolean }): Promise<boolean> {
    const handled = await runToolCalls(
      this.#context,
      {
        vorl: this.#vorl,
        task: null,
        session: 'conversation',
        mode: 'active',
        ownerMessage: asOneMessage(this.#messages),
        isOwners,
        signal: this.#signal,
      },
      toolCalls,
      this.#done,
    );
    const results = toolResultsOf(handled.map(({ call }) => call));
    this.#session.append({ role: 'tool_results', results });
    this.#soFar.results.push(...results);
    for (const { call } of handled)
      if (call.name === ('update_routine' satisfies ToolName))
        this.#soFar.triedToChange.push(String(call.input.routine_id));

    const done = results.filter(({ isError }) => !isError).map(({ name }) => name);
    if (done.includes('send_voice_note' satisfies ToolName)) return true;
    const onlyQuietTools = done.length === results.length && done.every((name) => QUIET_TOOLS.has(name));
    const onlyReacted = done.every((name) => name === 'react') && this.#isEnoughToReact();
    return onlyQuietTools && (text.trim() !== '' || onlyReacted);
  }

  /** A heart is no answer to a question, and a small brain gives one for "wake me at 7" too. */
  #isEnoughToReact(): boolean {
    const { asked } = this.#soFar;
    const isRemark = !/\d/.test(asked) && wordsOf(asked).length <= LONGEST_REMARK;
    return !/[?？؟]/.test(asked) && (isRemark || !this.#context.shortMode.short);
  }

  /** The owner wrote and has no answer yet; a card is one, "Let me check" is none. */
  #isStillWaitedFor(): boolean {
    if (this.#messages.length === 0) return false;
    const newest = this.#lastInChat();
    // An answer to what was written before can come after their message.
    if (newest?.role === 'owner' || newest?.id === this.#lastBefore) return !this.#voice.hasSpoken;
    return newest?.kind === 'text' && LOOKUP_TOOLS.has(this.#soFar.results.at(-1)?.name ?? '');
  }

  #lastInChat(): Message | undefined {
    return this.#context.store.listMessages(this.#vorl.id, { limit: 1 })[0];
  }

  #hangUpAfter(reply: string): void {
    const newest = this.#messages.at(-1);
    if (newest) this.#voice.hangUpAfter(ownerText(newest), reply);
  }
}
