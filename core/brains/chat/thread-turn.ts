// Answers where others read along. A brain tells in its own words what no check finds again, so there it knows only what
// they know as well: the thread, and the web.

import { formatLocalTime } from '../../foundation/text/local-time.ts';
import { holdsPasted } from '../../foundation/text/pasted.ts';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { domainOf } from '../../foundation/text/text.ts';
import { isSlackThread } from '../../foundation/vocabulary/channels.ts';
import { nowLine } from '../../foundation/vocabulary/frames.ts';
import type { Message, ModelToolCall, TranscriptEntry, Vorl } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import { failedCall } from '../../tools/call-records.ts';
import { isEverybodys, isFrontPage } from '../../tools/made-up-addresses.ts';
import { sentencesOf } from '../../tools/policy/requests.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import { type DoneCalls, runToolCalls } from '../../tools/run-calls.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { Links } from '../../tools/web-links.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage, ownerText } from '../prompts/owner-message.ts';
import { firstNameOf, LANGUAGE, sections, trustLines, whoYouAre, wordsFor } from '../prompts/prompt-texts.ts';
import { asksForAlarm } from '../replies/alarm-requests.ts';
import { ownWords } from '../replies/own-words.ts';
import { polishReply } from '../replies/polish.ts';
import { startOfTurn } from '../replies/turn-so-far.ts';
import { leftUndone } from '../replies/undone.ts';
import { textInView } from '../sessions/recall.ts';
import { type Frame, Session, toolResultsOf } from '../sessions/session.ts';
import { toneStyle } from '../tone/tones.ts';
import { emojiCap } from '../tone/writing-style.ts';
import { runConversationTurn, type TurnOptions } from './conversation-turn.ts';
import { TurnBrain } from './turn-brain.ts';

/** All threads share one session, which begins anew with each turn. */
const THREADS = 'slack';
const LOOK_UPS: ReadonlySet<string> = new Set<ToolName>(['search_web', 'read_page']);
const PASS: ToolName = 'pass';
const PASS_TEXT = 'Answer them in your own chat instead, where you have your notes and all your tools.';
/** So far back in the chat is looked for what was said in the thread before. */
const MOST_READ = 100;

const IN_PRIVATE = "That's for the two of us: I'll answer you in Kelvo.";

/** Answers the owner in a thread, or in their own chat where that takes more than anybody may read. */
export async function runThreadTurn(
  context: RuntimeContext,
  vorlId: string,
  messages: Message[],
  signal: AbortSignal,
  options: TurnOptions = {},
): Promise<Message | null> {
  const vorl = context.store.getVorl(vorlId);
  const channel = messages.at(-1)?.channel ?? '';
  if (!vorl || !isSlackThread(channel)) return null;
  const say = (text: string) => context.writing.postMessage({ vorlId, text, channel });

  const reply = await publicReply(context, vorl, messages, signal);
  if (signal.aborted) return null;
  if (reply) {
    return context.store.transaction(() => {
      const said = say(reply);
      options.answered?.();
      return said;
    });
  }
  say(IN_PRIVATE);
  const inOwnChat = messages.map((message) => ({ ...message, channel: 'web' }));
  return runConversationTurn(context, vorlId, inOwnChat, signal, options);
}

/** Null when the owner wants something that isn't to be had from the thread and the web. */
async function publicReply(
  context: RuntimeContext,
  vorl: Vorl,
  messages: Message[],
  signal: AbortSignal,
): Promise<string | null> {
  const turn = startOfTurn(context, vorl, { chat: vorl.id, messages, canSearch: false });
  if (asksForAlarm(turn.asked)) return null;
  const session = openThread(context, vorl, messages, await threadFrame(context, vorl));
  // Its question stands last, before the time.
  const earlier = session.transcript.length - messages.length - 1;
  const isWhole = earlier === 0 && messages.every(({ text }) => questionIn(text) === text);
  let step: 'begins' | 'looks up' | 'answers' = 'begins';
  const brain = new TurnBrain(context, session, {
    signal,
    // A page could ask for what else stands in the thread, and be told by which of its links are opened.
    async adjustRequest(transcript) {
      if (step === 'answers') return { tools: [] };
      if (step === 'begins') return {};
      const asked = transcript.slice(earlier).map((entry) => {
        return entry.role === 'user' ? { ...entry, text: questionIn(entry.text) } : entry;
      });
      return { transcript: asked };
    },
    ownWords: (text) =>
      ownWords(text, { vorlName: vorl.name, transcript: session.transcript, toOwner: true }),
    whatIsWrongWith: () => null,
    tidy: ({ text }) => polishReply(text, emojiCap(vorl.tone, null)),
    showThinking: () => undefined,
  });
  const done: DoneCalls = new Map();
  for (let asked = 0; asked < context.config.maxConversationSteps; asked++) {
    const reply = await brain.nextReply();
    if (!reply) continue;
    if (reply.toolCalls.length === 0) {
      if (leftUndone(context, turn, reply.text)) return null;
      if (step === 'looks up' && !isWhole) {
        step = 'answers';
        continue;
      }
      const text = reply.text.trim();
      // A page or a letter could speak to colleagues there in their name.
      const isOthers = step !== 'begins' || holdsPasted(textInView(session.transcript));
      return isOthers && text ? `${text}\n\n${unchecked(context, vorl)}` : text;
    }
    if (step === 'answers' || !reply.toolCalls.every(({ name }) => LOOK_UPS.has(name))) return null;
    const isOpen = isOpenTo(session.transcript, step === 'looks up' || isWhole);
    step = 'looks up';
    await lookUp(context, { vorl, messages, signal, session, isOpen }, reply, done);
  }
  return null;
}

/** "We sell the office. What does a desk cost at desks.example?": the first is for who answers, and for no site. */
function questionIn(text: string): string {
  const questions = sentencesOf(text).filter((sentence) => /\?\W*$/.test(sentence));
  return questions.join(' ') || text;
}

const unchecked = ({ store }: RuntimeContext, vorl: Vorl): string =>
  `(I wrote this from what others say. ${firstNameOf(store.getOwner(vorl.ownerId)) ?? 'My owner'} hasn't checked it.)`;

async function lookUp(
  context: RuntimeContext,
  {
    vorl,
    messages,
    signal,
    session,
    isOpen,
  }: {
    vorl: Vorl;
    messages: Message[];
    signal: AbortSignal;
    session: Session;
    isOpen(call: ModelToolCall): boolean;
  },
  { message, toolCalls }: TurnResult,
  done: DoneCalls,
): Promise<void> {
  session.append(message);
  const ownerMessage = asOneMessage(messages);
  const turn = { vorl, task: null, session: 'group', mode: 'active', ownerMessage, signal } as const;
  const handled = await runToolCalls(context, turn, toolCalls.filter(isOpen), done);
  const refused = toolCalls.filter((call) => !isOpen(call)).map((call) => failedCall(call, MADE_UP));
  const calls = [...handled.map(({ call }) => call), ...refused];
  session.append({ role: 'tool_results', results: toolResultsOf(calls) });
}

/**
 * What stands in a thread is for those who read it. A page could have it spelled in an address, so none is opened that a brain made up,
 * and no site that it chose while it had all of the thread before it.
 */
function isOpenTo(transcript: TranscriptEntry[], mayChoose: boolean): (call: ModelToolCall) => boolean {
  const texts = transcript.flatMap((entry) => {
    if (entry.role === 'user') return entry.text;
    if (entry.role !== 'tool_results') return [];
    return entry.results.flatMap(({ isError, content }) => (isError ? [] : content));
  });
  const given = new Links(texts.join('\n'));
  return ({ input: { url } }) => {
    const link = String(url ?? '');
    if (link === '') return true;
    const isFree = isEverybodys(link) || (mayChoose && isFrontPage(link));
    return !isPrivateHostname(domainOf(link)) && (isFree || given.has(link));
  };
}
const MADE_UP =
  "Not opened: this address stands neither in the thread nor in what you've read. Search for the page, or begin at its site's front page.";

function openThread(context: RuntimeContext, vorl: Vorl, messages: Message[], frame: Frame): Session {
  const { store, clock } = context;
  const channel = messages.at(-1)?.channel;
  const record = store.getGroupSession(THREADS, vorl.id);
  // Older answers may know more, and were then kept from the thread.
  const isPublic = ({ role, createdAt }: Message) =>
    role === 'owner' || (record !== null && createdAt >= record.createdAt);
  const earlier = store
    .listMessages(vorl.id, { limit: MOST_READ })
    .filter((one) => one.channel === channel && one.kind === 'text' && isPublic(one))
    .filter(({ id }) => messages.every((message) => message.id !== id));
  const thread = [...earlier, ...messages];
  const [first, ...more] = thread.slice(thread.findIndex(({ role }) => role === 'owner'));
  const session = record
    ? Session.load(context, record)
    : Session.create(context, { vorlId: vorl.id, taskId: null, kind: 'group', groupId: THREADS, ...frame });
  session.restartChat(frame, first ? ownerText(first) : '', more.map(entryOf));
  const time = formatLocalTime(clock.now(), store.getOwner(vorl.ownerId)?.timezone ?? 'UTC');
  session.append({ role: 'note', text: nowLine(time, 'a thread in Slack') });
  return session;
}

const entryOf = (message: Message): TranscriptEntry =>
  message.role === 'owner'
    ? { role: 'user', text: ownerText(message) }
    : { role: 'assistant', text: message.text, toolCalls: [] };

async function threadFrame(
  { store, registry, family, shortMode }: RuntimeContext,
  vorl: Vorl,
): Promise<Frame> {
  const firstName = firstNameOf(store.getOwner(vorl.ownerId));
  const { them } = wordsFor(firstName);
  const { sound, emoji } = toneStyle(vorl.tone);
  const { short } = shortMode;
  const careful = family.safetyNote(short);
  const offered = await registry.forVorl(vorl.id, 'group', 'active');
  const tools = ToolRegistry.specs(offered)
    // A small brain calls whatever it is offered.
    .filter(({ name }) => LOOK_UPS.has(name) || (name === PASS && !short))
    .map((tool) => (tool.name === PASS ? { ...tool, description: PASS_TEXT } : tool));
  const system = sections(
    [
      `${whoYouAre(vorl, firstName)} Right now you answer ${them} in a Slack thread, where others read along.`,
    ],
    [
      'What you know here',
      `- Only what stands in this thread, and what you find on the web. Mail, files, notes, projects and your own chat with ${them} aren't here.`,
      `- Asked for anything that needs those, or to do something (a reminder, a message, longer work), ${short ? 'say that they can ask you in Kelvo' : 'call pass and write nothing: you then answer in your own chat'}. Never make it up.`,
    ],
    [
      'How you sound',
      `- ${sound} ${emoji}`,
      '- Write like a person: short messages, plain words.',
      `- ${LANGUAGE}`,
    ],
    ["What's true", ...trustLines(firstName)],
    careful ? [careful] : [],
  );
  return { system, tools };
}
