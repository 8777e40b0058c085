import { toast } from '../actions/toast.tsx';

/** Copies a text and tells the owner how that went. */
export async function copyAndTell(text: string, told = 'Copied'): Promise<void> {
  toast((await copyToClipboard(text)) ? told : "Couldn't copy that");
}

/** Answers whether it worked. */
export async function copyToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copySelected(text);
  }
}

/** For pages that another computer opened over plain HTTP: they have no clipboard of their own. */
function copySelected(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; top: 0; left: 0; opacity: 0';
  const focused = document.activeElement;
  document.body.append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  field.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return isCopied;
}

/** Saves a text as a file, where the browser keeps what it downloads. */
export function downloadText(name: string, text: string, type = 'text/markdown;charset=utf-8'): void {
  const address = URL.createObjectURL(new Blob([text], { type }));
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
  // The browser may still be reading it.
  setTimeout(() => URL.revokeObjectURL(address), 10_000);
}
