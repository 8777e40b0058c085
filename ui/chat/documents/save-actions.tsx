/*
 * Offers the ways to take a document out of the app, chosen by device. Copying, sharing and
 * downloading all use the text of `documentMarkdown`, so they carry the same content, while the
 * PDF is printed from the page itself. Phones get sharing, if the browser has it, in place of
 * download and PDF.
 */
import type { DocumentView } from '../../../api/views.ts';
import { withoutStreams } from '../../client/events/event-stream.ts';
import { copyAndTell, downloadText } from '../../kit/device/clipboard.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { Icon, type IconName } from '../../kit/icon.tsx';
import { documentFileName, documentMarkdown } from './document-text.ts';

/** What the owner can take a document away with. */
export function SaveActions({ document }: { document: DocumentView }) {
  const { title } = document;
  return (
    <fieldset className="save-actions" aria-label="Save this document">
      <SaveAction name="Copy text" icon="copy" onPress={() => copyAndTell(documentMarkdown(document))} />
      {isPhone() ? (
        'share' in navigator && <SaveAction name="Share" icon="external" onPress={() => share(document)} />
      ) : (
        <>
          <SaveAction
            name="Download as Markdown"
            icon="download"
            onPress={() => downloadText(documentFileName(title), documentMarkdown(document))}
          />
          <button
            type="button"
            className="button is-main is-small"
            aria-label="Save as PDF"
            onClick={() => print(title)}
          >
            <span className="is-wordy">Save as</span> PDF
          </button>
        </>
      )}
    </fieldset>
  );
}

function SaveAction({ name, icon, onPress }: { name: string; icon: IconName; onPress(): void }) {
  return (
    <button type="button" className="icon-button" aria-label={name} title={name} onClick={onPress}>
      <Icon name={icon} />
    </button>
  );
}

/**
 * Called only where `navigator.share` exists, and straight from the press, because browsers refuse
 * to share without a user's gesture.
 */
function share(document: DocumentView): void {
  // It fails when the owner thinks better of it.
  navigator.share({ title: document.title, text: documentMarkdown(document) }).catch(() => undefined);
}

/** The browser names the PDF after the page. */
function print(title: string): void {
  // `document` is the browser's page here. In `SaveActions` and `share` a parameter of that name
  // hides it.
  const page = document.title;
  document.title = title;
  try {
    withoutStreams(() => window.print());
  } finally {
    // In `finally`, so the page gets its own title back even if printing throws.
    document.title = page;
  }
}
