/*
 * Lets the owner think with a cloud service instead of the local brain, and manages the model, the
 * call voice and the key that go with it. The service, 'own' or 'vorls', picks the wording and
 * decides whether a budget is needed. If something is missing when the switch is turned on,
 * CloudTurnOnDialog collects it first; otherwise the request goes out directly. No copy of the
 * settings is kept here: after a change the parent is told through onChanged, and the rows follow
 * the new props.
 */
import { useState } from 'react';
import type { AvailableCloud, StatusView } from '../../../api/views.ts';
import {
  CLOUD_CODE_PREFIX,
  isCloudCode,
  isOpenAIKey,
  OPENAI_KEY_PREFIX,
} from '../../../core/foundation/text/key-forms.ts';
import { brainApi } from '../../client/requests/brain.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { attempt } from '../../kit/actions/use-action.ts';
import { SelectRow, SwitchRow } from '../../kit/rows/rows.tsx';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import { costPerThousandMessages, isBudget, SERVICE_TEXTS } from './cloud-texts.ts';
import { KeyField, KeyRow } from './keys.tsx';

interface CloudBrainSectionProps {
  cloud: AvailableCloud;
  status: StatusView;
  hasBudget: boolean;
  onChanged(): void;
}

export function CloudBrainSection({ cloud, status, hasBudget, onChanged }: CloudBrainSectionProps) {
  const [isAsking, setAsking] = useState(false);
  const { enabled, source, service } = cloud;
  const isOwn = service === 'own';
  // Until a service is known, the texts are those of 'vorls'.
  const texts = SERVICE_TEXTS[service ?? 'vorls'];

  // Shared by the rows' direct changes. The parent hears of a change only when attempt reports
  // success, so a failed one leaves the rows as they were.
  async function change(work: () => Promise<unknown>, told: string): Promise<void> {
    if (await attempt(work, told)) onChanged();
  }

  // Turning off never asks anything. Turning on opens the dialog when there is no key, or when the
  // service is 'own' and no budget is set. So 'own' with a key but a budget of 0 opens it, while
  // 'vorls' with a code is switched on at once.
  function turn(on: boolean): void {
    if (on && (!source || (isOwn && !hasBudget))) setAsking(true);
    else
      void change(
        () => brainApi.setCloud({ enabled: on }),
        on ? texts.turnedOn : 'Back to the private brain',
      );
  }

  return (
    <>
      <SwitchRow
        icon="sparkle"
        tint="indigo"
        title={texts.title}
        detail={
          cloud.managed
            ? 'Not available on a device a guardian manages.'
            : (cloud.missing ?? texts[enabled ? 'on' : 'off'])
        }
        checked={enabled}
        disabled={cloud.managed || cloud.missing !== null}
        onChange={turn}
      />
      {enabled && isOwn && (
        <ModelRow
          cloud={cloud}
          onPick={(model) => change(() => brainApi.setCloud({ model }), 'Model changed')}
        />
      )}
      {/* The voice outlasts the cloud brain, and must not go on sending sound without a switch. */}
      {(enabled || cloud.voice) && (
        <SwitchRow
          icon="phone"
          tint="green"
          title="Calls use OpenAI's voice"
          label="OpenAI's voice on calls"
          detail={texts.voice}
          checked={cloud.voice}
          onChange={(voice) => change(() => brainApi.setCloud({ voice }), 'Saved')}
        />
      )}
      {source && (
        <KeyRow
          title={texts.key}
          source={source}
          variable="OPENAI_API_KEY"
          warning={enabled && !status.model.local.ok && texts.silent}
          onRemove={() => change(brainApi.removeCloudCode, texts.removed)}
        />
      )}
      {isAsking && (
        <CloudTurnOnDialog
          cloud={cloud}
          hasBudget={hasBudget}
          onClose={() => {
            setAsking(false);
            // Also when it failed half way: the key or the budget may be saved.
            onChanged();
          }}
        />
      )}
    </>
  );
}

function ModelRow({
  cloud: { model, price },
  onPick,
}: {
  cloud: AvailableCloud;
  onPick(model: string): void;
}) {
  const { answer } = useAnswer(() => brainApi.cloud({ models: true }), '');
  // The current model goes in first, so the select has an option for its value before the answer
  // arrives, or if the answer lacks it. The Set merges the duplicate when the model is listed too,
  // and filter drops the empty string that stands for no model.
  const names = new Set([model ?? '', ...((answer?.available && answer.models) || [])].filter(Boolean));
  // Without a price this still holds the "isn't known" sentence, but the row's `price && cost`
  // keeps it off the screen.
  const cost = price?.known
    ? `About US$${costPerThousandMessages(price).toFixed(2)} per 1,000 messages (an estimate). Projects use more.`
    : "Its price isn't known here, so it's counted as a mid-priced model.";
  return (
    <SelectRow
      icon="grid"
      tint="teal"
      title="Model"
      detail={price && cost}
      value={model ?? ''}
      options={[...names].map((name) => ({ value: name, label: name }))}
      onChange={onPick}
    />
  );
}

interface CloudTurnOnDialogProps {
  cloud: AvailableCloud;
  hasBudget: boolean;
  onClose(): void;
}

/** Says where the owner's words will go, and asks for what is still missing: a key, a budget. */
function CloudTurnOnDialog({ cloud, hasBudget, onClose }: CloudTurnOnDialogProps) {
  const [typed, setTyped] = useState('');
  // Kept as the text of the field, so a half-typed amount can stand; turnOn makes a number of it.
  const [budget, setBudget] = useState('5');
  const key = typed.trim();
  const needsKey = !cloud.source;
  // Before a key is stored, the form of the typed text decides: typing an OpenAI key changes the
  // sheet to the 'own' texts and, if no budget is set, brings up the budget field. Once there is a
  // key, the stored service counts.
  const isOwn = needsKey ? isOpenAIKey(key) : cloud.service === 'own';
  const needsBudget = isOwn && !hasBudget;
  // An OpenAI key passes only where cloud.ownKey allows it; a code passes either way.
  const isAcceptable = isCloudCode(key) || (cloud.ownKey && isOpenAIKey(key));
  const texts = SERVICE_TEXTS[isOwn ? 'own' : 'vorls'];

  // The order matters: the switch comes last, so the cloud brain isn't turned on before the key
  // and the budget have been accepted. A step that fails skips the ones after it, but what was
  // saved before it stays saved. needsKey and needsBudget keep their values from the render that
  // made this function, so saving the key doesn't change the later steps.
  async function turnOn(): Promise<void> {
    if (needsKey) await brainApi.saveCloudCode(key);
    if (needsBudget) await brainApi.setBudget(Number(budget));
    await brainApi.setCloud({ enabled: true });
    toast(texts.turnedOn);
  }

  return (
    <FormSheet
      title={texts.offer}
      lead={texts.terms}
      submit="Turn on"
      submitting="Checking…"
      ready={(!needsKey || isAcceptable) && (!needsBudget || isBudget(budget))}
      onSubmit={turnOn}
      onClose={onClose}
    >
      {needsKey && (
        <>
          <p className="form-lead">
            Vedid Iruze is opening slowly, so there's no sign-up yet. If you were given a code, paste it here.
          </p>
          <KeyField
            id="cloud-code"
            label="Vedid Iruze code"
            placeholder={`${CLOUD_CODE_PREFIX}…${cloud.ownKey ? ` (or an OpenAI key, ${OPENAI_KEY_PREFIX}…)` : ''}`}
            value={typed}
            onChange={setTyped}
            mistake={
              !isAcceptable &&
              `A Vedid Iruze code starts with “${CLOUD_CODE_PREFIX}” and has no spaces or quotes.`
            }
          />
        </>
      )}
      {needsBudget && (
        <div>
          <label className="field">
            Monthly budget (US$)
            <input
              id="cloud-budget"
              inputMode="decimal"
              value={budget}
              onChange={({ target }) => setBudget(target.value)}
            />
          </label>
          <p className="group-note">Thinking stops at this limit until next month or until you raise it.</p>
        </div>
      )}
      <p className="group-note">{texts.kept}</p>
    </FormSheet>
  );
}
