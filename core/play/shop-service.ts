/*
 * Decides which catalogue items an owner has, sells the earned ones and checks looks against them.
 * Ownership is a row in the entitlements table: unlock() writes it, and view() and canWear() read
 * it back through #unlocked(). The level and the sparkles come from the play service, and the
 * family switch can close the shop. whatIsMissing() and costOf() apply the same conditions, one to
 * explain and one to charge, so a change to either belongs in both.
 */
import type { Clock } from '../foundation/clock.ts';
import { RuntimeError } from '../foundation/errors.ts';
import type { EventBus } from '../foundation/events.ts';
import type { Store } from '../foundation/storage/store.ts';
import { CATALOG, itemById, type ShopItem } from '../foundation/vocabulary/item-catalogue.ts';
import type { Look } from '../foundation/vocabulary/look.ts';
import type { Playing, PlayView, ShopEntry, ShopView } from '../foundation/vocabulary/play.ts';
import type { Vorl } from '../foundation/vocabulary/records.ts';
import type { PlayService } from './play-service.ts';

export interface ShopOptions {
  store: Store;
  clock: Clock;
  bus: EventBus;
  play: PlayService;
  family: { allows(what: 'shop'): boolean };
}

const refusal = (why: string) => new RuntimeError(why, 409);

/** What the owner's vorls may wear: the free items, and the earned ones once they are unlocked. */
export class ShopService {
  readonly #needs: ShopOptions;

  constructor(options: ShopOptions) {
    this.#needs = options;
  }

  view(): ShopView {
    const allowed = this.#needs.family.allows('shop');
    const play = this.#needs.play.view();
    const unlocked = this.#unlocked();
    const entries = CATALOG.map((item): ShopEntry => {
      const owned = item.tier !== 'earned' || unlocked.has(item.id);
      // The reasons go from the outside in: a closed shop hides what the item needs. An item can
      // be unlocked just when it isn't owned and no reason is left.
      const note = owned ? null : allowed ? whatIsMissing(item, play) : 'The shop is turned off';
      return { item, owned, canUnlock: !owned && !note, note };
    });
    return { entries, sparkles: play.enabled ? play.sparkles.balance : 0, allowed };
  }

  /** Makes an earned item the owner's, by the village's level or for sparkles. Asking again costs nothing. */
  unlock(itemId: string): ShopView {
    const { store, clock, bus, play, family } = this.#needs;
    if (!family.allows('shop')) throw refusal('The shop is turned off.');
    const item = itemById(itemId);
    if (!item) throw refusal("That item isn't in the shop.");
    const [owner] = store.listOwners();
    if (!owner) throw refusal('Set yourself up first.');
    if (item.tier !== 'earned') throw refusal("That one's free: you can wear it any time.");
    const playing = play.view();
    if (!playing.enabled) throw refusal('Turn on Play mode to earn items.');
    // Comes before the price is worked out, so an item that is owned already isn't charged twice.
    // The shop and Play mode must still be on, or the call is refused above.
    if (this.#unlocked().has(itemId)) return this.view();

    const cost = costOf(item, playing);
    // Payment and entitlement belong together: a refused payment throws before the row is written,
    // and a failed insert must not leave the sparkles spent. At cost 0 nothing is spent.
    store.transaction(() => {
      if (cost > 0 && !play.spend(cost, `item:${itemId}`))
        throw refusal(`You need ${cost} sparkles for this.`);
      store.db.run(
        `INSERT INTO entitlements (id, owner_id, item_id, source, ref, created_at)
         VALUES (?, ?, ?, 'earned', NULL, ?)`,
        `ent:${owner.id}:${itemId}`,
        owner.id,
        itemId,
        clock.now().toISOString(),
      );
    });
    // Sent after the transaction, so listeners don't hear of an unlock that failed.
    bus.emit({ type: 'owner.updated', ownerId: owner.id, what: 'shop' });
    return this.view();
  }

  /** `blocked` names the look's locked items. What the vorl wears already, it may keep on. */
  canWear(look: Look, vorl?: Vorl): { ok: boolean; blocked: string[] } {
    // What is worn is read from the store, not from the vorl passed in, so a changed copy can't
    // make a locked item count as worn. The shop switch isn't asked: unlocked items stay wearable
    // while the shop is off.
    const stored = vorl && this.#needs.store.getVorl(vorl.id);
    const worn = Object.values(stored?.look.items ?? {});
    const unlocked = this.#unlocked(stored?.ownerId);
    const blocked = Object.values(look.items ?? {})
      .filter((id) => !unlocked.has(id) && !worn.includes(id))
      .map(itemById)
      .flatMap((item) => (item?.tier === 'earned' ? [item.name] : []));
    return { ok: blocked.length === 0, blocked };
  }

  /**
   * An undefined owner id falls back to the first owner. If there is none, the query compares with
   * NULL, which matches no row, and the set is empty.
   */
  #unlocked(ownerId = this.#needs.store.listOwners()[0]?.id): Set<string> {
    const rows = this.#needs.store.db.all<{ id: string }>(
      'SELECT item_id AS id FROM entitlements WHERE owner_id = ?',
      ownerId ?? null,
    );
    return new Set(rows.map(({ id }) => id));
  }
}

/** Null when the item can be unlocked now. */
function whatIsMissing({ earn: { level, sparkles } = {} }: ShopItem, play: PlayView): string | null {
  if (!play.enabled) return 'Turn on Play mode to earn this';
  if ((level && play.village.level >= level) || (sparkles && play.sparkles.balance >= sparkles)) return null;
  if (level && sparkles) return `Reach village level ${level}, or spend ${sparkles} sparkles`;
  if (sparkles) return `Needs ${sparkles} sparkles`;
  return level ? `Reach village level ${level}` : 'Not ready yet';
}

function costOf({ earn: { level, sparkles } = {} }: ShopItem, { village }: Playing): number {
  // The level is tried first, so nobody pays for what they have reached. With level 5 or 40
  // sparkles, a village at level 5 pays 0 and one at level 4 pays 40; with a level alone, level 4
  // is refused.
  if (level && village.level >= level) return 0;
  if (sparkles) return sparkles;
  throw refusal(level ? `Reach village level ${level} to unlock this.` : 'Not ready yet.');
}
