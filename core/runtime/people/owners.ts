/*
 * Creates and updates the owner records, with the region and time zone that belong to them.
 * Onboarding is lenient about its hints: regionFrom falls back on zone and locale, and
 * timezoneOrUtc on UTC. Later changes are stricter, since setRegion and changedRegion throw on a
 * zone, country or currency they don't know. Updates build a changed copy of the stored owner and
 * hand it to the store, while region and setVorlsTalk work with the first owner listed.
 */
import { RuntimeError } from '../../foundation/errors.ts';
import type { EventBus } from '../../foundation/events.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { slugify } from '../../foundation/text/text.ts';
import type { Owner, Vorl } from '../../foundation/vocabulary/records.ts';
import {
  currencyOf,
  detectRegion,
  isCountry,
  localeFor,
  parseLocale,
  type Region,
  validCurrency,
} from '../../foundation/vocabulary/region.ts';
import type { Writing } from '../../foundation/writing.ts';
import { freeName, type NewVorl, type Vorls } from './vorls.ts';

export interface RegionHints {
  country?: string | null;
  timezone?: string | null;
  locale?: string | null;
  currency?: string | null;
}

export interface Onboarding extends RegionHints, NewVorl {
  ownerName: string;
  ownerHandle?: string;
}

export interface RegionChange {
  country?: string | null;
  currency?: string | null;
  locale?: string | null;
  timezone?: string;
}

export interface OwnersOptions {
  store: Store;
  bus: EventBus;
  writing: Writing;
  vorls: Vorls;
  /**
   * A function, so that the runtime is fetched only when a zone changes and needn't exist yet when
   * Owners is built.
   */
  later(): { runtime: { routines: { follow(from: string, to: string): void } } };
}

/** The people whom Kelvo belongs to, and where they live. */
export class Owners {
  readonly #needs: OwnersOptions;

  constructor(options: OwnersOptions) {
    this.#needs = options;
  }

  /** Welcomes an owner together with their first vorl: both are stored, or neither. */
  onboard(input: Onboarding): { owner: Owner; vorl: Vorl } {
    const { store, writing } = this.#needs;
    const name = input.ownerName.trim();
    if (!name) throw new RuntimeError('Tell me your name first.');
    // Comes before anything is written, so an error here leaves no owner behind.
    this.#needs.vorls.checkNewLook(input.look);

    const region = regionFrom(input);
    const taken = (handle: string) => store.getOwnerByHandle(handle) !== null;
    const owner: Owner = {
      id: newId('own'),
      handle: freeName(slugify(input.ownerHandle || name, 'me'), taken),
      displayName: name,
      timezone: timezoneOrUtc(input.timezone),
      country: region?.country ?? null,
      currency: region?.currency ?? null,
      locale: region?.locale ?? null,
      prefs: {},
      createdAt: writing.now(),
    };
    return store.transaction(() => {
      store.insertOwner(owner);
      return { owner, vorl: this.#needs.vorls.create(owner.id, input) };
    });
  }

  /** Alarms and routines go by the owner's clock, also where they move. */
  setRegion(ownerId: string, { timezone, ...change }: RegionChange): Owner {
    const { store, later } = this.#needs;
    const owner = store.getOwner(ownerId);
    if (!owner) throw new RuntimeError('Owner not found.', 404);
    if (timezone === undefined) {
      const changed = { ...owner, ...changedRegion(owner, change) };
      store.updateOwner(changed);
      return changed;
    }
    // timezoneOrUtc gives back a zone it accepts unchanged and UTC for the rest, so any difference
    // means that the zone was refused. UTC itself passes.
    if (timezoneOrUtc(timezone) !== timezone) throw new RuntimeError("That isn't a time zone I know.");
    const moved = { ...owner, timezone };
    store.transaction(() => {
      store.updateOwner(moved);
      // The routines need the zone from before the update too, which owner still holds because
      // moved is a copy.
      later().runtime.routines.follow(owner.timezone, timezone);
    });
    return moved;
  }

  /** Where the owner lives, or null while that isn't known. */
  region(): Region | null {
    const [owner] = this.#needs.store.listOwners();
    // A stored currency or locale doesn't count without a country.
    if (!owner?.country) return null;
    return {
      country: owner.country,
      currency: owner.currency ?? currencyOf(owner.country) ?? 'USD',
      locale: owner.locale ?? localeFor(owner.country),
    };
  }

  /** Gives owners of an older Kelvo the region that their time zone tells. */
  fillRegions(): void {
    const { store } = this.#needs;
    for (const owner of store.listOwners()) {
      // Owners with a country are passed over, so a repeated run leaves a chosen region alone. A
      // zone that tells no region changes nothing.
      const region = owner.country ? null : regionFrom({ timezone: owner.timezone });
      if (region) store.updateOwner({ ...owner, ...region });
    }
  }

  /** Lets the owner's vorls write to each other, or not. */
  setVorlsTalk(on: boolean): Owner {
    const { store, bus } = this.#needs;
    const [owner] = store.listOwners();
    if (!owner) throw new RuntimeError("There's no owner yet.", 404);
    // Copies the other preferences along, since the update would otherwise carry relays alone.
    const changed = { ...owner, prefs: { ...owner.prefs, relays: on } };
    store.updateOwner(changed);
    bus.emit({ type: 'owner.updated', ownerId: owner.id, what: 'prefs' });
    return changed;
  }
}

function regionFrom({ country, timezone, locale, currency }: RegionHints): Region | null {
  const given = country?.trim().toUpperCase();
  // An unknown country is no error here: it gives way to what zone and locale suggest.
  const found = isCountry(given) ? given : detectRegion({ timeZone: timezone, locales: locale })?.country;
  if (!found) return null;
  return {
    country: found,
    currency: validCurrency(currency) ?? currencyOf(found),
    locale: localeFor(found, parseLocale(locale)?.language),
  };
}

export function timezoneOrUtc(zone: string | null | undefined): string {
  if (!zone) return 'UTC';
  try {
    // Built just for its check: the constructor throws a RangeError on a zone it doesn't know.
    new Intl.DateTimeFormat('en-US', { timeZone: zone });
    return zone;
  } catch {
    return 'UTC';
  }
}

function changedRegion(
  owner: Owner,
  { country, currency, locale }: RegionChange,
): Pick<Owner, 'country' | 'currency' | 'locale'> {
  // Null clears all three at once, since currency and locale hang on the country. A missing
  // country goes on below and keeps the stored one.
  if (country === null) return { country: null, currency: null, locale: null };

  const moved = country?.trim().toUpperCase();
  if (moved !== undefined && !isCountry(moved)) throw new RuntimeError("That isn't a country I know.");
  const home = moved ?? owner.country;
  if (!home) throw new RuntimeError('Choose a country first.');

  const chosen = currency == null ? null : validCurrency(currency);
  if (currency != null && !chosen) throw new RuntimeError("That isn't a currency I know.");
  // A move drops the old currency, so unless a new one is given, currencyOf picks by the new
  // country. If just the locale changes, moved is undefined and the stored currency stays.
  const kept = moved ? null : owner.currency;
  return {
    country: home,
    currency: chosen ?? kept ?? currencyOf(home),
    locale: localeFor(home, parseLocale(locale ?? owner.locale)?.language),
  };
}
