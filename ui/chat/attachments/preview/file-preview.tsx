/*
 * Loads a file's contents and shows them in the viewer dialog, as tables or as text. The kind of
 * file decides the route: workbooks are turned into sheets by the server, while the other kinds
 * are fetched raw and decoded in the page. Delimited text is then parsed into a single sheet, so
 * it shares the table view with workbooks. Each failure is thrown and shown as a note in the
 * dialog.
 */
import { decodeText } from '../../../../core/foundation/text/decode-text.ts';
import type { AttachmentRef } from '../../../../core/foundation/vocabulary/message-data.ts';
import type { WorkbookPreview } from '../../../../core/foundation/vocabulary/sheets.ts';
import { request } from '../../../client/request.ts';
import { transport } from '../../../client/transport.ts';
import { useAnswer } from '../../../client/use-answer.ts';
import { errorText, Refusal } from '../../../kit/actions/refusal.ts';
import { LightMarkdown } from '../../../markdown/light-markdown.tsx';
import { attachmentUrl } from '../addresses.ts';
import { parseDelimitedText } from './delimited-text.ts';
import { previewKind } from './preview-kind.ts';
import { SheetView } from './sheet-view.tsx';
import { Viewer } from './viewer.tsx';
import './file-preview.css';

const UNREADABLE = "I couldn't open that file.";

type Preview = WorkbookPreview | { text: string; isMarkdown: boolean };

/** Shows a table or a text without downloading it. */
export function FilePreview({ file, onClose }: { file: AttachmentRef; onClose(): void }) {
  const { answer, problem } = useAnswer(() => loadPreview(file), file.id);
  return (
    <Viewer file={file} label={`Preview of ${file.name}`} className="file-preview" onClose={onClose}>
      {answer && <PreviewBody preview={answer} />}
      {!answer && (
        <p className="preview-note" role={problem ? 'alert' : 'status'}>
          {problem ? errorText(problem, UNREADABLE) : 'Opening…'}
        </p>
      )}
    </Viewer>
  );
}

function PreviewBody({ preview }: { preview: Preview }) {
  // Only the workbook shape has a sheets key, so this test also narrows the type to the text shape
  // below.
  if ('sheets' in preview) return <SheetView sheets={preview.sheets} />;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard too
    <div className="preview-text" tabIndex={0}>
      {preview.isMarkdown ? <LightMarkdown text={preview.text} /> : <pre>{preview.text}</pre>}
    </div>
  );
}

async function loadPreview(file: AttachmentRef): Promise<Preview> {
  const kind = previewKind(file);
  if (!kind) throw new Refusal('This kind of file can only be downloaded.');
  if (kind === 'sheet') return request('GET /api/attachments/:id/preview', { id: file.id });
  const response = await transport().fetch(attachmentUrl(file.id), { method: 'GET' });
  // A failed response and bytes that decodeText gives up on both become null, and so end in the
  // same refusal. An empty file's text is no null and is still shown.
  const text = response.ok ? decodeText(new Uint8Array(await response.arrayBuffer())) : null;
  if (text === null) throw new Refusal(UNREADABLE);
  // The parser gets the file name because a .tsv ending forces tabs and the name without its
  // ending titles the sheet.
  return kind === 'csv'
    ? { sheets: [parseDelimitedText(text, file.name)] }
    : { text, isMarkdown: kind === 'markdown' };
}
