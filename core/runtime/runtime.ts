import type { EngineServices, RuntimeContext } from '../brains/context.ts';
import type { MemoryService } from '../brains/memory/memory-service.ts';
import type { InboxService } from '../channels/inbox/inbox-service.ts';
import type { MailService } from '../channels/mail/mail-service.ts';
import type { WhatsAppService } from '../channels/whatsapp/whatsapp-service.ts';
import type { AccountService } from '../devices/account/account-service.ts';
import type { FamilyService } from '../devices/family/service.ts';
import type { PlayService } from '../devices/play/play-service.ts';
import type { RelationshipService } from '../devices/play/relationship-service.ts';
import type { ShopService } from '../devices/play/shop-service.ts';
import type { Sync } from '../devices/sync/journal.ts';
import type { AttachmentStore } from '../files/attachments.ts';
import type { HandedIn } from '../files/documents/document-tools.ts';
import type { HostFiles } from '../files/folders/host-files.ts';
import type { Clock } from '../foundation/clock.ts';
import type { EventBus } from '../foundation/events.ts';
import type { Logger } from '../foundation/logger.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Vault } from '../foundation/storage/vault.ts';
import type { CallEnder } from '../foundation/vocabulary/call-card.ts';
import type { FamilyLimits } from '../foundation/vocabulary/family.ts';
import type {
  Approval,
  Document,
  Feedback,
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
import type { ToolRegistry } from '../tools/registry.ts';
import type { Accounts } from '../web/browser/accounts.ts';
import type { BrowserPool } from '../web/browser/browser-pool.ts';
import type { SignInTarget } from '../web/browser/sign-in-address.ts';
import type { Computer } from '../web/computers/computer.ts';
import type { FetchedText } from '../web/fetching/guarded-fetch.ts';
import type { Marketplace } from '../web/web-services.ts';
import type { PluginManager } from './apps/plugin-manager.ts';
import type { RuntimeServices } from './built-in-tools/runtime-services.ts';
import type { Services } from './ground/services.ts';
import type { Writing } from './ground/writing.ts';
import type { GroupService } from './groups/group-service.ts';
import type { LearningHub } from './learning/hub.ts';
import { Lifecycle } from './lifecycle/lifecycle.ts';
import { everySecond } from './lifecycle/tick.ts';
import type { FeedbackInput } from './people/feedback.ts';
import type { Onboarding, RegionChange } from './people/owners.ts';
import { completeReminder } from './people/reminders.ts';
import type { NewVorl, VorlChange } from './people/vorls.ts';
import type { NewRoutine, RoutineChange } from './standing/routines.ts';
import { addRule, deleteRule, type RuleInput, updateRule } from './standing/rules.ts';
import type { NewTrigger } from './standing/triggers.ts';
import type { OwnerMessageOptions } from './talk/conversations.ts';
import type { Recording } from './talk/voice-replies.ts';
import { buildDevices, type DevicesOptions } from './wiring/devices.ts';
import { buildGround, type GroundOptions, type Later } from './wiring/ground.ts';
import { buildPeople, type People } from './wiring/people.ts';
import { buildStanding, type Standing } from './wiring/standing.ts';
import { buildTalk, type Talk } from './wiring/talk.ts';
import { buildThinking, type Thinking } from './wiring/thinking.ts';
import { offerTools, type ToolsOptions } from './wiring/tools.ts';
import { buildWork, type Work } from './wiring/work.ts';
import { buildWorld, type World, type WorldOptions } from './wiring/world.ts';
import type { Decision, DecisionOptions } from './work/approvals.ts';
import { deleteDocument, handIn } from './work/documents.ts';
import type { NewTask } from './work/projects.ts';
import type { SignIns } from './world/sign-ins.ts';

export interface VorlRuntimeOptions extends GroundOptions, DevicesOptions, WorldOptions, ToolsOptions {}

/**
 * The running system: builds the services in order and hands each operation on. How they are wired stands in
 * `wiring/`, and what an operation does with its service.
 */
export class VorlRuntime implements RuntimeServices, EngineServices {
  readonly store: Store;
  readonly router: ModelRouter;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  readonly bus: EventBus;
  readonly log: Logger;
  readonly vault: Vault;
  readonly writing: Writing;
  readonly sync: Sync;
  readonly account: AccountService;
  readonly family: FamilyService;
  readonly play: PlayService;
  readonly shop: ShopService;
  readonly relationship: RelationshipService;
  readonly attachments: AttachmentStore | null;
  readonly hostFiles: HostFiles;
  readonly browser: BrowserPool | null;
  readonly signIns: SignIns;
  readonly accounts: Accounts;
  readonly mail: MailService;
  readonly whatsapp: WhatsAppService;
  readonly plugins: PluginManager;
  readonly registry: ToolRegistry;
  readonly memory: MemoryService;
  readonly learned: LearningHub;
  readonly groups: GroupService;
  readonly inbox: InboxService;
  /** What the engines are given. */
  readonly context: RuntimeContext;

  readonly #world: World;
  readonly #thinking: Thinking;
  readonly #work: Work;
  readonly #talk: Talk;
  readonly #standing: Standing;
  readonly #people: People;
  readonly #services: Services;
  readonly #lifecycle: Lifecycle;

  constructor(options: VorlRuntimeOptions) {
    const ground = buildGround(options, () => later);
    const devices = buildDevices(ground, options);
    const world = buildWorld(ground, devices, options);
    const thinking = buildThinking(ground, devices, world, this);
    const work = buildWork(ground, devices, world, thinking);
    const talk = buildTalk(ground, devices, world, thinking, work);
    const standing = buildStanding(ground, devices, world, thinking, work);
    const people = buildPeople(ground, devices, thinking, work);
    const later: Later = { ...work, ...talk, ...people };
    offerTools(ground, devices, world, thinking, talk, options);
    const steps = everySecond(ground, devices, world, thinking, work, talk, standing);

    this.store = ground.store;
    this.router = ground.router;
    this.clock = ground.clock;
    this.config = ground.config;
    this.bus = ground.bus;
    this.log = ground.log;
    this.vault = ground.vault;
    this.writing = ground.writing;
    this.sync = devices.sync;
    this.account = devices.account;
    this.family = devices.family;
    this.play = devices.play;
    this.shop = devices.shop;
    this.relationship = devices.relationship;
    this.attachments = world.attachments;
    this.hostFiles = world.hostFiles;
    this.browser = world.browser;
    this.signIns = world.signIns;
    this.accounts = world.accounts;
    this.mail = world.mail;
    this.whatsapp = world.whatsapp;
    this.plugins = world.plugins;
    this.registry = thinking.registry;
    this.memory = thinking.memory;
    this.learned = thinking.learned;
    this.groups = talk.groups;
    this.inbox = standing.inbox;
    this.context = thinking.engines;

    this.#world = world;
    this.#thinking = thinking;
    this.#work = work;
    this.#talk = talk;
    this.#standing = standing;
    this.#people = people;
    this.#services = ground.services;
    this.#lifecycle = new Lifecycle({ ...ground, steps });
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
    return this.#people.owners.onboard(input);
  }

  setOwnerRegion(ownerId: string, change: RegionChange): Owner {
    return this.#people.owners.setRegion(ownerId, change);
  }

  region(): Region | null {
    return this.#people.owners.region();
  }

  setVorlsTalk(on: boolean): Owner {
    return this.#people.owners.setVorlsTalk(on);
  }

  limits(): FamilyLimits {
    return this.#people.vorls.limits();
  }

  createVorl(ownerId: string, input: NewVorl): Vorl {
    return this.#people.vorls.create(ownerId, input);
  }

  updateVorl(vorlId: string, change: VorlChange): Vorl {
    return this.#people.vorls.update(vorlId, change);
  }

  updateVorlProfile(vorlId: string, { bio }: { bio: string }): Vorl {
    return this.#people.vorls.update(vorlId, { bio });
  }

  pauseVorl(vorlId: string): Vorl {
    return this.#people.vorls.pause(vorlId);
  }

  resumeVorl(vorlId: string): Vorl {
    return this.#people.vorls.resume(vorlId);
  }

  /** Deletes the vorl with everything it owns. */
  resetVorl(vorlId: string): Promise<void> {
    this.writing.requireVorl(vorlId);
    return this.#people.farewell.remove(vorlId);
  }

  computerFor(vorlId: string): Computer {
    return this.#world.computers.for(vorlId);
  }

  // Talk

  postMessage(input: NewMessage): Message {
    return this.writing.postMessage(input);
  }

  sendOwnerMessage(vorlId: string, text: string, channel?: string, options?: OwnerMessageOptions): Message {
    return this.#talk.conversations.sendOwnerMessage(vorlId, text, channel, options);
  }

  sendGroupMessage(groupId: string, text: string, replyTo: string | null = null): Message {
    return this.groups.send(groupId, text, replyTo);
  }

  introduce(vorlId: string): void {
    this.#talk.conversations.introduce(vorlId);
  }

  isThinking(vorlId: string): boolean {
    return this.#talk.conversations.isThinking(vorlId);
  }

  interrupt(vorlId: string): boolean {
    return this.#talk.conversations.interrupt(vorlId);
  }

  warm(vorlId: string, options?: { call?: boolean }): void {
    this.#talk.upkeep.warm(vorlId, options);
  }

  startCall(vorlId: string): { call: Message; greeting: Message } {
    return this.#talk.calls.open(vorlId);
  }

  endCall(vorlId: string, callId: string, endedBy?: CallEnder, why?: string): Message {
    return this.#talk.calls.end(vorlId, callId, endedBy, why);
  }

  claimVoiceReply(messageId: string): boolean {
    return this.#talk.voiceReplies.claim(messageId);
  }

  finishVoiceReply(messageId: string, recording: Recording): Promise<Message> {
    return this.#talk.voiceReplies.finish(messageId, recording);
  }

  failVoiceReply(messageId: string): Message {
    return this.#talk.voiceReplies.fail(messageId);
  }

  completeReminder(messageId: string): Message {
    return completeReminder(this, messageId);
  }

  react(messageId: string, who: string, emoji: string | null): Message {
    return this.#people.reactions.react(messageId, who, emoji);
  }

  giveFeedback(vorlId: string, input: FeedbackInput): Feedback {
    return this.#people.reactions.giveFeedback(vorlId, input);
  }

  // Work

  startTask(input: NewTask): Task {
    return this.#work.projects.begin(input);
  }

  cancelTask(taskId: string, reason?: string): Task | null {
    return this.#work.projects.cancel(taskId, reason);
  }

  getTask(taskId: string): Task | null {
    return this.store.getTask(taskId);
  }

  decideApproval(approvalId: string, decision: Decision, options?: DecisionOptions): Approval {
    return this.#work.approvals.decide(approvalId, decision, options);
  }

  askQuestion(task: Task, callId: string, question: string, options: string[]): Message {
    return this.#work.waitingCalls.askQuestion(task, callId, question, options);
  }

  answerQuestion(questionId: string, answer: string, vorlId: string): boolean {
    return this.#work.waitingCalls.answerQuestion(questionId, answer, vorlId);
  }

  handIn(work: HandedIn): Document {
    return handIn(this, work);
  }

  deleteDocument(documentId: string): Document | null {
    return deleteDocument(this, documentId);
  }

  acceptSuggestion(messageId: string): Task | null {
    return this.#people.suggestions.accept(messageId);
  }

  dismissSuggestion(messageId: string): Message {
    return this.#people.suggestions.dismiss(messageId);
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
    return this.#standing.routines.create(input);
  }

  updateRoutine(vorlId: string, routineId: string, change: RoutineChange): Routine {
    return this.#standing.routines.update(vorlId, routineId, change);
  }

  deleteRoutine(vorlId: string, routineId: string): void {
    this.#standing.routines.delete(vorlId, routineId);
  }

  setRoutineStatus(
    vorlId: string,
    routineId: string,
    status: 'active' | 'paused' | 'deleted',
  ): Routine | null {
    return this.#standing.routines.setStatus(vorlId, routineId, status);
  }

  createTrigger(vorlId: string, input: NewTrigger): Trigger {
    return this.#standing.triggers.create(vorlId, input);
  }

  listTriggers(vorlId: string): Trigger[] {
    return this.#standing.triggers.list(vorlId);
  }

  deleteTrigger(vorlId: string, triggerId: string): void {
    this.#standing.triggers.delete(vorlId, triggerId);
  }

  fireTrigger(triggerId: string, secret: string, payload: string): Task {
    return this.#standing.triggers.fire(triggerId, secret, payload);
  }

  // The web

  get searchEngines(): string[] {
    return this.#world.web.searchEngines;
  }

  webSearchEnabled(): boolean {
    return this.#world.web.searchEnabled;
  }

  setWebSearchEnabled(on: boolean): void {
    this.#world.web.enableSearch(on);
  }

  searchWeb(query: string, count: number, signal?: AbortSignal, options?: { country?: string }) {
    return this.#world.web.searchWeb(query, count, signal, options);
  }

  fetchUrl(url: string, signal?: AbortSignal): Promise<FetchedText> {
    return this.#world.web.fetchUrl(url, signal);
  }

  fetchHtml(url: string, signal?: AbortSignal, options?: { headers?: Record<string, string> }) {
    return this.#world.web.fetchHtml(url, signal, options);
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
    return this.#thinking.shortMode;
  }

  setShortMode(on: boolean): void {
    this.#thinking.shortMode.set(on);
  }

  replySpeeds() {
    return this.#thinking.replySpeeds.list();
  }
}
