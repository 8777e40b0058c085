/*
 * Shows where the owner is and saves changes to country, currency and time zone. The choices come
 * from the country tables, named and sorted in the device's language. The device's own country and
 * time zone are only offered, as link buttons, when they differ from what is stored. Each change
 * goes through save, which sends just the changed fields and then shows the owner from the answer,
 * so the selects follow what was stored rather than what was tapped.
 */
import { useMemo, useState } from 'react';
import { COUNTRIES, COUNTRY_CURRENCY } from '../../../core/foundation/vocabulary/country-data.ts';
import { countryName, currencyName } from '../../../core/foundation/vocabulary/region.ts';
import { api } from '../../client/requests/api.ts';
import { type RegionChange, settingsApi } from '../../client/requests/vorl-settings.ts';
import { useAction } from '../../kit/actions/use-action.ts';
import { browserLanguages, deviceLanguage, deviceRegion } from '../../kit/device/device-region.ts';
import { SelectRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { deviceTimeZone, setOwnerTimeZone, zoneCityName } from '../../kit/words/times.ts';
import { LoadRow, useSharedSetting } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';

const NOT_SET = { value: '', label: 'Not set' };

/** The owner's country and currency, which hold for all their vorls. */
export function RegionSection({ vorl }: SectionProps) {
  const { view: owner, setView: setOwner, ...load } = useSharedSetting(async () => (await api.state()).owner);
  const { busy, run } = useAction();
  // The device's language and country are read once, when the section first appears, so the lists
  // below aren't built again on each render.
  const [language] = useState(deviceLanguage);
  const [here] = useState(() => deviceRegion()?.country);
  // An empty string stands for both "not loaded yet" and "not set", and matches the value of
  // NOT_SET, so the select has an option to show in either case.
  const country = owner?.country ?? '';
  const currency = owner?.currency ?? '';
  const countries = useMemo(() => countryChoices(language), [language]);
  const currencies = useMemo(() => currencyChoices(language, currency), [language, currency]);

  const zone = deviceTimeZone();
  const save = (change: RegionChange, told: string) =>
    run(async () => {
      // The time zone is handed on from the answer as well, so that times elsewhere are worded by
      // the same zone that this section shows.
      const { owner } = await settingsApi.setRegion(change);
      setOwner(owner);
      setOwnerTimeZone(owner.timezone);
    }, told);
  // An empty code is the "Not set" choice and sends a null country. A real code also sends the
  // browser's first language, or null when the browser names none.
  const saveCountry = (code: string) =>
    code
      ? save({ country: code, locale: browserLanguages()[0] ?? null }, 'Region updated')
      : save({ country: null }, 'Region cleared');

  return (
    <Section
      title="Where you are"
      note={
        <>
          {vorl.name} uses this for prices, shops, dates and units. It was worked out from your device's time
          zone and language; nothing is looked up online.{' '}
          {here && here !== country && (owner || load.problem) && (
            <button type="button" className="link-button" disabled={busy} onClick={() => saveCountry(here)}>
              Use {countryName(here, language)} (from this device)
            </button>
          )}{' '}
          {owner && owner.timezone !== zone && (
            <button
              type="button"
              className="link-button"
              disabled={busy}
              onClick={() => save({ timezone: zone }, 'Your alarms and routines go by that clock now')}
            >
              Use {zoneCityName(zone)} time in place of {zoneCityName(owner.timezone)} time
            </button>
          )}
        </>
      }
    >
      <SelectRow
        icon="globe"
        tint="blue"
        title="Country"
        detail={
          country
            ? `Prices, shops and dates for ${countryName(country, language)}.`
            : `Tell ${vorl.name} where you are, so prices and shops fit.`
        }
        value={country}
        options={[NOT_SET, ...countries]}
        disabled={!owner}
        busy={busy}
        onChange={saveCountry}
      />
      <SelectRow
        icon="coins"
        tint="green"
        title="Currency"
        detail={country ? 'Prices are shown in this.' : 'Set once you choose a country.'}
        value={currency}
        options={country ? currencies : [NOT_SET]}
        disabled={!country}
        busy={busy}
        onChange={(code) => save({ currency: code }, 'Currency updated')}
      />
      {!owner && load.problem && <LoadRow what="your region" {...load} />}
    </Section>
  );
}

const countryChoices = (language: string) => byName(COUNTRIES, countryName, language);

/** The owner's own is among them even when no country uses it. */
function currencyChoices(language: string, own: string) {
  // The set lists a currency shared by several countries once, and the filter drops the empty code
  // of an owner who has none.
  const codes = new Set([...Object.values(COUNTRY_CURRENCY), own].filter(Boolean));
  // Sorting happens by name, before the code is put in front: "CHF · Swiss Franc" comes after "EUR
  // · Euro", although C stands before E.
  return byName([...codes], currencyName, language).map(({ value, label }) => ({
    value,
    label: `${value} · ${label}`,
  }));
}

/**
 * The collator sorts as the language does: in German, "Österreich" stands among the names with O
 * and not after Z. The map makes a new array, so sorting leaves the shared list of codes as it
 * was.
 */
function byName(codes: readonly string[], nameOf: typeof countryName, language: string) {
  const { compare } = new Intl.Collator(language);
  return codes
    .map((value) => ({ value, label: nameOf(value, language) }))
    .sort((one, other) => compare(one.label, other.label));
}
