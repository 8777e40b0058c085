/*
 * Shows the result of a page check as a foldable row: a summary of what is missing, then each part
 * that was looked at, and the page outline if there is one.
 */
import type { SelfCheckReport } from '../../../api/routes/whatsapp.ts';

/** What a check found of all that the vorl needs on WhatsApp's page. */
export function SelfCheck({ report: { entries, missing, outline } }: { report: SelfCheckReport }) {
  // True only if the chat panel is listed but wasn't checked; a report that doesn't list it brings
  // no note.
  const skippedChat = entries.some(({ element, checked }) => element === 'chatPanel' && !checked);
  // Unchecked entries are left out of the list, since "not found" would be untrue of something
  // nobody looked for.
  return (
    <details className="row whatsapp-details">
      <summary data-tone={missing.length > 0 ? 'orange' : 'muted'}>
        {missing.length > 0
          ? `WhatsApp may have changed its page: ${missing.join(', ')} couldn't be found.`
          : 'Everything it looks for on the page is there.'}
      </summary>
      <ul>
        {entries
          .filter(({ checked }) => checked)
          .map(({ element, what, used }) => (
            <li key={element}>
              {what}
              <span className="toned" data-tone={used ? 'green' : 'red'}>
                {used ? 'found' : 'not found'}
              </span>
            </li>
          ))}
      </ul>
      {skippedChat && (
        <p className="row-value">
          What needs an open chat wasn't looked at: opening one tells the sender you've read their messages.
        </p>
      )}
      {outline && outline.lines.length > 0 && (
        <details>
          <summary>What's around the search box</summary>
          <pre>{[`Window ${outline.viewport}`, ...outline.lines].join('\n')}</pre>
        </details>
      )}
    </details>
  );
}
