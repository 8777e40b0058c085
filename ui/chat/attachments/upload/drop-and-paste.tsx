import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import { ATTACHMENT_LIMITS } from '../../../../core/foundation/vocabulary/message-data.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { Icon } from '../../../kit/icon.tsx';
import { LARGEST_FILE_MB } from './upload-queue.ts';

interface DropAndPasteProps {
  /** Takes pastes; the whole chat around it takes drops. */
  field: RefObject<HTMLElement | null>;
  /** Who the files would go to. */
  name: string;
  onFiles(files: File[]): void;
}

/** While it stands, files can be dropped on the chat and pasted into its field. */
export function DropAndPaste({ field, name, onFiles }: DropAndPasteProps) {
  /** How many of the chat's elements a drag has entered and not left. */
  const [depth, setDepth] = useState(0);
  const take = useEffectEvent(onFiles);

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const chat = field.current?.closest<HTMLElement>('.chat');
    const on = (type: 'dragenter' | 'dragover' | 'dragleave' | 'drop', act: (data: DataTransfer) => void) => {
      const listener = (event: DragEvent) => {
        if (!event.dataTransfer?.types.includes('Files')) return;
        event.preventDefault();
        act(event.dataTransfer);
      };
      chat?.addEventListener(type, listener, { signal });
    };
    on('dragenter', () => setDepth((entered) => entered + 1));
    on('dragleave', () => setDepth((entered) => Math.max(0, entered - 1)));
    on('dragover', (data) => {
      data.dropEffect = 'copy';
    });
    on('drop', (data) => {
      setDepth(0);
      if ([...data.items].some(isFolder))
        toast("Folders can't be sent. Put what you want in a zip file first.");
      take(filesIn(data));
    });

    const onPaste = (event: ClipboardEvent) => {
      const files = event.clipboardData ? pastedFiles(event.clipboardData) : [];
      if (files.length === 0) return;
      event.preventDefault();
      take(files);
    };
    field.current?.addEventListener('paste', onPaste, { signal });
    return () => listening.abort();
  }, [field]);

  const chat = depth > 0 && field.current?.closest('.chat');
  if (!chat) return null;
  return createPortal(
    <div className="drop-cover">
      <Icon name="paperclip" size={36} />
      <strong>Drop files to send them to {name}</strong>
      <small>
        Up to {ATTACHMENT_LIMITS.perMessage} files, {LARGEST_FILE_MB} MB each
      </small>
    </div>,
    chat,
  );
}

/** Copied text often comes with a picture of itself, and stays text; a copied file's text is its name. */
function pastedFiles(data: DataTransfer): File[] {
  const files = filesIn(data);
  const text = data.getData('text/plain').trim();
  return !text || files.some(({ name }) => name === text) ? files : [];
}

function filesIn({ items }: DataTransfer): File[] {
  return [...items].flatMap((item) => (!isFolder(item) && item.getAsFile()) || []);
}

function isFolder(item: DataTransferItem): boolean {
  return item.webkitGetAsEntry()?.isDirectory === true;
}
