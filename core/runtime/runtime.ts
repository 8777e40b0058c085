import { GroupService } from '../brains/groups/group-service.ts';
import { MemoryService } from '../brains/memory/memory-service.ts';
import type { ModelRouter } from '../brains/models/router.ts';
import { DocumentToolProvider } from '../files/document-tools.ts';
import { type Clock, systemClock } from '../foundation/clock.ts';
import { type Logger, silentLogger } from '../foundation/logger.ts';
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
} from '../foundation/records.ts';
import type { Region } from '../foundation/region.ts';
import { DEFAULT_RUNTIME_CONFIG, type RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/store.ts';
import { Vault } from '../foundation/vault.ts';
import type {
  CallEnder,
  FetchedText,
  HandedIn,
  NewMessage,
  NewRoutine,
  NewTask,
  ReplySpeed,
  RuleInput,
  RuntimeContext,
  RuntimeServices,
} from './context.ts';
import { EventBus } from './events.ts';
import { Lifecycle } from './lifecycle.ts';
import type { Attachments, Computer, Family, FamilyLimits, Groups } from './neighbours.ts';
import { Farewell } from './people/farewell.ts';
import { type FeedbackInput, Reactions } from './people/feedback.ts';
import { type Onboarding, Owners, type RegionChange } from './people/owners.ts';
import { Suggestions } from './people/suggestions.ts';
import { type NewVorl, type VorlChange, Vorls } from './people/vorls.ts';
import { AutoReviewer } from './policy/reviewer.ts';
import {
  everythingUnlocked,
  noAccount,
  noCheckIns,
  noFamily,
  noLearning,
  noPlay,
  noSignIns,
  nothingConnected,
} from './stand-ins.ts';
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
import { Tick } from './tick.ts';
import { BUILTIN_TOOLS } from './tools/catalogue.ts';
import { ToolRegistry } from './tools/registry.ts';
import type { Tool } from './tools/tool.ts';
import { type DeviceFetch, WebAccess } from './web/web-access.ts';
import { Approvals, type Decision, type DecisionOptions } from './work/approvals.ts';
import { Computers } from './work/computers.ts';
import { deleteDocument, handIn } from './work/documents.ts';
import { ProjectCards } from './work/project-cards.ts';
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
  readonly reviewer: AutoReviewer;
  readonly memory: MemoryService;
  readonly vault: Vault;
  readonly family: Family = noFamily;
  readonly groups: Groups;
  readonly attachments: Attachments | null;
  readonly hasBrowser = false;
  readonly mailAddresses = nothingConnected.mailAddresses;
  readonly mailReadable = nothingConnected.mailReadable;
  readonly mailWaits = nothingConnected.mailWaits;
  readonly whatsappFor = nothingConnected.whatsappFor;
  readonly webmail = nothingConnected.webmail;
  readonly marketplaces = noSignIns.marketplaces;
  readonly signInTarget = noSignIns.signInTarget;
  readonly useLogin = noSignIns.useLogin;

  readonly #state = new RuntimeState();
  /** What every engine is given. */
  readonly context: RuntimeContext;
  readonly #writing: Writing;
  readonly #vorls: Vorls;
  readonly #owners: Owners;
  readonly #approvals: Approvals;
  readonly #waitingCalls: WaitingCalls;
  readonly #projects: Projects;
  readonly #relay: VorlRelay;
  readonly #conversations: Conversations;
  readonly #upkeep: ChatUpkeep;
  readonly #calls: Calls;
  readonly #voiceReplies: VoiceReplies;
  readonly #routines: Routines;
  readonly #triggers: Triggers;
  readonly #suggestions: Suggestions;
  readonly #reactions: Reactions;
  readonly #farewell: Farewell;
  readonly #computers: Computers;
  readonly #web: WebAccess;
  readonly #shortMode: ShortMode;
  readonly #replySpeeds: ReplySpeeds;
  readonly #tick: Tick;
  readonly #lifecycle: Lifecycle;

  constructor(options: VorlRuntimeOptions) {
    const { store, router } = options;
    const log = options.log ?? silentLogger;
    const clock = options.clock ?? systemClock;
    const bus =
      options.bus ?? new EventBus((error) => log.error('a listener failed', { error: String(error) }));
    const state = this.#state;
    this.store = store;
    this.router = router;
    this.clock = clock;
    this.config = { ...DEFAULT_RUNTIME_CONFIG, ...options.config };
    this.bus = bus;
    this.log = log;

    const left = new Set(options.withoutTools);
    this.registry = new ToolRegistry([
      ...BUILTIN_TOOLS.filter(({ name }) => !left.has(name)),
      ...(options.extraTools ?? []),
    ]);
    const { background = true } = options;
    this.registry.setGate(({ app }) => {
      if (app === 'web' || app === 'browser') return this.family.allows('web');
      // An alarm that nobody rings is worse than none.
      return app !== 'routines' || background;
    });
    this.reviewer = new AutoReviewer(router);
    this.memory = new MemoryService(store, clock);
    this.vault = new Vault(store, options.vaultKey, clock);
    this.attachments = options.attachments ?? null;
    const { family, config } = this;
    this.#web = new WebAccess({ store, clock, config, family, fetchImpl: options.fetchImpl });
    this.#computers = new Computers(options.computerFactory);
    this.registry.addProvider(new DocumentToolProvider(store));

    this.#writing = new Writing({
      store,
      bus,
      clock,
      onProjectActivity: (taskId, line) => cards.showProgress(taskId, line),
    });
    const cards = new ProjectCards({ store, writing: this.#writing });
    this.#shortMode = new ShortMode({ store, router, log });
    this.#replySpeeds = new ReplySpeeds({ store, writing: this.#writing, log });
    this.context = this.#engineContext();

    this.#approvals = new Approvals({
      context: this.context,
      state,
      writing: this.#writing,
      learned: noLearning,
    });
    this.#waitingCalls = new WaitingCalls({
      context: this.context,
      writing: this.#writing,
      approvals: this.#approvals,
    });
    this.#relay = new VorlRelay({
      store,
      writing: this.#writing,
      startTask: (input) => this.#projects.start(input),
      tell: (vorlId, note) => this.#conversations.tell(vorlId, note),
    });
    this.registry.addProvider(vorlProvider(this.#relay));
    this.#projects = new Projects({
      context: this.context,
      state,
      writing: this.#writing,
      cards,
      approvals: this.#approvals,
      play: noPlay,
      learned: noLearning,
      relay: this.#relay,
    });
    this.#conversations = new Conversations({
      context: this.context,
      state,
      writing: this.#writing,
      play: noPlay,
      learned: noLearning,
    });
    this.groups = new GroupService({ context: this.context, state, writing: this.#writing, play: noPlay });
    this.#upkeep = new ChatUpkeep({
      context: this.context,
      state,
      hasNote: (vorlId) => this.#conversations.hasNote(vorlId),
    });
    this.#calls = new Calls({
      context: this.context,
      state,
      writing: this.#writing,
      tell: (vorlId, note, channel) => this.#conversations.tell(vorlId, note, channel),
      warm: (vorlId) => this.#upkeep.warm(vorlId, { call: true }),
    });
    const own = { context: this.context, writing: this.#writing };
    this.#voiceReplies = new VoiceReplies(own);
    this.#routines = new Routines({ ...own, account: noAccount });
    this.#triggers = new Triggers(own);
    this.#suggestions = new Suggestions({ ...own, learned: noLearning });
    this.#reactions = new Reactions({ store, writing: this.#writing, learned: noLearning });
    this.#vorls = new Vorls({
      store,
      bus,
      writing: this.#writing,
      family: this.family,
      play: noPlay,
      shop: everythingUnlocked,
      stopProjects: (vorlId) => this.#projects.interrupt(vorlId),
      scheduleProjects: () => this.#projects.schedule(),
    });
    this.#owners = new Owners({ store, bus, writing: this.#writing, vorls: this.#vorls });
    this.#owners.fillRegions();
    this.#farewell = new Farewell({
      store,
      bus,
      log,
      state,
      dataDir: this.config.dataDir,
      conversations: this.#conversations,
      calls: this.#calls,
      computers: this.#computers,
      attachments: this.attachments,
    });

    const checkIns = new CheckIns({
      context: this.context,
      state,
      relationship: noCheckIns,
      drain: (vorlId) => this.#conversations.drain(vorlId),
    });
    const research = new Research({ context: this.context, state });
    this.#tick = new Tick({
      clock,
      log,
      steps: [
        (now) => background && this.#routines.runDue(now),
        (now) => this.#waitingCalls.wakeTimers(now),
        (now) => this.#approvals.expire(now),
        (now) => background && research.startDue(now),
        (now) => checkIns.run(now.getTime()),
        () => this.#projects.schedule(),
        (now) => this.#lifecycle.isQuiet(now) && this.#upkeep.compactChats(now.getTime()),
        (now) => this.#lifecycle.isQuiet(now) && this.#upkeep.compactGroupChats(now.getTime()),
        (now) => this.#calls.watch(now),
      ],
    });
    this.#lifecycle = new Lifecycle({
      store,
      clock,
      state,
      tickMs: this.config.tickMs,
      tick: () => this.tick(),
      recover: () => this.recover(),
      projectWaits: () => this.#projects.pick().length > 0,
      noteWaits: () => this.#conversations.notesWaiting,
    });
  }

  start(): void {
    this.#lifecycle.start();
  }

  stop(): Promise<void> {
    return this.#lifecycle.stop();
  }

  tick(): void {
    this.#tick.run();
  }

  idle(timeoutMs?: number): Promise<void> {
    return this.#lifecycle.idle(timeoutMs);
  }

  recover(): void {
    this.#projects.recover();
    for (const { id } of this.store.listVorls()) this.#conversations.recover(id);
    this.#calls.recover();
    this.groups.recover();
  }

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
    return handIn(this, work);
  }

  deleteDocument(documentId: string): Document | null {
    return deleteDocument({ store: this.store, writing: this.#writing }, documentId);
  }

  acceptSuggestion(messageId: string): Task | null {
    return this.#suggestions.accept(messageId);
  }

  dismissSuggestion(messageId: string): Message {
    return this.#suggestions.dismiss(messageId);
  }

  react(messageId: string, who: string, emoji: string | null): Message {
    return this.#reactions.react(messageId, who, emoji);
  }

  giveFeedback(vorlId: string, input: FeedbackInput): Feedback {
    return this.#reactions.giveFeedback(vorlId, input);
  }

  addRule(vorlId: string, input: RuleInput): Rule {
    return addRule({ store: this.store, writing: this.#writing }, vorlId, input);
  }

  updateRule(vorlId: string, ruleId: string, change: Partial<RuleInput>): Rule {
    return updateRule(this.store, vorlId, ruleId, change);
  }

  deleteRule(vorlId: string, ruleId: string): void {
    deleteRule(this.store, vorlId, ruleId);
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

  vorlsNote(vorlId: string): string | null {
    return this.#relay.note(vorlId);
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
    this.#writing.requireVorl(vorlId);
    return this.#farewell.remove(vorlId);
  }

  computerFor(vorlId: string): Computer {
    return this.#computers.for(vorlId);
  }

  folders(vorlId: string): FolderGrant[] {
    this.#writing.requireVorl(vorlId);
    return this.store.listFolderGrants(vorlId);
  }

  postMessage(input: NewMessage): Message {
    return this.#writing.postMessage(input);
  }

  sendOwnerMessage(vorlId: string, text: string, channel?: string, options?: OwnerMessageOptions): Message {
    return this.#conversations.sendOwnerMessage(vorlId, text, channel, options);
  }

  sendGroupMessage(groupId: string, text: string, replyTo: string | null = null): Message {
    return this.groups.send(groupId, text, replyTo);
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

  interrupt(vorlId: string): boolean {
    return this.#conversations.interrupt(vorlId);
  }

  isThinking(vorlId: string): boolean {
    return this.#conversations.isThinking(vorlId);
  }

  introduce(vorlId: string): void {
    this.#conversations.introduce(vorlId);
  }

  warm(vorlId: string, options?: { call?: boolean }): void {
    this.#upkeep.warm(vorlId, options);
  }

  get brain(): { readonly short: boolean } {
    return this.#shortMode;
  }

  setShortMode(on: boolean): void {
    this.#shortMode.set(on);
  }

  replySpeeds() {
    return this.#replySpeeds.list();
  }

  #engineContext(): RuntimeContext {
    return {
      ...nothingConnected,
      store: this.store,
      bus: this.bus,
      router: this.router,
      registry: this.registry,
      reviewer: this.reviewer,
      memory: this.memory,
      vault: this.vault,
      clock: this.clock,
      config: this.config,
      log: this.log,
      services: this,
      family: this.family,
      attachments: this.attachments,
      brain: this.#shortMode,
      chat: {
        quiet: (signal) => this.#state.quiet(signal),
        interruptions: () => this.#state.interruptions(),
      },
      activity: (vorlId, taskId, type, summary, data) =>
        this.#writing.recordActivity(vorlId, taskId, type, summary, data),
      postMessage: (input) => this.#writing.postMessage(input),
      saveTask: (task) => this.#projects.save(task),
      vorlsNote: (vorlId) => this.#relay.note(vorlId),
      onTaskWaiting: ({ id }) => this.#waitingCalls.lookAgain(id),
      onTaskFinished: (task) => this.#projects.onFinished(task),
      recordReply: (vorlId: string, timing: ReplySpeed) => this.#replySpeeds.record(vorlId, timing),
    };
  }
}
