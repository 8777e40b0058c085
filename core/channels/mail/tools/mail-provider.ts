/*
 * Decides which mail tools a vorl gets: none without an account, sending and waiting tools when
 * its mail can't be read, and the reading, tidying and reply tools on top when it can. The tool
 * modules are imported on the first call that finds an account, and both lists are built once and
 * kept for later calls.
 */
import type { ToolProvider } from '../../../tools/tool.ts';
import type { CardWriter } from '../mail-cards.ts';
import type { MailService } from '../mail-service.ts';

/** With web mail alone, only the tools that read no mail. Without an account there are none, and none is loaded. */
export function mailProvider(mail: MailService, cards: CardWriter): ToolProvider {
  let loaded: ReturnType<typeof loadTools> | undefined;
  return {
    sessions: ['conversation', 'task'],
    async toolsFor(vorlId) {
      if (!mail.accounts.has(vorlId)) return [];
      // The promise is stored before it is awaited, so two calls that come at the same time share
      // one import.
      loaded ??= loadTools(mail, cards);
      const { withReading, withoutReading } = await loaded;
      return mail.accounts.canRead(vorlId) ? withReading : withoutReading;
    },
  };
}

async function loadTools(mail: MailService, cards: CardWriter) {
  const { readingTools, tidyingTools } = await import('./mailbox-tools.ts');
  const { replyTool, sendTool } = await import('./sending-tools.ts');
  const { waitingTools } = await import('./waiting-tools.ts');
  const withoutReading = [sendTool(mail), ...waitingTools(mail, cards)];
  const withReading = [...readingTools(mail), ...tidyingTools(mail), replyTool(mail), ...withoutReading];
  return { withReading, withoutReading };
}
