// From having no Ollama to a brain that is ready.

import { useEffect, useState } from 'react';
import type { BrainChoice, ManagedSetup, PullProgress } from '../../api/views.ts';
import { ErrorLine } from '../kit/actions/error-line.tsx';
import { toast } from '../kit/actions/toast.tsx';
import { attempt } from '../kit/actions/use-action.ts';
import { Choice } from '../kit/controls/choice.tsx';
import { Row } from '../kit/rows/rows.tsx';
import { Sheet } from '../kit/sheets/sheet.tsx';
import { Spinner } from '../kit/states/loading.tsx';
import { ChooseButton, OllamaLink, ProgressBar } from './pieces.tsx';
import { cancelBrainDownload, refreshSetup, useDownloadEta } from './setup-store.ts';
import {
  activeDownload,
  bestBrainChoice,
  choiceOf,
  deviceWord,
  downloadLine,
  downloadPercent,
  isPhoneDevice,
  OLLAMA_SITE,
  shouldAutoDownload,
} from './setup-texts.ts';
import { SpeedNote } from './speed-note.tsx';

export interface SetupProps {
  view: ManagedSetup;
  /** The vorl's. */
  name: string;
}

export function BrainSheet({ view, name, onClose }: SetupProps & { onClose(): void }) {
  // Asks once on opening, because with a ready brain the store's next poll can be 20 seconds away.
  // `void` drops the promise: React would otherwise take the returned value for a cleanup
  // function.
  useEffect(() => void refreshSetup(), []);
  return (
    <Sheet title={`${name}'s brain`} onClose={onClose}>
      <div className="brain-setup">
        <p className="form-lead">
          {name} thinks with a free AI model that runs on this {deviceWord(view)}. Bigger ones are smarter but
          need more memory.
        </p>
        <SpeedNote view={view} />
        <BrainSetupView view={view} name={name} />
      </div>
    </Sheet>
  );
}

/** Whatever is to do next. The `simple` form offers one brain and no list. */
export function BrainSetupView({ view, name, simple = false }: SetupProps & { simple?: boolean }) {
  // Ollama is tested before the download, so the steps for getting it show even if the view still
  // holds an unfinished download. Only with Ollama running and nothing coming down is there a
  // brain to choose.
  const download = activeDownload(view);
  if (!view.ollama.running) return <GetOllamaSteps view={view} name={name} />;
  if (download) return <DownloadProgress download={download} note={!simple} phone={isPhoneDevice(view)} />;
  return simple ? <BrainStep view={view} /> : <BrainChoices view={view} name={name} />;
}

/**
 * There is no button to go on with. While no brain is ready the store asks again every 3 seconds,
 * and the parent swaps this screen for the next one as soon as a view says that Ollama runs.
 */
function GetOllamaSteps({ view, name }: SetupProps) {
  const install = view.computer.platform === 'darwin' ? 'Move it to Applications' : 'Install it';
  return (
    <div className="brain-setup">
      <div className="group">
        <Row
          icon={
            <b className="sign" data-tone="accent">
              1
            </b>
          }
          title="Get Ollama"
          detail="A free app that runs AI models on your computer."
        >
          <OllamaLink small>Download</OllamaLink>
        </Row>
        <Row
          icon={
            <b className="sign" data-tone="accent">
              2
            </b>
          }
          title="Open it"
          detail={`${install} and open it. ${name} will notice by itself.`}
        />
      </div>
      <Waiting>Looking for Ollama…</Waiting>
    </div>
  );
}

/**
 * `phone` only changes the wording of the footnote, so it has no effect when `note` is false.
 */
interface DownloadProgressProps {
  download: PullProgress;
  note: boolean;
  phone: boolean;
}

function DownloadProgress({ download, note, phone }: DownloadProgressProps) {
  // The estimate is smoothed over successive progress reports and starts as null, so the first
  // line shows sizes without a time.
  const secondsLeft = useDownloadEta(download);
  const percent = downloadPercent(download);
  return (
    <div className="brain-setup">
      <div className="brain-download">
        <p>
          <strong>Downloading brain</strong> <strong>{percent}%</strong>
        </p>
        <ProgressBar percent={percent} />
        <p>
          <small>{downloadLine(download, secondsLeft)}</small>
          <button type="button" className="button is-small" onClick={() => attempt(cancelBrainDownload)}>
            Cancel
          </button>
        </p>
      </div>
      {note && (
        <p className="brain-footnote">
          {phone
            ? "It downloads once. Keep Vorls open until it's done."
            : 'It downloads once. You can close this and keep going while it does.'}
        </p>
      )}
    </div>
  );
}

/**
 * The simple form: one offered brain, with its problem above the button. Nothing can be picked
 * here, so the offer follows each new view.
 */
function BrainStep({ view }: { view: ManagedSetup }) {
  const [refusal, setRefusal] = useState<string | null>(null);
  // Only the words are here; the download itself is started by the store when it takes in such a
  // view. The state hook stays above this return, since hooks must run in the same order on each
  // render.
  if (shouldAutoDownload(view)) return <Waiting>Starting the download…</Waiting>;

  const { model, sizeGB } = bestBrainChoice(view);
  // A refusal of the latest click goes before the error that the last download left in the view.
  // ChooseButton clears the refusal at each new try, and the stored error then shows until a newer
  // view drops it.
  const problem = refusal ?? view.download?.error;
  // Used only for a brain that isn't installed; one that is here gets "Use it", even after a
  // failed download.
  const download = view.download?.error ? 'Try again' : `Download brain · ${sizeGB} GB`;
  return (
    <div className="brain-setup is-centred">
      <ErrorLine>{problem}</ErrorLine>
      <ChooseButton model={model} onProblem={setRefusal}>
        {view.installed.includes(model) ? 'Use it' : download}
      </ChooseButton>
      {isPhoneDevice(view) && !problem && (
        <p className="brain-footnote">
          Free, and it downloads once. Best on Wi-Fi: keep Vorls open until it's done.
        </p>
      )}
    </div>
  );
}

/**
 * The full list. The owner's pick is kept apart from the brain in use: picking only changes what
 * the button below offers, and nothing is sent until that is pressed.
 */
function BrainChoices({ view, name }: SetupProps) {
  // Until the view is ready no brain counts as in use, even if the view names a model. The result
  // is undefined too for a model that isn't among the choices.
  const inUse = view.ready ? choiceOf(view, view.model) : undefined;
  // After a download that broke off, the way on is the first thing to see.
  const brokeOff = view.download?.error ? choiceOf(view, view.download.model) : undefined;
  // Read at mount only, so later polls don't move the owner's pick. The order is the broken-off
  // download, then the brain in use, then the recommended one.
  const [picked, setPicked] = useState((brokeOff ?? inUse)?.model ?? view.recommended);
  const [refusal, setRefusal] = useState<string | null>(null);

  // The pick may name a model that the list doesn't have; the first choice then stands in, which
  // needs a list that isn't empty.
  const choice = choiceOf(view, picked) ?? (view.choices[0] as BrainChoice);
  const { model, label, sizeGB, needsNewerOllama } = choice;
  const isInstalled = view.installed.includes(model);
  // Comparing objects works because choiceOf returns the very entries of view.choices. The error
  // of a broken-off download thus shows only beside the brain it belongs to, and goes when another
  // is picked.
  const failure = choice === brokeOff ? view.download?.error : null;

  // The order matters: a brain in use is normally installed as well, and would otherwise be
  // offered as "Use".
  function action(): string {
    if (choice === inUse) return `${label} is in use`;
    if (isInstalled) return `Use ${label}`;
    return failure ? 'Try again' : `Download ${label} · ${sizeGB} GB`;
  }

  // An installed brain keeps its button even if it is marked as needing a newer Ollama; the update
  // link stands in only where a download would be needed. The toast is for switches to an
  // installed brain, since a download makes itself seen by replacing this list with its progress.
  return (
    <div className="brain-setup">
      <div className="brain-choices" role="radiogroup" aria-label="Brains">
        {view.choices.map((each) => (
          <Choice
            key={each.model}
            name="brain"
            className="brain-choice"
            picked={each === choice}
            onPick={() => setPicked(each.model)}
          >
            <ChoiceWords view={view} choice={each} isInUse={each === inUse} />
          </Choice>
        ))}
      </div>
      <div className="brain-setup brain-action">
        <ErrorLine>{refusal ?? failure}</ErrorLine>
        {needsNewerOllama && !isInstalled ? (
          <OllamaLink>Update Ollama first</OllamaLink>
        ) : (
          <ChooseButton
            model={model}
            disabled={choice === inUse}
            onProblem={setRefusal}
            onChosen={() => isInstalled && toast(`${name} now thinks with ${label}`)}
          >
            {action()}
          </ChooseButton>
        )}
        <p className="brain-footnote">{choicesFootnote(view)}</p>
      </div>
    </div>
  );
}

function ChoiceWords({
  view,
  choice,
  isInUse,
}: {
  view: ManagedSetup;
  choice: BrainChoice;
  isInUse: boolean;
}) {
  // An installed brain shows "Downloaded" in place of its size, and "In use" goes before both.
  const size = view.installed.includes(choice.model) ? 'Downloaded' : `${choice.sizeGB} GB`;
  // The warnings about memory and the Ollama version inform but don't block the pick. The version
  // loses one trailing ".0", so "0.30.0" reads "0.30" and "0.30.1" stays whole.
  return (
    <>
      <span className="brain-choice-head">
        <strong>{choice.label}</strong>
        {choice.model === view.recommended && <span className="pill">Best fit</span>}
        <small>{isInUse ? 'In use' : size}</small>
      </span>
      <small>{choice.description}</small>
      {!choice.fits && (
        <small className="toned" data-tone="orange">
          Made for {choice.memoryGB} GB of memory. This {deviceWord(view)} has {view.computer.memoryGB} GB.
        </small>
      )}
      {choice.needsNewerOllama && (
        <small className="toned" data-tone="orange">
          Needs a newer Ollama ({choice.needsOllama?.replace(/\.0$/, '')} or later). Update it from{' '}
          {OLLAMA_SITE} first.
        </small>
      )}
    </>
  );
}

/**
 * The note about a slow Intel processor replaces the one on privacy and isn't added to it. The
 * platform has to be tested too, because appleSilicon is also false on a Windows computer.
 */
function choicesFootnote(view: ManagedSetup): string {
  if (view.computer.platform === 'darwin' && !view.computer.appleSilicon)
    return 'This Mac has an Intel processor, which runs AI models slowly, so Light will feel the quickest.';
  const note = `Free and private: it runs on this ${deviceWord(view)}, and nothing you say leaves it.`;
  return isPhoneDevice(view) ? `${note} Best downloaded on Wi-Fi.` : note;
}

/**
 * The status role lets a screen reader announce the wait without moving the focus.
 */
function Waiting({ children }: { children: string }) {
  return (
    <p className="brain-footnote" role="status">
      <Spinner label="Waiting" /> {children}
    </p>
  );
}
