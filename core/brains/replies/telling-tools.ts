// Which tools show that something was really done, whatever a reply says of it.

import type { ToolName } from '../../tools/tool-names.ts';

const tools = (...names: ToolName[]): ReadonlySet<string> => new Set(names);

/** A call of one of these really starts something, and so backs a promise. */
export const STARTED_WORK_TOOLS = tools(
  'start_task',
  'create_routine',
  'update_routine',
  'set_alarm',
  'mail_send',
  'mail_reply',
  'mail_watch',
);

export const SENDING_TOOLS = tools('mail_send', 'mail_reply', 'whatsapp_send', 'share_file');

/** What one of these set up rings or speaks up by itself. */
export const ALARM_TOOLS = tools('set_alarm', 'create_routine', 'update_routine');

/** These change what is Kelvo's own, or give the owner something. */
export const CHANGING_TOOLS = tools(
  'set_alarm',
  'create_routine',
  'update_routine',
  'cancel_task',
  'contact_vorl',
  'forget',
  'mail_watch',
  'mail_unwatch',
  'send_file',
  'send_voice_note',
  'update_profile',
);

/** Before one of these a vorl that has said nothing yet tells the owner that it is checking. */
export const LOOKUP_TOOLS = tools(
  'search_web',
  'read_page',
  'fetch_url',
  'find_products',
  'show_products',
  'find_images',
  'mail_search',
  'mail_read',
  'whatsapp_unread',
  'whatsapp_read_chat',
  'files_find',
  'files_read',
);

/** Their answers are where the prices in a reply may come from. */
export const WEB_SOURCE_TOOLS = tools(
  'search_web',
  'read_page',
  'fetch_url',
  'find_products',
  'show_products',
);
