// WhatsApp as a source of the inbox: the chat list's previews, so that nothing is marked as read.

import type { Clock } from '../../foundation/clock.ts';
import { sha256Hex } from '../../foundation/crypto.ts';
import type { InboxItem, InboxSource } from '../inbox/inbox-types.ts';
import { normalName, sameLetters } from './chat-text.ts';
import { MOST_LISTED, type WhatsAppService } from './whatsapp-service.ts';
import { type WhatsAppChatRow, WhatsAppError, type WhatsAppProblem } from './whatsapp-types.ts';

const WHATSAPP_SOURCE_ID = 'whatsapp';
const TYPING = /^(?:.{0,40}\sis\s)?(?:typing|recording(?: audio)?)\s*[….]*$/i;
const WEEKDAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];

/** In words for the owner, where the failure's own are for the brain. */
const POLL_PROBLEMS: Partial<Record<WhatsAppProblem, string>> = {
  not_signed_in: "WhatsApp isn't signed in. Sign in under Settings → WhatsApp.",
  sign_in_open: "A sign-in window is open. I'll look again once it's closed.",
  busy: "I was in the middle of something else in WhatsApp. I'll look again soon.",
  loading: "WhatsApp Web hadn't finished loading. I'll look again soon.",
  changed:
    "WhatsApp Web has changed, so I can't read the chats. Press Check under Settings → WhatsApp to see what's missing.",
  failed: "Something went wrong with WhatsApp Web. I'll look again soon.",
};

export function whatsappSource(service: WhatsAppService, vorlId: string, clock: Clock): InboxSource {
  return {
    id: WHATSAPP_SOURCE_ID,
    kind: 'whatsapp',
    label: 'WhatsApp',
    timeoutMs: 100_000,
    async poll(signal) {
      try {
        const chats = await service.unread(vorlId, { limit: MOST_LISTED, keepOpen: false, signal });
        // Anybody can call a group "Mum".
        const all = { all: true, limit: MOST_LISTED, keepOpen: false, signal };
        const recent = chats.length > 0 ? await service.unread(vorlId, all) : [];
        return whatsappInboxItems(chats, clock.now(), recent);
      } catch (error) {
        signal.throwIfAborted();
        const words = error instanceof WhatsAppError && POLL_PROBLEMS[error.problem];
        throw words ? new Error(words) : error;
      }
    },
    isShared: (name) => service.isShared(vorlId, name),
  };
}

/** Two chats can have the same name, and the same words in them: each is an item of its own. */
export function whatsappInboxItems(
  chats: WhatsAppChatRow[],
  now: Date,
  recent: WhatsAppChatRow[] = chats,
): InboxItem[] {
  const isShared = ({ name }: WhatsAppChatRow) =>
    recent.filter((other) => sameLetters(other.name, name)).length > 1;
  const items = chats.flatMap((chat) => {
    const item = whatsappInboxItem(chat, now);
    return item ? { ...item, from: isShared(chat) ? `${item.from} (one of several chats)` : item.from } : [];
  });
  return [...Map.groupBy(items, ({ itemId }) => itemId).values()].flatMap((same) =>
    same.map((item, at) => ({ ...item, itemId: at === 0 ? item.itemId : `${item.itemId} ${at}` })),
  );
}

/** One where more was written, or the same on another day, is a new item. Null while it only shows that someone types. */
function whatsappInboxItem({ name, preview, time, unread }: WhatsAppChatRow, now: Date): InboxItem | null {
  if (!name || TYPING.test(preview)) return null;
  const receivedAt = receivedAtOf(time, now);
  const number = /^\+?[\d\s().\u2010-\u2015-]{6,24}$/.test(name) ? name.replace(/[^\d+]/g, '') : '';
  return {
    sourceId: WHATSAPP_SOURCE_ID,
    itemId: `wa:${sha256Hex(`${normalName(name)}\n${unread}\n${preview}\n${receivedAt.toDateString()}`).slice(0, 24)}`,
    from: name,
    ...(/^\+?\d{6,15}$/.test(number) && { fromAddress: number }),
    snippet: preview,
    receivedAt: receivedAt.toISOString(),
    unread: true,
    threadKey: `whatsapp:${normalName(name)}`,
  };
}

/** What the list's "14:05", "Yesterday", "Tue" or "13/02/2024" means on this computer's clock. Never after now. */
export function receivedAtOf(written: string, now: Date): Date {
  const text = written.trim().toLowerCase();
  const daysAgo = (days: number, hour = 12, minute = 0) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() - days, hour, minute);

  const [, hours, minutes, half] = /^(\d\d?)[:.](\d\d)\s*(?:([ap])\.?m\.?)?$/.exec(text) ?? [];
  if (hours) {
    const hour = half && Number(hours) <= 12 ? (Number(hours) % 12) + (half === 'p' ? 12 : 0) : Number(hours);
    const today = daysAgo(0, hour, Number(minutes));
    return hour <= 23 && Number(minutes) <= 59 && today < now ? today : now;
  }
  if (text === 'yesterday') return daysAgo(1);

  const weekday = WEEKDAYS.findIndex((day) => text === day || text === day.slice(0, 3));
  if (weekday >= 0) return daysAgo((now.getDay() - weekday + 7) % 7 || 7);

  const [, first, second, third] = /^(\d{1,4})[/.-](\d\d?)[/.-](\d{1,4})$/.exec(text) ?? [];
  if (!first) return now;
  const [a, b, c] = [Number(first), Number(second), Number(third)];
  const readings = first.length === 4 ? [noonOf(a, b, c)] : [noonOf(c, a, b), noonOf(c, b, a)];
  return readings.find((noon) => noon && noon <= now) ?? daysAgo(8);
}

/** Null when there is no such day. */
function noonOf(year: number, month: number, day: number): Date | null {
  const noon = new Date(year < 100 ? 2000 + year : year, month - 1, day, 12);
  return noon.getMonth() === month - 1 && noon.getDate() === day ? noon : null;
}
