/*
 * Puts sheets, toasts, removable rows and a busy button on one page, with just enough state for
 * the kit's tests to work them. Stage holds the sheets and the toast host, while Fruit and Errands
 * keep their own state. It is bundled into a page that has no markup of its own, so it makes its
 * own root element at the end.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { Refusal } from '../../ui/kit/actions/refusal.ts';
import { ToastHost, toast } from '../../ui/kit/actions/toast.tsx';
import { useAction } from '../../ui/kit/actions/use-action.ts';
import { RemovableRow } from '../../ui/kit/rows/removable-row.tsx';
import { Sheet } from '../../ui/kit/sheets/sheet.tsx';

/** A page with a sheet that opens a second one, and a host for toasts that can be taken away. */
function Stage() {
  // Counts the open sheets: 0 is none, 1 the first, 2 both. Closing the second goes back to 1, so
  // the first stays mounted.
  const [open, setOpen] = useState(0);
  const [hosted, setHosted] = useState(true);
  return (
    <>
      <button type="button" onClick={() => setOpen(1)}>
        Open
      </button>
      <button type="button" onClick={() => setHosted(!hosted)}>
        Host
      </button>
      {open > 0 && (
        <Sheet title="First" onClose={() => setOpen(0)}>
          <input aria-label="Answer" />
          <button type="button" onClick={() => setOpen(2)}>
            More
          </button>
        </Sheet>
      )}
      {open > 1 && (
        <Sheet title="Second" onClose={() => setOpen(1)}>
          Words
        </Sheet>
      )}
      {hosted && <ToastHost />}
      <Fruit />
      <Errands />
    </>
  );
}

/** Two rows to remove, of which one is refused. */
function Fruit() {
  const [fruit, setFruit] = useState(['Apple', 'Pear']);
  async function remove(name: string): Promise<void> {
    // Thrown before the list changes, so the row is still there after the refusal.
    if (name === 'Pear') throw new Refusal('The pear stays.');
    setFruit(fruit.filter((other) => other !== name));
  }
  return fruit.map((name) => (
    <RemovableRow
      key={name}
      title={name}
      question={{ title: `Remove ${name}?`, confirm: 'Remove', onConfirm: () => remove(name) }}
    />
  ));
}

/** A button that is disabled for a second, and a sheet whose opener goes. */
function Errands() {
  const { busy, run } = useAction();
  const [isAsking, setIsAsking] = useState(false);
  // Stays busy until the page's timer fires, which the tests bring about by moving their clock on
  // 1000 ms.
  const sync = () => run(() => new Promise((resolve) => setTimeout(resolve, 1000)));
  // The tab index lets a script focus the section without making it a stop for Tab. The sheet
  // replaces the Join button, so the button that comes back on closing is a new element.
  return (
    <section aria-label="Errands" tabIndex={-1}>
      <button type="button" disabled={busy} onClick={sync}>
        Sync
      </button>
      {isAsking ? (
        <Sheet title="Joined" onClose={() => setIsAsking(false)}>
          Welcome
        </Sheet>
      ) : (
        <button type="button" onClick={() => setIsAsking(true)}>
          Join
        </button>
      )}
    </section>
  );
}

// A module's names cannot be reached from outside, and the tests call this one by name in the
// page.
Object.assign(window, { toast });
createRoot(document.body.appendChild(document.createElement('div'))).render(<Stage />);
