/*
 * Lets the owner try out a look and a name as a draft, which is gone when the sheet closes without
 * saving. Save sends both in one patch.
 */
import { useState } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { AvatarDesigner } from '../../designer/avatar-designer.tsx';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import type { Patch } from '../use-patch.ts';

interface AppearanceDialogProps {
  vorl: Vorl;
  patch: Patch;
  onClose(): void;
}

/** A new look and name, which are kept only by "Save". */
export function AppearanceDialog({ vorl, patch, onClose }: AppearanceDialogProps) {
  const [look, setLook] = useState(vorl.look);
  const [name, setName] = useState(vorl.name);
  // The designer sets this through onTrying, and Save is disabled for as long as it is true.
  const [isTrying, setTrying] = useState(false);

  async function save(): Promise<void> {
    // A name of only spaces falls back to the present one. If the patch fails, the sheet stays
    // open with the draft.
    if (await patch({ look, name: name.trim() || vorl.name }, 'Looking good!')) onClose();
  }

  return (
    <Sheet
      title="Appearance"
      onClose={onClose}
      action={
        <button type="button" className="button is-main is-small" disabled={isTrying} onClick={save}>
          Save
        </button>
      }
    >
      <AvatarDesigner
        compact
        look={look}
        onChange={setLook}
        name={name}
        onName={setName}
        onTrying={setTrying}
      />
    </Sheet>
  );
}
