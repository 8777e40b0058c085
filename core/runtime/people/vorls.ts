/*
 * Creates, edits, pauses and resumes vorls, and cleans whatever the caller sends before it is
 * stored. Changes to an existing vorl build a complete new record and go through `#save`, which
 * stamps, stores and announces it; `create` inserts its record itself. Limits, unlocked looks and
 * handles are checked before anything is written, so a refused request leaves no trace. Pausing
 * and resuming also tell the projects, after the new status has been stored.
 */
import { TONE_TAGLINES } from '../../brains/tone/tones.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { EventBus } from '../../foundation/events.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { counted, slugify, truncate } from '../../foundation/text/text.ts';
import { clamp } from '../../foundation/vocabulary/clamp.ts';
import type { FamilyLimits, FamilySwitch } from '../../foundation/vocabulary/family.ts';
import { DEFAULT_LOOK, type Look, sanitizeLook } from '../../foundation/vocabulary/look.ts';
import type { ProactiveSettings, Vorl } from '../../foundation/vocabulary/records.ts';
import { isTone, isVoice, type Tone } from '../../foundation/vocabulary/voices.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { Projects } from '../work/projects.ts';

export interface NewVorl {
  vorlName?: string;
  /**
   * Unknown because it comes from outside; it passes through `sanitizeLook` before use.
   */
  look?: unknown;
  tone?: string;
  instructions?: string;
  responsibilities?: string[];
  proactive?: Partial<ProactiveSettings>;
}

/**
 * A field left out keeps its present value. An empty string isn't the same: it clears the
 * instructions, bio or voice, but a blank name keeps the old one.
 */
export interface VorlChange {
  name?: string;
  look?: unknown;
  tone?: string;
  instructions?: string;
  responsibilities?: string[];
  bio?: string;
  proactive?: Partial<ProactiveSettings>;
  boost?: boolean;
  voice?: string;
}

/** A new vorl looks for things to suggest only when its owner wants it to. */
const DEFAULT_PROACTIVE: ProactiveSettings = {
  enabled: false,
  intervalMinutes: 180,
  quietHours: { start: '21:00', end: '08:00' },
};

/**
 * The upper bound comes to seven days.
 */
const MINUTES_BETWEEN_IDEAS = { least: 30, most: 10_080 };

export interface VorlsOptions {
  store: Store;
  bus: EventBus;
  writing: Writing;
  projects: Projects;
  family: { allows(what: FamilySwitch): boolean; limits(vorlCount: number): FamilyLimits };
  play: { onVorlCreated(vorl: Vorl): void };
  shop: { canWear(look: Look, worn?: Vorl): { ok: boolean; blocked: string[] } };
}

/** Makes, changes and pauses the owner's vorls. */
export class Vorls {
  readonly #needs: VorlsOptions;

  constructor(options: VorlsOptions) {
    this.#needs = options;
  }

  /**
   * Counted afresh from the store at each call, so a vorl made a moment ago is included.
   */
  limits(): FamilyLimits {
    const { store, family } = this.#needs;
    return family.limits(store.listVorls().length);
  }

  create(ownerId: string, input: NewVorl): Vorl {
    const { store, bus, writing, play } = this.#needs;
    if (!store.getOwner(ownerId)) throw new RuntimeError('Owner not found.', 404);
    this.#requireRoomForOneMore();
    const look = this.checkNewLook(input.look);

    // `||` and not `??`, so a name of nothing but spaces also becomes "Vorl".
    const name = truncate(input.vorlName?.trim() || 'Vorl', 40);
    const tone = isTone(input.tone) ? input.tone : 'warm';
    const now = writing.now();
    const vorl: Vorl = {
      id: newId('vorl'),
      ownerId,
      name,
      handle: this.#handleFor(ownerId, name),
      look,
      tone,
      instructions: input.instructions?.trim() ?? '',
      responsibilities: cleanResponsibilities(input.responsibilities ?? []),
      bio: TONE_TAGLINES[tone],
      status: 'active',
      proactive: { ...DEFAULT_PROACTIVE, ...input.proactive },
      boost: false,
      voice: '',
      createdAt: now,
      updatedAt: now,
    };
    store.insertVorl(vorl);
    // Sent after the insert, so a listener that reads the store finds the vorl.
    bus.emit({ type: 'vorl.updated', vorlId: vorl.id, vorl });
    writing.recordActivity(vorl.id, null, 'vorl_created', `${name} was born.`);
    play.onVorlCreated(vorl);
    return vorl;
  }

  update(vorlId: string, change: VorlChange): Vorl {
    const vorl = this.#needs.writing.requireVorl(vorlId);
    const look = change.look === undefined ? vorl.look : sanitizeLook(change.look, vorl.look);
    // Checked only when a look was sent, so a rename never fails because of what the vorl already
    // wears.
    if (change.look !== undefined) this.#requireUnlocked(look, vorl);

    const name = truncate(change.name?.trim() || vorl.name, 40);
    const tone = isTone(change.tone) ? change.tone : vorl.tone;
    // The handle follows the name only when the name really changes. Passing `vorlId` keeps the
    // vorl's own handle from counting as taken, so a new name that gives the same handle doesn't
    // get a number.
    return this.#save({
      ...vorl,
      name,
      handle: name === vorl.name ? vorl.handle : this.#handleFor(vorl.ownerId, name, vorlId),
      look,
      tone,
      instructions:
        change.instructions === undefined ? vorl.instructions : truncate(change.instructions.trim(), 8000),
      responsibilities: change.responsibilities
        ? cleanResponsibilities(change.responsibilities)
        : vorl.responsibilities,
      bio: change.bio === undefined ? bioAfter(vorl, tone) : truncate(change.bio.trim(), 280),
      proactive: change.proactive ? this.#proactiveAfter(vorl, change.proactive) : vorl.proactive,
      boost: change.boost ?? vorl.boost,
      voice: change.voice === undefined ? vorl.voice : isVoice(change.voice) ? change.voice : '',
    });
  }

  pause(vorlId: string): Vorl {
    const { writing } = this.#needs;
    const vorl = writing.requireVorl(vorlId);
    // Returning here keeps a second call from saving again and from adding another entry to the
    // activity list.
    if (vorl.status === 'paused') return vorl;
    const paused = this.#save({ ...vorl, status: 'paused' });
    // Takes the saved record, which already says "paused"; the old `vorl` would still carry its
    // former status.
    this.#needs.projects.interruptIfPaused(paused);
    writing.recordActivity(vorlId, null, 'paused', `${vorl.name} is paused.`);
    return paused;
  }

  resume(vorlId: string): Vorl {
    const { writing } = this.#needs;
    const vorl = writing.requireVorl(vorlId);
    if (vorl.status === 'active') return vorl;
    const active = this.#save({ ...vorl, status: 'active' });
    writing.recordActivity(vorlId, null, 'resumed', `${vorl.name} is back to work.`);
    // Comes after the save, so the store already has the vorl as active when work is scheduled.
    this.#needs.projects.schedule();
    return active;
  }

  /** The look as it will be stored; refused when the owner hasn't unlocked all of it. */
  checkNewLook(given: unknown): Look {
    const look = sanitizeLook(given, DEFAULT_LOOK);
    this.#requireUnlocked(look);
    return look;
  }

  /**
   * Expects a complete vorl, not just the changed fields, since the record is stored as given
   * apart from a new `updatedAt`. Returns that stored version, which callers should pass on
   * instead of their own.
   */
  #save(vorl: Vorl): Vorl {
    const { store, bus, writing } = this.#needs;
    const saved = { ...vorl, updatedAt: writing.now() };
    store.updateVorl(saved);
    bus.emit({ type: 'vorl.updated', vorlId: saved.id, vorl: saved });
    return saved;
  }

  #requireRoomForOneMore(): void {
    const { vorlsLeft, maxVorls, guardianName } = this.limits();
    // Null in either field means that there is no limit. With a limit of three and three vorls,
    // `vorlsLeft` is 0 and the request is refused.
    if (maxVorls === null || vorlsLeft === null || vorlsLeft > 0) return;
    throw new RuntimeError(
      `${guardianName ?? 'A parent'} set a limit of ${counted(maxVorls, 'vorl')} for you. Ask them if you'd like another.`,
      403,
    );
  }

  /**
   * `worn` is the vorl as it was before the change, handed to the shop along with the new look; a
   * new vorl has none.
   */
  #requireUnlocked(look: Look, worn?: Vorl): void {
    const answer = this.#needs.shop.canWear(look, worn);
    if (!answer.ok) throw new RuntimeError(`You haven't unlocked ${answer.blocked.join(', ')} yet.`, 403);
  }

  /**
   * Joins the owner's handle and the name: for owner "ana" and the slug "mo" it tries "ana-mo",
   * then "ana-mo-2". `except` names the vorl that may keep a handle it already has.
   */
  #handleFor(ownerId: string, name: string, except?: string): string {
    const { store } = this.#needs;
    const owner = store.getOwner(ownerId)?.handle ?? 'me';
    return freeName(`${owner}-${slugify(name, 'vorl')}`, (handle) => {
      const taken = store.getVorlByHandle(handle);
      return taken !== null && taken.id !== except;
    });
  }

  /**
   * Cleans the merged settings as a whole, not just what was sent: an interval of 5 becomes 30 and
   * 20,000 becomes 10,080. Check-ins need the family's permission at each such change, so even a
   * new interval switches them off once that is withdrawn.
   */
  #proactiveAfter(vorl: Vorl, change: Partial<ProactiveSettings>): ProactiveSettings {
    const merged = { ...vorl.proactive, ...change };
    const { least, most } = MINUTES_BETWEEN_IDEAS;
    return {
      enabled: Boolean(merged.enabled),
      intervalMinutes: clamp(Math.round(merged.intervalMinutes), least, most),
      quietHours: merged.quietHours ?? null,
      checkIns: merged.checkIns === true && this.#needs.family.allows('checkIns'),
    };
  }
}

/** The name itself, or with the first number behind it that is free. */
export function freeName(base: string, taken: (name: string) => boolean): string {
  if (!taken(base)) return base;
  // Numbers start at 2, since the bare name counts as the first. The loop ends only when `taken`
  // says no.
  for (let number = 2; ; number++) {
    if (!taken(`${base}-${number}`)) return `${base}-${number}`;
  }
}

function cleanResponsibilities(given: string[]): string[] {
  // Blank lines go before the cut, so they don't use up any of the twelve places.
  return given
    .map((line) => line.trim())
    .filter(Boolean)
    .slice(0, 12);
}

/** A bio that the owner never touched follows the tone. */
function bioAfter(vorl: Vorl, tone: string): string {
  // Needs the vorl from before the change: with the new tone already in it, an untouched bio would
  // no longer match and would stay behind.
  const untouched = vorl.bio === TONE_TAGLINES[vorl.tone as Tone];
  return untouched ? TONE_TAGLINES[tone as Tone] : vorl.bio;
}
