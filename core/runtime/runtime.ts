import type { EngineServices, RuntimeContext } from '../brains/context.ts';
import { MemoryService } from '../brains/memory/memory-service.ts';
import { InboxService } from '../channels/inbox/inbox-service.ts';
import { mailInbox } from '../channels/inbox/mail-inbox.ts';
import type { MailService } from '../channels/mail/mail-service.ts';
import type { WhatsAppService } from '../channels/whatsapp/whatsapp-service.ts';
import type { AccountService } from '../devices/account/account-service.ts';
import type { FamilyDeviceOptions } from '../devices/family/ground.ts';
import { FamilyService } from '../devices/family/service.ts';
import { PlayService } from '../devices/play/play-service.ts';
import { RelationshipService } from '../devices/play/relationship-service.ts';
import { ShopService } from '../devices/play/shop-service.ts';
import type { Sync } from '../devices/sync/journal.ts';
import type { AttachmentStore } from '../files/attachments.ts';
import type { HandedIn } from '../files/document-tools.ts';
import { DocumentToolProvider } from '../files/document-tools.ts';
import type { HostFiles } from '../files/host-files.ts';
import { type Clock, systemClock } from '../foundation/clock.ts';
import { EventBus } from '../foundation/events.ts';
import { type Logger, silentLogger } from '../foundation/logger.ts';
import { DEFAULT_RUNTIME_CONFIG, type RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/storage/store.ts';
import { Vault } from '../foundation/storage/vault.ts';
import type { CallEnder } from '../foundation/vocabulary/call-card.ts';
import type { FamilyLimits } from '../foundation/vocabulary/family.ts';
import type {
  Approval,
  Document,
  Feedback,
  FolderGrant,
  Message,
  NewMessage,
  Owner,
  Routine,
  Rule,
  Task,
  Trigger,
  Vorl,
} from '../foundation/vocabulary/records.ts';
import type { Region } from '../foundation/vocabulary/region.ts';
import type { WebmailProvider } from '../foundation/vocabulary/webmail-providers.ts';
import type { ModelRouter } from '../models/router.ts';
import { AutoReviewer } from '../tools/policy/reviewer.ts';
import { ToolRegistry } from '../tools/registry.ts';
import type { Tool } from '../tools/tool.ts';
import type { Accounts } from '../web/browser/accounts.ts';
import type { BrowserPool } from '../web/browser/browser-pool.ts';
import { browserTools } from '../web/browser/browser-tools.ts';
import type { SignInTarget } from '../web/browser/sign-in-address.ts';
import type { Computer } from '../web/computer.ts';
import type { FetchedText } from '../web/guarded-fetch.ts';
import type { Marketplace } from '../web/web-services.ts';
import { installTool } from './apps/install-tool.ts';
import { PluginManager } from './apps/plugin-manager.ts';
import { BUILTIN_TOOLS, toolGate } from './built-in-tools/catalogue.ts';
import type { RuntimeServices } from './built-in-tools/runtime-services.ts';
import { buildFiles } from './files.ts';
import { GroupService } from './groups/group-service.ts';
import type { DeviceOptions } from './in-step.ts';
import { keepInStep } from './in-step.ts';
import { LearningHub } from './learning/hub.ts';
import { Lifecycle } from './lifecycle.ts';
import { MailRoom } from './mail-room.ts';
import { Farewell } from './people/farewell.ts';
import { type FeedbackInput, Reactions } from './people/feedback.ts';
import { type Onboarding, Owners, type RegionChange } from './people/owners.ts';
import { completeReminder } from './people/reminders.ts';
import { Suggestions } from './people/suggestions.ts';
import { type NewVorl, type VorlChange, Vorls } from './people/vorls.ts';
import { Services } from './services.ts';
import { InboxWatch } from './standing/inbox-watch.ts';
import { Research } from './standing/research.ts';
import type { NewRoutine } from './standing/routines.ts';
import { type RoutineChange, Routines } from './standing/routines.ts';
import type { RuleInput } from './standing/rules.ts';
import { addRule, deleteRule, updateRule } from './standing/rules.ts';
import { type NewTrigger, Triggers } from './standing/triggers.ts';
import { RuntimeState } from './state.ts';
import { attachmentSweep } from './talk/attachment-sweep.ts';
import { Calls } from './talk/calls.ts';
import { ChatUpkeep } from './talk/chat-upkeep.ts';
import { CheckIns } from './talk/check-ins.ts';
import { Conversations, type OwnerMessageOptions } from './talk/conversations.ts';
import { VorlRelay, vorlProvider } from './talk/relay.ts';
import { ReplySpeeds } from './talk/reply-speeds.ts';
import { ShortMode } from './talk/short-mode.ts';
import { type Recording, VoiceReplies } from './talk/voice-replies.ts';
import { everySecond } from './tick.ts';
import { SignIns } from './web/sign-ins.ts';
import { type DeviceFetch, WebAccess } from './web/web-access.ts';
import { WhatsAppRoom } from './whatsapp-room.ts';
import { Approvals, type Decision, type DecisionOptions } from './work/approvals.ts';
import { Computers } from './work/computers.ts';
import { deleteDocument, handIn } from './work/documents.ts';
import type { NewTask } from './work/projects.ts';
import { Projects } from './work/projects.ts';
import { WaitingCalls } from './work/waiting-calls.ts';
import { Writing } from './writing.ts';

export interface VorlRuntimeOptions extends DeviceOptions, FamilyDeviceOptions {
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
  /** A phone's vorls have no computers. */
  computerFactory?: (vorlId: string) => Computer;
  /** How this device fetches from the web, where it can't be left to Kelvo. */
  fetchImpl?: DeviceFetch;
  /** Used only when it found a browser. */
  browser?: BrowserPool;
  attachments?: AttachmentStore;
}

/**
 * The running system: builds the services in order, wires them, and hands each operation on.
 * What an operation does stands with its service.
 */
export class VorlRuntime implements RuntimeServices, EngineServices {
  readonly store: Store;
  readonly router: ModelRouter;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  readonly bus: EventBus;
  readonly log: Logger;
  readonly registry: ToolRegistry;
  readonly memory: MemoryService;
  readonly vault: Vault;
  readonly attachments: AttachmentStore | null;
  readonly hostFiles: HostFiles;
  readonly groups: GroupService;
  readonly plugins: PluginManager;
  readonly browser: BrowserPool | null;
  readonly signIns: SignIns;
  readonly accounts: Accounts;
  readonly mail: MailService;
  readonly whatsapp: WhatsAppService;
  readonly family: FamilyService;
  readonly sync: Sync;
  readonly account: AccountService;
  readonly inbox: InboxService;
  readonly play: PlayService;
  readonly shop: ShopService;
  readonly relationship: RelationshipService;
  readonly learned: LearningHub;

  /** What the engines are given. */
  readonly context: RuntimeContext;
  readonly writing: Writing;
  readonly #state: RuntimeState;
  readonly #services: Services;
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
  readonly #mailRoom: MailRoom;
  readonly #whatsappRoom: WhatsAppRoom;
  readonly #lifecycle: Lifecycle;

  constructor(options: VorlRuntimeOptions) {
    const { store, router, clock = systemClock, log = silentLogger, background = true } = options;
    const { bus = new EventBus((error) => log.error('a listener failed', { error: String(error) })) } =
      options;
    const config = { ...DEFAULT_RUNTIME_CONFIG, ...options.config };
    this.store = store;
    this.router = router;
    this.clock = clock;
    this.config = config;
    this.log = log;
    this.bus = bus;
    bus.waitForCommitsOf(store);

    // The ground that most services stand on; each takes of it what its options name.
    const services = new Services(log);
    const state = new RuntimeState(log);
    const vault = new Vault(store, options.vaultKey, clock);
    const writing = new Writing({
      store,
      bus,
      clock,
      onProjectActivity: (taskId, line) => this.#projects.cards.showProgress(taskId, line),
    });
    const ground = { store, bus, clock, config, log, state, writing, vault };
    this.#services = services;
    this.#state = state;
    this.vault = vault;
    this.writing = writing;

    const { sync, account } = keepInStep(
      {
        ...ground,
        forgetVorl: (vorlId) => this.#farewell.forget(vorlId),
        forgetGroup: (groupId) => this.groups.forget(groupId),
        projectChanged: (task) => this.#projects.letGoIfEnded(task),
      },
      options,
    );
    this.sync = sync;
    this.account = services.join(account);
    const lastActiveAt = () => this.relationship.lastActiveAt();
    const family = services.join(new FamilyService({ ...ground, lastActiveAt }, options));
    this.family = family;

    // Play and company
    this.play = new PlayService({ ...ground, family });
    this.shop = new ShopService({ ...ground, family, play: this.play });
    this.relationship = new RelationshipService({ ...ground, family });
    const { play, shop, relationship } = this;

    // What vorls can do in the world
    const attachments = options.attachments ? services.join(options.attachments) : null;
    this.attachments = attachments;
    const browser = options.browser?.available ? services.join(options.browser) : null;
    this.browser = browser;
    this.signIns = new SignIns({ ...ground, family, pool: browser });
    this.accounts = services.join(this.signIns.accounts);
    this.#web = new WebAccess({ ...ground, family }, options.fetchImpl);
    this.#mailRoom = services.join(new MailRoom({ ...ground, browser, signIns: this.signIns }));
    this.mail = this.#mailRoom.mail;
    this.#whatsappRoom = new WhatsAppRoom({ ...ground, family, browser, signIns: this.signIns });
    this.whatsapp = services.join(this.#whatsappRoom.whatsapp);
    this.#computers = services.join(new Computers(options.computerFactory));
    this.plugins = services.join(new PluginManager(ground));

    // How they think
    const { withoutTools = [], extraTools = [] } = options;
    const builtinTools = BUILTIN_TOOLS.filter(({ name }) => !withoutTools.includes(name));
    const registry = new ToolRegistry([
      ...builtinTools,
      ...(browser ? browserTools(browser, vault) : []),
      ...extraTools,
    ]);
    registry.setGate(toolGate(family, () => background || sync.enabled));
    this.registry = registry;
    this.memory = new MemoryService(store, clock);
    this.memory.onChange = (vorlId) => writing.listsChanged(vorlId);
    const { memory, plugins } = this;
    const addRule = (vorlId: string, input: RuleInput) => this.addRule(vorlId, input);
    const learned = services.join(
      new LearningHub({ ...ground, router, memory, plugins, addRule, noting: background }),
    );
    this.learned = learned;
    this.#shortMode = new ShortMode({ store, router, log });
    this.#replySpeeds = new ReplySpeeds(ground);
    const engines = this.#engineContext();
    this.context = engines;

    // Work
    const { saveTask, onTaskWaiting, canSignIn } = engines;
    const startTask = (input: NewTask) => this.startTask(input);
    const approvals = new Approvals({
      ...ground,
      registry,
      learned,
      saveTask,
      calling: engines,
      browser,
      addRule,
    });
    const waitingCalls = new WaitingCalls({ ...ground, approvals, saveTask });
    const onEnded = (task: Task) => services.projectEnded(task);
    const projects = services.join(
      new Projects({ ...ground, engines, approvals, play, onTaskWaiting, onEnded }),
    );
    this.#approvals = approvals;
    this.#waitingCalls = waitingCalls;
    this.#projects = projects;

    // Talk
    const conversations = services.join(
      new Conversations({ ...ground, engines, attachments, play, learned, canSignIn }),
    );
    this.#conversations = conversations;
    this.groups = services.join(new GroupService({ ...ground, engines, play }));
    this.#relay = services.join(new VorlRelay({ ...ground, conversations, startTask }));
    this.#upkeep = new ChatUpkeep({ ...ground, engines, conversations, groups: this.groups });
    this.#calls = services.join(new Calls({ ...ground, router, conversations, upkeep: this.#upkeep }));
    this.#voiceReplies = new VoiceReplies({ ...ground, attachments });
    const checkIns = new CheckIns({
      ...ground,
      engines,
      conversations,
      relationship,
      brain: this.#shortMode,
    });

    // Standing orders
    this.#routines = new Routines({ ...ground, account, startTask });
    this.#triggers = new Triggers({ ...ground, startTask });
    const research = new Research({ ...ground, family, account, startTask });
    this.inbox = new InboxService({ ...ground, router, family, startTask, learning: learned });
    this.inbox.addProvider(mailInbox(this.mail));
    this.inbox.addProvider(this.#whatsappRoom);
    const inboxWatch = services.join(new InboxWatch({ ...ground, inbox: this.inbox, learned }));

    // People
    this.#suggestions = new Suggestions({ ...ground, learned, startTask });
    this.#reactions = new Reactions({ ...ground, learned });
    this.#vorls = new Vorls({ ...ground, projects, family, play, shop });
    this.#owners = new Owners({ ...ground, vorls: this.#vorls });
    this.#owners.fillRegions();
    this.#farewell = services.join(new Farewell({ ...ground, services }));

    registry.addProvider(this.#whatsappRoom);
    registry.addProvider(this.#mailRoom.tools);
    registry.register(installTool(this.plugins, (vorlId) => vault.values(vorlId)));
    registry.addProvider(this.plugins);
    registry.addProvider(vorlProvider(this.#relay));
    const computers = this.#computers;
    this.hostFiles = buildFiles({
      ...ground,
      attachments,
      computers,
      router,
      registry,
      services,
      withoutTools,
    });
    registry.addProvider(new DocumentToolProvider(store));

    const steps = everySecond({
      background,
      routines: this.#routines,
      waitingCalls,
      approvals,
      family,
      research,
      checkIns,
      projects,
      sweepAttachments: attachmentSweep({ ...ground, attachments }),
      upkeep: this.#upkeep,
      inboxWatch,
      mailRoom: this.#mailRoom,
      calls: this.#calls,
      learned,
    });
    this.#lifecycle = new Lifecycle({ ...ground, services, steps });
  }

  #engineContext(): RuntimeContext {
    const { store, bus, clock, config, log, router, registry, memory, vault, family, attachments, writing } =
      this;
    return {
      store,
      bus,
      clock,
      config,
      log,
      router,
      registry,
      memory,
      vault,
      family,
      attachments,
      services: this,
      reviewer: new AutoReviewer(router),
      brain: this.#shortMode,
      chat: this.#state,
      postMessage: (input) => writing.postMessage(input),
      activity: (vorlId, taskId, type, summary, data) =>
        writing.recordActivity(vorlId, taskId, type, summary, data),
      saveTask: (task) => this.#projects.save(task),
      onTaskWaiting: ({ id }) => this.#waitingCalls.lookAgain(id),
      onTaskFinished: (task) => this.#projects.onFinished(task),
      recordReply: (vorlId, timing) => this.#replySpeeds.record(vorlId, timing),

      catalog: (vorlId) => this.plugins.catalog(vorlId),

      canSignIn: () => this.accounts.canSignIn(),

      mailAddresses: (vorlId) => this.mailAddresses(vorlId),
      mailReadable: (vorlId) => this.mail.canRead(vorlId),
      mailWaits: (vorlId, timeZone, locale) => this.#mailRoom.waitsNote(vorlId, timeZone, locale),
      webmail: (vorlId) => this.webmail(vorlId),

      vorlsNote: (vorlId) => this.#relay.note(vorlId),

      whatsappFor: (vorlId) => this.#whatsappRoom.factsFor(vorlId),
      warmWhatsApp: (vorlId) => this.whatsapp.warm(vorlId),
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
    this.#services.recover();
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
    this.writing.requireVorl(vorlId);
    return this.#farewell.remove(vorlId);
  }

  computerFor(vorlId: string): Computer {
    return this.#computers.for(vorlId);
  }

  folders(vorlId: string): FolderGrant[] {
    this.writing.requireVorl(vorlId);
    return this.store.listFolderGrants(vorlId);
  }

  // Talk

  postMessage(input: NewMessage): Message {
    return this.writing.postMessage(input);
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
    return this.#calls.open(vorlId);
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
    return completeReminder(this, messageId);
  }

  react(messageId: string, who: string, emoji: string | null): Message {
    return this.#reactions.react(messageId, who, emoji);
  }

  giveFeedback(vorlId: string, input: FeedbackInput): Feedback {
    return this.#reactions.giveFeedback(vorlId, input);
  }

  // Work

  startTask(input: NewTask): Task {
    return this.#projects.begin(input);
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
    return deleteDocument(this, documentId);
  }

  acceptSuggestion(messageId: string): Task | null {
    return this.#suggestions.accept(messageId);
  }

  dismissSuggestion(messageId: string): Message {
    return this.#suggestions.dismiss(messageId);
  }

  // Standing orders

  addRule(vorlId: string, input: RuleInput): Rule {
    return addRule(this, vorlId, input);
  }

  updateRule(vorlId: string, ruleId: string, change: Partial<RuleInput>): Rule {
    return updateRule(this, vorlId, ruleId, change);
  }

  deleteRule(vorlId: string, ruleId: string): void {
    deleteRule(this, vorlId, ruleId);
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

  signInTarget(vorlId: string, url: string): Promise<SignInTarget> {
    return this.accounts.target(vorlId, url);
  }

  mailAddresses(vorlId: string): string[] {
    return this.mail.ownAddresses(vorlId);
  }

  webmail(vorlId: string): WebmailProvider[] {
    return this.signIns.webmail(vorlId);
  }

  marketplaces(): Marketplace[] {
    return this.signIns.marketplaces();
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
