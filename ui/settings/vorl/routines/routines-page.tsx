/*
 * Shows a vorl's routines with their next runs, lets the owner pause, read, delete and add them,
 * and places the triggers below. RoutinesPage loads the list and works out whether this is a phone
 * without a computer; if so, it shows a warning and hides the button for new routines. The list
 * object from useVorlList goes whole to Routines, whose switches and deletions run through it, so
 * the rows are read again after each one. The dialog adds routines outside that object, which is
 * why closing it asks for a refresh.
 */
import { useState } from 'react';
import { ALARM } from '../../../../core/foundation/vocabulary/alarm.ts';
import type { Routine } from '../../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../../avatar/avatar.tsx';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { syncApi } from '../../../client/requests/sync.ts';
import { routinesApi } from '../../../client/requests/vorl-lists.ts';
import { useAnswer } from '../../../client/use-answer.ts';
import { Switch } from '../../../kit/controls/switch.tsx';
import { isPhone } from '../../../kit/device/platform.ts';
import { Icon } from '../../../kit/icon.tsx';
import { Page } from '../../../kit/pages/page.tsx';
import { RemovableRow } from '../../../kit/rows/removable-row.tsx';
import { LinkRow, NoteRow } from '../../../kit/rows/rows.tsx';
import { Section } from '../../../kit/rows/section.tsx';
import { Sheet } from '../../../kit/sheets/sheet.tsx';
import { EmptyState } from '../../../kit/states/empty-state.tsx';
import { WhenLoaded } from '../../../kit/states/when-loaded.tsx';
import { scheduleLabel } from '../../../kit/words/schedule-words.ts';
import { deviceTimeZone, ownerTimeZone, timeUntil, zoneCityName } from '../../../kit/words/times.ts';
import { useVorlList, type VorlList } from '../use-vorl-list.ts';
import { NewRoutineDialog } from './new-routine-dialog.tsx';
import { TriggersOnComputer, TriggersSection } from './triggers.tsx';

/** What a vorl does on a schedule, and when another app calls. */
export function RoutinesPage({ state }: { state: LiveVorl }) {
  const { vorl } = state;
  const routines = useVorlList(state, routinesApi.list);
  // A computer asks nothing and keeps null here, and a phone has null until its answer comes. In
  // both cases isAlone is false, so the warning appears only once the status is known. A phone
  // then counts as alone unless its role is phone and it is paired.
  const { answer: sync } = useAnswer(async () => (isPhone() ? syncApi.status() : null), null);
  // A phone runs none itself: its computer does.
  const isAlone = sync !== null && !(sync.role === 'phone' && sync.paired);
  const [isAdding, setIsAdding] = useState(false);

  return (
    <Page
      title="Routines"
      subtitle={`Things ${vorl.name} does on a schedule, or when something happens.`}
      actions={
        !isAlone && (
          <button type="button" className="button is-main" onClick={() => setIsAdding(true)}>
            <Icon name="plus" size={18} /> New routine
          </button>
        )
      }
    >
      <WhenLoaded {...routines} trouble="Couldn't load the routines">
        {isAlone && <NoComputer />}
        {routines.items.length > 0 && <Routines {...routines} />}
        {routines.items.length === 0 && !isAlone && (
          <EmptyState art={<Avatar look={vorl.look} size={96} title="" />} title="No routines yet">
            Try “Every weekday at 9, summarize my calendar and anything urgent in my inbox.” You can also just
            ask {vorl.name} in chat.
          </EmptyState>
        )}
        {isPhone() ? <TriggersOnComputer /> : <TriggersSection state={state} />}
      </WhenLoaded>
      {isAdding && (
        <NewRoutineDialog
          vorlId={vorl.id}
          onClose={() => {
            // The dialog doesn't tell whether it added something, so the list is read again on
            // every close.
            setIsAdding(false);
            routines.refresh();
          }}
        />
      )}
    </Page>
  );
}

function NoComputer() {
  return (
    <Section>
      <NoteRow>
        Routines run on your computer. While this phone isn't connected to one, none will run.
      </NoteRow>
      <LinkRow href="#/connect" icon="qr" tint="blue" title="Bring my vorls from my computer" />
    </Section>
  );
}

function Routines({ items, change, save }: VorlList<Routine>) {
  const zone = ownerTimeZone();
  // Keeps the routine as it was when its row was opened; null means that no sheet is open.
  const [shown, setShown] = useState<Routine | null>(null);
  // Each entry is either a sentence or false, and the false ones are dropped before the rest are
  // joined into one note. The first sentence needs an active cron routine without a next run; a
  // paused one, or one that runs once, doesn't bring it up.
  const notes = [
    items.some((each) => each.status === 'active' && each.schedule.kind === 'cron' && !each.nextRunAt) &&
      'Those without a next time run on your other computer, since this one is signed out of your account. Switch one off and on again to run it here.',
    isPhone() && 'Your computer runs these. It hears what you change here once this phone is on its Wi-Fi.',
    zone !== deviceTimeZone() &&
      `Times are in ${zoneCityName(zone)} time, where your routines run. If you have moved, change that in the settings under “Where you are”.`,
  ];
  // A completed routine gets no switch, since the switch knows only active and paused. The alarm
  // marker is taken out of the instructions for reading alone; the stored text keeps it.
  return (
    <Section note={notes.filter(Boolean).join(' ')}>
      {items.map((routine) => (
        <RemovableRow
          key={routine.id}
          icon="clock"
          tint={routine.status === 'active' ? 'orange' : 'gray'}
          title={routine.title}
          detail={whenText(routine)}
          onOpen={() => setShown(routine)}
          question={{
            title: `Delete ${routine.title}?`,
            confirm: 'Delete',
            // Uses save and not change: the promise goes back to the row's question, which can
            // then wait for it and learn of a refusal.
            onConfirm: () => save(() => routinesApi.remove(routine)),
          }}
        >
          {routine.status !== 'completed' && (
            <Switch
              label={`${routine.title} active`}
              checked={routine.status === 'active'}
              onChange={(on) => change(() => routinesApi.setStatus(routine, on ? 'active' : 'paused'))}
            />
          )}
        </RemovableRow>
      ))}
      {shown && (
        <Sheet title={shown.title} onClose={() => setShown(null)}>
          <p className="routine-words">{shown.instructions.replace(ALARM, '')}</p>
        </Sheet>
      )}
    </Section>
  );
}

/**
 * Completed is looked at first, so a finished routine reads as done even if it still has a next
 * run. An active one with a next run adds the time until then, and a paused one shows its schedule
 * alone.
 */
function whenText({ schedule, status, nextRunAt }: Routine): string {
  const when = scheduleLabel(schedule);
  if (status === 'completed') return `${when} · done`;
  return status === 'active' && nextRunAt ? `${when} · next ${timeUntil(nextRunAt)}` : when;
}
