/*
 * Reads, checks and changes the WhatsApp side of one vorl, with a typed request for each step that
 * goes back to the caller as it is.
 */
import { request } from '../request.ts';

export const whatsappApi = {
  view: (vorlId: string) => request('GET /api/vorls/:id/whatsapp', { id: vorlId }),
  setEnabled: (vorlId: string, enabled: boolean, acknowledged: boolean) =>
    request('PUT /api/vorls/:id/whatsapp', { id: vorlId }, { enabled, acknowledged }),
  check: (vorlId: string) => request('POST /api/vorls/:id/whatsapp/check', { id: vorlId }),
  setMuted: (vorlId: string, chats: string[]) =>
    request('PUT /api/vorls/:id/whatsapp/muted', { id: vorlId }, { chats }),
};
