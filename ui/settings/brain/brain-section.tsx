/*
 * Puts together the Brain settings from three sources: the local brain's view, the status that
 * brainApi loads, and the cloud settings store. Which rows appear depends on the device, on the
 * provider and on which of the three have arrived, so the section fills up step by step. The cloud
 * and boost rows report a change through onChanged, which asks for the status and the cloud
 * settings again. A saved budget takes a shorter way and is written straight into the status held
 * here. BrowserRow at the end reads the guardian's limits as well as the status.
 */
import { useEffect, useState } from 'react';
import type { StatusView } from '../../../api/views.ts';
import { BrainSheet } from '../../brain/setup-screens.tsx';
import { refreshSetup, useLocalBrain } from '../../brain/setup-store.ts';
import { SpeedNote } from '../../brain/speed-note.tsx';
import { brainApi } from '../../client/requests/brain.ts';
import { loadCloudSettings, useCloudSettings } from '../../client/stores/cloud-settings.ts';
import { guardianOf, useLimits } from '../../client/stores/limits-store.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { LoadRow, useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { BoostSection } from './boost-section.tsx';
import { BrainRow } from './brain-row.tsx';
import { BudgetRow } from './budget-row.tsx';
import { CloudBrainSection } from './cloud-section.tsx';

/** What the vorls think with, what that may cost, and what they browse with. */
export function BrainSection({ vorl, patch }: SectionProps) {
  const [isSheetOpen, setSheetOpen] = useState(false);
  const brain = useLocalBrain();
  // The status waits for the brains to answer; the switches follow the settings, which come at once.
  const cloud = useCloudSettings();
  // Another window may have changed the brain.
  const whoThinks = `${cloud?.enabled} ${cloud?.service}`;
  // The string reads "true own" or "false vorls", for instance, so it differs whenever the switch
  // or the service does. What remains in load gives onChanged its refresh and LoadRow its props.
  const { view: status, setView: setStatus, ...load } = useSectionLoad(brainApi.status, whoThinks);
  // The void matters: React would take a returned promise for a cleanup function.
  useEffect(() => void refreshSetup(), []);

  // A status that hasn't arrived counts as 0, so this is false until then. BoostSection can
  // already be on screen at that moment, because a missing provider also differs from 'anthropic'.
  const hasBudget = (status?.budget.monthlyBudgetUsd ?? 0) > 0;
  // Decides the wording of the budget row. With boost on and the service 'own' the row says
  // "Thinking", since chats are paid for too; with boost on and 'vorls' it says "Boost".
  const paysForChats = cloud?.enabled && cloud.service === 'own';
  const onComputer = !isPhone();

  // Both are needed: the status and the cloud settings are held in different places, and the rows
  // below read from both.
  function onChanged(): void {
    load.refresh();
    void loadCloudSettings();
  }

  return (
    <Section title="Brain" id="brain">
      <BrainRow brain={brain} status={status} onChange={() => setSheetOpen(true)} />
      {brain && <SpeedNote view={brain} />}
      {onComputer && status && cloud?.available && (
        <CloudBrainSection cloud={cloud} status={status} hasBudget={hasBudget} onChanged={onChanged} />
      )}
      {onComputer && status?.model.provider !== 'anthropic' && (
        <BoostSection vorl={vorl} patch={patch} status={status} hasBudget={hasBudget} onChanged={onChanged} />
      )}
      {status && (status.model.boost || paysForChats || status.model.provider === 'anthropic') && (
        <BudgetRow
          budget={status.budget}
          limits={status.model.boost && !paysForChats ? 'Boost' : 'Thinking'}
          onSaved={(budget) => setStatus((known) => known && { ...known, budget })}
        />
      )}
      {onComputer && <BrowserRow name={vorl.name} status={status} />}
      {!status && load.problem && <LoadRow what="the brain's settings" {...load} />}
      {isSheetOpen && brain && (
        <BrainSheet view={brain} name={vorl.name} onClose={() => setSheetOpen(false)} />
      )}
    </Section>
  );
}

function BrowserRow({ name, status }: { name: string; status: StatusView | null }) {
  const limits = useLimits();
  // Comes before the status check, so a guardian's limit shows at once and "Checking…" is never
  // shown for a browser that is turned off.
  if (!limits.allows.web)
    return <Row icon="globe" title="Browser" detail={`${guardianOf(limits)} turned this off.`} />;
  if (!status) return <Row icon="globe" title="Browser" detail="Checking…" />;
  const { available } = status.browser;
  const detail = available
    ? `Ready. ${name} browses on its own in the background, with no window, and signs in with your saved logins.`
    : 'Not installed. On the Kelvo server, run: npx playwright-core install chromium';
  return <Row icon="globe" tint={available ? 'blue' : 'gray'} title="Browser" detail={detail} />;
}
