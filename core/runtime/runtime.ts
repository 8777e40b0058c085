import { MemoryService } from '../brains/memory/memory-service.ts';
import { DocumentToolProvider } from '../files/document-tools.ts';
import { type Clock, systemClock } from '../foundation/clock.ts';
import { EventBus } from '../foundation/events.ts';
import { type Logger, silentLogger } from '../foundation/logger.ts';
import { DEFAULT_RUNTIME_CONFIG, type RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/storage/store.ts';
import { Vault } from '../foundation/storage/vault.ts';
import type {
  Approval,
  Document,
  Feedback,
  FolderGrant,
  Message,
  Owner,
  Routine,
  Rule,
  Task,
  Trigger,
  Vorl,
} from '../foundation/vocabulary/records.ts';
import type { Region } from '../foundation/vocabulary/region.ts';
import type { ModelRouter } from '../models/router.ts';
import { AutoReviewer } from '../tools/policy/reviewer.ts';
import { ToolRegistry } from '../tools/registry.ts';
import type { Tool } from '../tools/tool.ts';
import { BUILTIN_TOOLS, toolGate } from './built-in-tools/catalogue.ts';
import type {
  CallEnder,
  FetchedText,
  HandedIn,
  NewMessage,
  NewRoutine,
  NewTask,
  RuleInput,
  RuntimeServices,
  ServiceContext,
} from './context.ts';
import { GroupService } from './groups/group-service.ts';
import { Lifecycle } from './lifecycle.ts';
import type { Attachments, Computer, FamilyLimits, Groups } from './neighbours.ts';
import { Farewell } from './people/farewell.ts';
import { type FeedbackInput, Reactions } from './people/feedback.ts';
import { type Onboarding, Owners, type RegionChange } from './people/owners.ts';
import { completeReminder } from './people/reminders.ts';
import { Suggestions } from './people/suggestions.ts';
import { type NewVorl, type VorlChange, Vorls } from './people/vorls.ts';
import { noSignIn, standIns } from './stand-ins.ts';
import { Research } from './standing/research.ts';
import { type RoutineChange, Routines } from './standing/routines.ts';
import { addRule, deleteRule, updateRule } from './standing/rules.ts';
import { type NewTrigger, Triggers } from './standing/triggers.ts';
import { RuntimeState } from './state.ts';
import { Calls } from './talk/calls.ts';
import { ChatUpkeep } from './talk/chat-upkeep.ts';
import { CheckIns } from './talk/check-ins.ts';
import { Conversations, type OwnerMessageOptions } from './talk/conversations.ts';
import { VorlRelay, vorlProvider } from './talk/relay.ts';
import { ReplySpeeds } from './talk/reply-speeds.ts';
import { ShortMode } from './talk/short-mode.ts';
import { type Recording, VoiceReplies } from './talk/voice-replies.ts';
import { type DeviceFetch, WebAccess } from './web/web-access.ts';
import { Approvals, type Decision, type DecisionOptions } from './work/approvals.ts';
import { Computers } from './work/computers.ts';
import { deleteDocument, handIn } from './work/documents.ts';
import { Projects } from './work/projects.ts';
import { WaitingCalls } from './work/waiting-calls.ts';
import { Writing } from './writing.ts';

export interface VorlRuntimeOptions {
  store: Store;
  router: ModelRouter;
  /** 32 bytes that seal the owner's secrets. */
  vaultKey: Uint8Array;
  clock?: Clock;
  config?: Partial<RuntimeConfig>;
  bus?: EventBus;
  log?: Logger;
  /** Names of built-in tools to leave out. */
  withoutTools?: string[];
  extraTools?: Tool[];
  /** Whether routines, research and learning run here; a phone passes false. */
  background?: boolean;
  computerFactory: (vorlId: string) => Computer;
  /** How this device fetches from the web, where it can't be left to Kelvo. */
  fetchImpl?: DeviceFetch;
  attachments?: Attachments;
}

/**
 * The running system: builds the services in order, wires them, and hands each operation on.
 * What an operation does stands with its service.
 */
export class VorlRuntime implements RuntimeServices {
  readonly store: Store;
  readonly router: ModelRouter;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  readonly bus: EventBus;
  readonly log: Logger;
  readonly registry: ToolRegistry;
  readonly memory: MemoryService;
  readonly vault: Vault;
  readonly attachments: Attachments | null;
  readonly family = standIns.family;
  readonly groups: Groups;
  readonly mailAddresses = standIns.mailAddresses;
  readonly webmail = standIns.webmail;
  readonly signInTarget = noSignIn;

  /** What every service and engine is given. */
  readonly context: ServiceContext;
  readonly #approvals: Approvals;
  readonly #waitingCalls: WaitingCalls;
  readonly #conversations: Conversations;
  readonly #relay: VorlRelay;
  readonly #projects: Projects;
  readonly #upkeep: ChatUpkeep;
  readonly #calls: Calls;
  readonly #voiceReplies: VoiceReplies;
  readonly #shortMode: ShortMode;
  readonly #replySpeeds: ReplySpeeds;
  readonly #routines: Routines;
  readonly #triggers: Triggers;
  readonly #suggestions: Suggestions;
  readonly #reactions: Reactions;
  readonly #vorls: Vorls;
  readonly #owners: Owners;
  readonly #computers: Computers;
  readonly #farewell: Farewell;
  readonly #web: WebAccess;
  readonly #lifecycle: Lifecycle;

  constructor(options: VorlRuntimeOptions) {
    const { log = silentLogger, withoutTools = [], extraTools = [], background = true } = options;
    this.store = options.store;
    this.router = options.router;
    this.clock = options.clock ?? systemClock;
    this.config = { ...DEFAULT_RUNTIME_CONFIG, ...options.config };
    this.log = log;
    this.bus =
      options.bus ?? new EventBus((error) => log.error('a listener failed', { error: String(error) }));
    this.memory = new MemoryService(this.store, this.clock);
    this.vault = new Vault(this.store, options.vaultKey, this.clock);
    this.attachments = options.attachments ?? null;

    const builtinTools = BUILTIN_TOOLS.filter(({ name }) => !withoutTools.includes(name));
    this.registry = new ToolRegistry([...builtinTools, ...extraTools]);
    this.registry.setGate(toolGate(this.family, background));

    this.#shortMode = new ShortMode(this);
    const context = this.#buildContext();
    this.context = context;
    this.#replySpeeds = new ReplySpeeds(context);
    this.#web = new WebAccess(context, options.fetchImpl);
    this.#computers = new Computers(options.computerFactory);

    this.#approvals = new Approvals(context);
    this.#waitingCalls = new WaitingCalls(context, this.#approvals);
    this.#conversations = new Conversations(context);
    this.#relay = new VorlRelay(context, this.#conversations);
    this.#projects = new Projects(context, this.#approvals, this.#relay);
    this.groups = new GroupService(context);
    this.#upkeep = new ChatUpkeep(context, this.#conversations);
    this.#calls = new Calls(context, this.#conversations, this.#upkeep);
    this.#voiceReplies = new VoiceReplies(context);

    this.#routines = new Routines(context);
    this.#triggers = new Triggers(context);
    this.#suggestions = new Suggestions(context);
    this.#reactions = new Reactions(context);
    this.#vorls = new Vorls(context, this.#projects);
    this.#owners = new Owners(context, this.#vorls);
    this.#owners.fillRegions();
    this.#farewell = new Farewell(context, {
      conversations: this.#conversations,
      calls: this.#calls,
      computers: this.#computers,
    });
    this.registry.addProvider(vorlProvider(this.#relay));
    this.registry.addProvider(new DocumentToolProvider(this.store));

    const research = new Research(context);
    const checkIns = new CheckIns(context, this.#conversations);
    this.#lifecycle = new Lifecycle(context, {
      projects: this.#projects,
      conversations: this.#conversations,
      calls: this.#calls,
      everySecond: [
        (now) => background && this.#routines.runDue(now),
        (now) => this.#waitingCalls.wakeTimers(now),
        (now) => this.#approvals.expire(now),
        (now) => background && research.startDue(now),
        (now) => checkIns.run(now),
        () => this.#projects.schedule(),
        (now) => this.#upkeep.compactChats(now),
        (now) => this.#calls.watch(now),
      ],
    });
  }

  #buildContext(): ServiceContext {
    const { store, bus, clock } = this;
    const state = new RuntimeState(this.log);
    const writing = new Writing({
      store,
      bus,
      clock,
      onProjectActivity: (taskId, line) => this.#projects.cards.showProgress(taskId, line),
    });
    return {
      ...standIns,
      store,
      bus,
      clock,
      state,
      writing,
      router: this.router,
      registry: this.registry,
      reviewer: new AutoReviewer(this.router),
      memory: this.memory,
      vault: this.vault,
      config: this.config,
      log: this.log,
      services: this,
      family: this.family,
      attachments: this.attachments,
      brain: this.#shortMode,
      chat: {
        quiet: (signal) => state.quiet(signal),
        interruptions: () => state.interruptions(),
      },
      postMessage: (input) => writing.postMessage(input),
      activity: (vorlId, taskId, type, summary, data) =>
        writing.recordActivity(vorlId, taskId, type, summary, data),
      saveTask: (task) => this.#projects.save(task),
      onTaskWaiting: ({ id }) => this.#waitingCalls.lookAgain(id),
      onTaskFinished: (task) => this.#projects.onFinished(task),
      recordReply: (vorlId, timing) => this.#replySpeeds.record(vorlId, timing),
      vorlsNote: (vorlId) => this.#relay.note(vorlId),
    };
  }

  start(): void {
    this.#lifecycle.start();
  }

  stop(): Promise<void> {
    return this.#lifecycle.stop();
  }

  tick(): void {
    this.#lifecycle.tick();
  }

  idle(timeoutMs?: number): Promise<void> {
    return this.#lifecycle.idle(timeoutMs);
  }

  recover(): void {
    this.#lifecycle.recover();
  }

  // People

  onboard(input: Onboarding): { owner: Owner; vorl: Vorl } {
    return this.#owners.onboard(input);
  }

  setOwnerRegion(ownerId: string, change: RegionChange): Owner {
    return this.#owners.setRegion(ownerId, change);
  }

  region(): Region | null {
    return this.#owners.region();
  }

  setVorlsTalk(on: boolean): Owner {
    return this.#owners.setVorlsTalk(on);
  }

  limits(): FamilyLimits {
    return this.#vorls.limits();
  }

  createVorl(ownerId: string, input: NewVorl): Vorl {
    return this.#vorls.create(ownerId, input);
  }

  updateVorl(vorlId: string, change: VorlChange): Vorl {
    return this.#vorls.update(vorlId, change);
  }

  updateVorlProfile(vorlId: string, { bio }: { bio: string }): Vorl {
    return this.#vorls.update(vorlId, { bio });
  }

  pauseVorl(vorlId: string): Vorl {
    return this.#vorls.pause(vorlId);
  }

  resumeVorl(vorlId: string): Vorl {
    return this.#vorls.resume(vorlId);
  }

  /** Deletes the vorl with everything it owns. */
  resetVorl(vorlId: string): Promise<void> {
    this.context.writing.requireVorl(vorlId);
    return this.#farewell.remove(vorlId);
  }

  computerFor(vorlId: string): Computer {
    return this.#computers.for(vorlId);
  }

  folders(vorlId: string): FolderGrant[] {
    this.context.writing.requireVorl(vorlId);
    return this.store.listFolderGrants(vorlId);
  }

  // Talk

  postMessage(input: NewMessage): Message {
    return this.context.writing.postMessage(input);
  }

  sendOwnerMessage(vorlId: string, text: string, channel?: string, options?: OwnerMessageOptions): Message {
    return this.#conversations.sendOwnerMessage(vorlId, text, channel, options);
  }

  sendGroupMessage(groupId: string, text: string, replyTo: string | null = null): Message {
    return this.groups.send(groupId, text, replyTo);
  }

  introduce(vorlId: string): void {
    this.#conversations.introduce(vorlId);
  }

  isThinking(vorlId: string): boolean {
    return this.#conversations.isThinking(vorlId);
  }

  interrupt(vorlId: string): boolean {
    return this.#conversations.interrupt(vorlId);
  }

  warm(vorlId: string, options?: { call?: boolean }): void {
    this.#upkeep.warm(vorlId, options);
  }

  startCall(vorlId: string): { call: Message; greeting: Message } {
    return this.#calls.start(vorlId);
  }

  endCall(vorlId: string, callId: string, endedBy?: CallEnder, why?: string): Message {
    return this.#calls.end(vorlId, callId, endedBy, why);
  }

  claimVoiceReply(messageId: string): boolean {
    return this.#voiceReplies.claim(messageId);
  }

  finishVoiceReply(messageId: string, recording: Recording): Promise<Message> {
    return this.#voiceReplies.finish(messageId, recording);
  }

  failVoiceReply(messageId: string): Message {
    return this.#voiceReplies.fail(messageId);
  }

  completeReminder(messageId: string): Message {
    return completeReminder(this.context, messageId);
  }

  react(messageId: string, who: string, emoji: string | null): Message {
    return this.#reactions.react(messageId, who, emoji);
  }

  giveFeedback(vorlId: string, input: FeedbackInput): Feedback {
    return this.#reactions.giveFeedback(vorlId, input);
  }

  // Work

  startTask(input: NewTask): Task {
    return this.#projects.start(input);
  }

  cancelTask(taskId: string, reason?: string): Task | null {
    return this.#projects.cancel(taskId, reason);
  }

  getTask(taskId: string): Task | null {
    return this.store.getTask(taskId);
  }

  decideApproval(approvalId: string, decision: Decision, options?: DecisionOptions): Approval {
    return this.#approvals.decide(approvalId, decision, options);
  }

  askQuestion(task: Task, callId: string, question: string, options: string[]): Message {
    return this.#waitingCalls.askQuestion(task, callId, question, options);
  }

  answerQuestion(questionId: string, answer: string, vorlId: string): boolean {
    return this.#waitingCalls.answerQuestion(questionId, answer, vorlId);
  }

  handIn(work: HandedIn): Document {
    return handIn(this.context, work);
  }

  deleteDocument(documentId: string): Document | null {
    return deleteDocument(this.context, documentId);
  }

  acceptSuggestion(messageId: string): Task | null {
    return this.#suggestions.accept(messageId);
  }

  dismissSuggestion(messageId: string): Message {
    return this.#suggestions.dismiss(messageId);
  }

  // Standing orders

  addRule(vorlId: string, input: RuleInput): Rule {
    return addRule(this.context, vorlId, input);
  }

  updateRule(vorlId: string, ruleId: string, change: Partial<RuleInput>): Rule {
    return updateRule(this.context, vorlId, ruleId, change);
  }

  deleteRule(vorlId: string, ruleId: string): void {
    deleteRule(this.context, vorlId, ruleId);
  }

  createRoutine(input: NewRoutine): Routine {
    return this.#routines.create(input);
  }

  updateRoutine(vorlId: string, routineId: string, change: RoutineChange): Routine {
    return this.#routines.update(vorlId, routineId, change);
  }

  deleteRoutine(vorlId: string, routineId: string): void {
    this.#routines.delete(vorlId, routineId);
  }

  setRoutineStatus(
    vorlId: string,
    routineId: string,
    status: 'active' | 'paused' | 'deleted',
  ): Routine | null {
    return this.#routines.setStatus(vorlId, routineId, status);
  }

  createTrigger(vorlId: string, input: NewTrigger): Trigger {
    return this.#triggers.create(vorlId, input);
  }

  listTriggers(vorlId: string): Trigger[] {
    return this.#triggers.list(vorlId);
  }

  deleteTrigger(vorlId: string, triggerId: string): void {
    this.#triggers.delete(vorlId, triggerId);
  }

  fireTrigger(triggerId: string, secret: string, payload: string): Task {
    return this.#triggers.fire(triggerId, secret, payload);
  }

  // The web

  get searchEngines(): string[] {
    return this.#web.searchEngines;
  }

  webSearchEnabled(): boolean {
    return this.#web.searchEnabled;
  }

  setWebSearchEnabled(on: boolean): void {
    this.#web.enableSearch(on);
  }

  searchWeb(query: string, count: number, signal?: AbortSignal, options?: { country?: string }) {
    return this.#web.searchWeb(query, count, signal, options);
  }

  fetchUrl(url: string, signal?: AbortSignal): Promise<FetchedText> {
    return this.#web.fetchUrl(url, signal);
  }

  fetchHtml(url: string, signal?: AbortSignal, options?: { headers?: Record<string, string> }) {
    return this.#web.fetchHtml(url, signal, options);
  }

  // The brain

  get brain(): { readonly short: boolean } {
    return this.#shortMode;
  }

  setShortMode(on: boolean): void {
    this.#shortMode.set(on);
  }

  replySpeeds() {
    return this.#replySpeeds.list();
  }
}
