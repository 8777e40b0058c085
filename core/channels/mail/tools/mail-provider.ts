import type { ToolProvider } from '../../../tools/tool.ts';
import type { CardWriter } from '../mail-cards.ts';
import type { MailService } from '../mail-service.ts';
import { IN_CHATS_AND_PROJECTS } from './mail-tool.ts';
import { readingTools, tidyingTools } from './mailbox-tools.ts';
import { replyTool, sendTool } from './sending-tools.ts';
import { waitingTools } from './waiting-tools.ts';

/** No tools without an account; with web mail alone, only those that read no mail. */
export function mailProvider(mail: MailService, cards: CardWriter): ToolProvider {
  const withoutReading = [sendTool(mail), ...waitingTools(mail, cards)];
  const all = [...readingTools(mail), ...tidyingTools(mail), replyTool(mail), ...withoutReading];
  return {
    sessions: IN_CHATS_AND_PROJECTS,
    toolsFor: async (vorlId) => {
      if (!mail.has(vorlId)) return [];
      return mail.canRead(vorlId) ? all : withoutReading;
    },
  };
}
