import { linkToShow } from '../../client/request.ts';
import { transport } from '../../client/transport.ts';
import { isPhone } from '../../kit/device/platform.ts';

/** Ask it at use: the phone marks the page and sets its transport while it starts. */
export const filesOnThisDevice = (): boolean => !isPhone() && transport().pictures === true;

/** Where an attachment's bytes are, for pictures, players and links. */
export function attachmentUrl(id: string, { download = false } = {}): string {
  return linkToShow('GET /api/attachments/:id', { id, download: download ? 1 : undefined });
}

/** The pictures that every browser shows, and that can't run anything. */
export const isPicture = (type: string): boolean => /^image\/(?:png|jpeg|gif|webp|avif)$/.test(type);
