/*
 * Lists a vorl's tasks on a page with a switch between those in progress and those that are over.
 * The switch is local state, and the list is filtered anew from the given tasks on each render, so
 * a task that ends moves to the other side by itself. An empty list shows a message that fits the
 * chosen side.
 */
import { useState } from 'react';
import { Avatar } from '../../avatar/avatar.tsx';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { Page } from '../../kit/pages/page.tsx';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { TaskRow } from './task-row.tsx';
import { isOpenTask } from './task-state.ts';

type Shown = 'active' | 'history';

/** Everything that a vorl works on, and what it did. */
export function ActivityPage({ state: { vorl, tasks } }: { state: LiveVorl }) {
  const [shown, setShown] = useState<Shown>('active');
  // Comparing two booleans serves both sides: with "active" chosen, tasks that are open pass; with
  // "history" it is those that aren't, as false equals false.
  const listed = tasks.filter((task) => isOpenTask(task) === (shown === 'active'));
  return (
    <Page
      title="Activity"
      subtitle={`Everything ${vorl.name} is working on, and everything it did.`}
      actions={
        <Segmented<Shown>
          label="Show"
          value={shown}
          options={[
            { value: 'active', label: 'In progress' },
            { value: 'history', label: 'History' },
          ]}
          onChange={setShown}
        />
      }
    >
      {listed.length > 0 && (
        <div className="group">
          {listed.map((task) => (
            <TaskRow key={task.id} task={task} />
          ))}
        </div>
      )}
      {listed.length === 0 && shown === 'active' && (
        <EmptyState art={<Avatar look={vorl.look} size={96} title="" />} title="Nothing in progress">
          Ask {vorl.name} to take something on, and it'll show up here.
        </EmptyState>
      )}
      {listed.length === 0 && shown === 'history' && (
        <EmptyState art={<Avatar look={vorl.look} mood="happy" size={96} title="" />} title="No history yet">
          Finished projects will collect here.
        </EmptyState>
      )}
    </Page>
  );
}
