import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { ToastHost, toast } from '../../ui/kit/actions/toast.tsx';
import { Sheet } from '../../ui/kit/sheets/sheet.tsx';

/** A page with a sheet that opens a second one, and a host for toasts that can be taken away. */
function Stage() {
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
    </>
  );
}

Object.assign(window, { toast });
createRoot(document.body.appendChild(document.createElement('div'))).render(<Stage />);
