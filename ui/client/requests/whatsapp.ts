import type { WhatsAppCheck, WhatsAppView } from '../../../api/routes/whatsapp.ts';
import { path, request } from '../request.ts';

export const whatsappApi = {
  view: (vorlId: string) => request<WhatsAppView>('GET', path`/api/vorls/${vorlId}/whatsapp`),
  setEnabled: (vorlId: string, enabled: boolean, acknowledged: boolean) =>
    request<WhatsAppView>('PUT', path`/api/vorls/${vorlId}/whatsapp`, { enabled, acknowledged }),
  check: (vorlId: string) => request<WhatsAppCheck>('POST', path`/api/vorls/${vorlId}/whatsapp/check`),
  setMuted: (vorlId: string, chats: string[]) =>
    request<WhatsAppView>('PUT', path`/api/vorls/${vorlId}/whatsapp/muted`, { chats }),
};
