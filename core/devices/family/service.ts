import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import { inQuietHours } from '../../foundation/text/local-time.ts';
import { missingService } from '../../foundation/text/missing-service.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Effect } from '../../foundation/vocabulary/effects.ts';
import type { Deed, FamilyLimits, FamilySwitch, GuardianRule } from '../../foundation/vocabulary/family.ts';
import { FamilyContext, type FamilyDeviceOptions, type FamilyOptions } from './context.ts';
import { type FamilyLink, type FamilyView, linkView } from './links/link-view.ts';
import { type Invitation, invite, join, remove, renewInvite } from './links/linking.ts';
import type { StoredLink } from './links/links.ts';
import { changePolicy, FamilyError, type FamilyPolicy, type PolicyChange } from './policy.ts';
import { type CycleResult, Cycles } from './relay/cycle.ts';
import { noteReminderEvent } from './reminders/child-reminders.ts';
import {
  addReminder,
  type NewReminder,
  type ReminderChange,
  updateReminder,
} from './reminders/guardian-reminders.ts';
import { safetyBrief } from './safety-brief.ts';

/**
 * A guardian looks after a child's vorls on the child's own device: limits and reminders go there, a short status
 * comes back, and what the child says stays where it is. What the rest of Kelvo asks here never waits for the relay.
 */
export class FamilyService implements Service {
  readonly #context: FamilyContext;
  readonly #cycles: Cycles;
  readonly #log: Logger;
  /** Of two hellos the guardian takes the first, and this device must keep the same. */
  #joining: Promise<unknown> = Promise.resolve();

  constructor(options: FamilyOptions, device: FamilyDeviceOptions = {}) {
    this.#context = new FamilyContext(options, device);
    this.#cycles = new Cycles(this.#context, options.log);
    this.#log = options.log;
  }

  recover(): void {
    this.#context.isStopped = false;
  }

  stop(): void {
    this.#context.isStopped = true;
  }

  // What holds on this device

  policy(): FamilyPolicy | null {
    return this.#context.links.policyInForce();
  }

  managed(): boolean {
    return this.policy() !== null;
  }

  allows(what: FamilySwitch): boolean {
    return allowedBy(this.policy())[what];
  }

  rules(): GuardianRule[] {
    const by = this.#guardian;
    return this.policy()?.rules.map((rule) => ({ ...rule, by })) ?? [];
  }

  /** What the guardian says to that. Each door asks just before something is done: limits can change while a card waits. */
  ruleFor({ effect, app, tellsOthers }: Deed): GuardianRule | undefined {
    const rules = this.rules();
    // A command could open the pages that a browser may not.
    if (tellsOthers && app === 'computer' && !this.allows('web'))
      return { effect, level: 'never', by: this.#guardian };
    const noMessages = rules.find((rule) => rule.effect === 'communicate' && rule.level === 'never');
    return (tellsOthers && noMessages) || rules.find((rule) => rule.effect === effect);
  }

  /** For what a child does by hand, where no call is judged. */
  refuseForbidden(effect: Effect, why: string): void {
    if (this.ruleFor({ effect })?.level === 'never')
      throw new FamilyError(`Ask ${this.#guardian} first: ${why}`, 403);
  }

  safetyNote(short: boolean): string | null {
    return safetyBrief(this.policy(), short);
  }

  quietNow(): boolean {
    const hours = this.policy()?.quietHours;
    return !!hours && inQuietHours(this.#context.clock.now(), this.#context.timeZone, hours);
  }

  limits(vorlCount: number): FamilyLimits {
    const policy = this.policy();
    const maxVorls = policy?.maxVorls ?? null;
    return {
      managed: policy !== null,
      guardianName: policy?.guardianName || null,
      vorlsLeft: maxVorls === null ? null : Math.max(0, maxVorls - vorlCount),
      maxVorls,
      allows: allowedBy(policy),
      rules: policy?.rules ?? [],
      quietHours: policy?.quietHours ?? null,
    };
  }

  // Links

  view(): FamilyView {
    const { links } = this.#context;
    return {
      links: links.all().map((link) => linkView(this.#context, link)),
      relay: { url: links.relay },
      missing: missingService(links.relay, 'a family service'),
    };
  }

  link(linkId: string): FamilyLink {
    return linkView(this.#context, this.#context.links.require(linkId));
  }

  invite(invitation: Invitation): FamilyLink {
    return this.#changed(invite(this.#context, invitation));
  }

  /** The old code is dead from now on. */
  renewInvite(linkId: string): FamilyLink {
    renewInvite(this.#context, linkId);
    return this.#changed(linkId);
  }

  async join(code: string): Promise<FamilyLink> {
    const joined = this.#joining.then(() => join(this.#context, code));
    this.#joining = Promise.allSettled([joined]);
    return this.#changed(await joined);
  }

  remove(linkId: string, { force = false } = {}): Promise<void> {
    return remove(this.#context, linkId, force);
  }

  // What a guardian sets

  updatePolicy(linkId: string, change: PolicyChange): FamilyLink {
    return this.#nextVersion(linkId, { change });
  }

  addReminder(linkId: string, reminder: NewReminder): FamilyLink {
    return this.#nextVersion(linkId, { edit: (link) => addReminder(this.#context, link, reminder) });
  }

  updateReminder(linkId: string, reminderId: string, change: ReminderChange): FamilyLink {
    return this.#nextVersion(linkId, {
      edit: (link) => updateReminder(this.#context, link, reminderId, change),
    });
  }

  removeReminder(linkId: string, reminderId: string): FamilyLink {
    return this.#nextVersion(linkId, { edit: () => this.#context.reminders.delete(linkId, reminderId) });
  }

  /** The child has ticked it off, and the guardian hears of that at once. */
  reminderDone(reminderId: string): void {
    const linkId = this.#context.reminders.linkOf(reminderId);
    if (!linkId) return;
    noteReminderEvent(this.#context, linkId, reminderId, 'done');
    this.#hurry();
  }

  // The relay

  /** Does what is due; forced, it asks the relay now. */
  tick({ force = false } = {}): Promise<CycleResult> {
    return this.#cycles.run(force);
  }

  /** A tick that nobody waits for. */
  startTick({ force = false } = {}): void {
    this.tick({ force }).catch((error) =>
      this.#log.warn('family link failed', { error: errorMessage(error) }),
    );
  }

  get #guardian(): string {
    return this.policy()?.guardianName || 'a parent';
  }

  /** Policy and reminders travel together under one version, so a change of either raises it. */
  #nextVersion(
    linkId: string,
    { change = {}, edit }: { change?: PolicyChange; edit?(link: StoredLink): void },
  ): FamilyLink {
    const { links, store, clock } = this.#context;
    const link = links.require(linkId);
    if (link.role !== 'guardian' || !link.policy)
      throw new FamilyError(`Only ${this.policy()?.guardianName || 'your parent'} can change that.`, 403);
    const policy = changePolicy(link.policy, change, clock.now());
    store.transaction(() => {
      edit?.(link);
      links.setState({ ...link, policy, peerName: policy.childName });
    });
    return this.#changed(linkId);
  }

  #changed(linkId: string): FamilyLink {
    this.#context.announce('family');
    this.#hurry();
    return this.link(linkId);
  }

  #hurry(): void {
    this.#context.pace.openChangeWindow();
    this.#context.store.afterCommit(() => this.startTick({ force: true }));
  }
}

function allowedBy(policy: FamilyPolicy | null): FamilyLimits['allows'] {
  const { allowWeb = true, allowPlay = true, allowShop = true, allowCheckIns = true } = policy ?? {};
  return { web: allowWeb, play: allowPlay, shop: allowShop, checkIns: allowCheckIns };
}
