// What each route answers. The routes are checked against it, and so is the page that asks them.

import type { Context } from 'hono';
import type { JSONParsed } from 'hono/utils/types';
import type { AppView } from '../core/apps/plugin-manager.ts';
import type { InboxView } from '../core/channels/inbox/inbox-views.ts';
import type { Decided } from '../core/channels/inbox/owner-choices.ts';
import type { MailAccountView } from '../core/channels/mail/mail-accounts.ts';
import type { MailPreset } from '../core/channels/mail/presets.ts';
import type { WhatsAppCheck, WhatsAppView } from '../core/channels/whatsapp/whatsapp-types.ts';
import type { AccountStatus } from '../core/devices/account/account-service.ts';
import type { FamilyLink, FamilyView } from '../core/devices/family/links/link-view.ts';
import type { Moved } from '../core/devices/sync/changes.ts';
import type { Pairing } from '../core/devices/sync/host.ts';
import type { SecretMeta } from '../core/foundation/storage/vault.ts';
import type { FamilyLimits } from '../core/foundation/vocabulary/family.ts';
import type { AttachmentRef } from '../core/foundation/vocabulary/message-data.ts';
import type { PlayView, RelationshipView, ShopView } from '../core/foundation/vocabulary/play.ts';
import type {
  Activity,
  Approval,
  DocumentItem,
  Feedback,
  FolderGrant,
  Message,
  Note,
  Owner,
  Routine,
  Rule,
  Task,
  Trigger,
  Vorl,
} from '../core/foundation/vocabulary/records.ts';
import type { WorkbookPreview } from '../core/foundation/vocabulary/sheets.ts';
import type { BudgetView } from '../core/models/router.ts';
import type { GroupSummary } from '../core/runtime/groups/group-summary.ts';
import type { Forgotten, LearnedView } from '../core/runtime/learning/learning.ts';
import type {
  OpenedWindow,
  SignedOut,
  WebsiteAccountsView,
} from '../core/web/browser/sign-in/website-accounts.ts';
import type { CloudView, SetupView, StatusView, VorlsSettingsView, WebSettingsView } from './brain-views.ts';
import type {
  CallView,
  ChatSummary,
  DevicesView,
  DocumentView,
  FileInfoView,
  FoldersView,
  HealthView,
  PollView,
  RefreshedFamilyView,
  SlackView,
  StateView,
  SyncView,
  TaskView,
  VorlView,
} from './views.ts';

/** Only a new account's has a recovery key. */
export type AccountAnswer = AccountStatus & { recoveryKey?: string };

/** The work is done, and there is nothing more to say. */
interface Done {
  /**
   * The literal `true`, not `boolean`, so an answer whose `ok` might be false doesn't fit this
   * type, and a failure has to leave as a `Refused` or as a thrown error. `DELETE
   * /api/vorls/:id/mail/accounts/:aid` can answer false, which is why it spells out `{ ok: boolean
   * }` instead. A route with one more thing to tell adds it by intersection, as `POST
   * /hooks/:triggerId` does with its `taskId`.
   */
  ok: true;
}

/**
 * `Response` stands for what isn't JSON, such as a file or a stream; `null` for an empty answer; `unknown` for one that only
 * scripts read.
 */
export interface Answers {
  'GET /api/health': HealthView;
  'GET /api/account': AccountStatus;
  'POST /api/account/signup': AccountAnswer;
  'POST /api/account/signin': AccountAnswer;
  'POST /api/account/recover': AccountAnswer;
  'POST /api/account/signout': AccountAnswer;
  'POST /api/account/sync': AccountAnswer;
  'POST /api/account/devices/signout': AccountAnswer;
  'POST /api/account/password': AccountAnswer;
  'POST /api/account/delete': AccountAnswer;
  'GET /api/account/devices': DevicesView;
  'GET /api/vorls/:id/apps': AppView[];
  'POST /api/vorls/:id/apps': AppView[];
  'PATCH /api/vorls/:id/apps/:appId': AppView;
  'POST /api/vorls/:id/apps/:appId/connect': AppView;
  'DELETE /api/vorls/:id/apps/:appId': Done;
  'POST /api/vorls/:id/attachments': AttachmentRef;
  'GET /api/approvals/:id/picture': Response;
  'GET /api/attachments/:id': Response;
  'GET /api/attachments/:id/preview': WorkbookPreview;
  'DELETE /api/attachments/:id': Done;
  'POST /api/messages/:id/voice/claim': { claimed: boolean };
  'POST /api/messages/:id/voice': Message;
  'POST /api/messages/:id/voice/failed': Message;
  'PUT /api/settings/claude': Done;
  'DELETE /api/settings/claude': Done;
  'GET /api/settings/cloud': CloudView;
  'PATCH /api/settings/cloud': Done;
  'PUT /api/settings/cloud/key': Done;
  'DELETE /api/settings/cloud/key': Done;
  'GET /api/cloud/key': { key: string };
  'POST /api/cloud/key/new': { key: string };
  'POST /api/cloud/restore': CloudView;
  'POST /api/voice/transcribe': { text: string };
  'POST /api/voice/speak': Response;
  'POST /api/voice/warm': null;
  'GET /api/vorls/:id/documents': DocumentItem[];
  'GET /api/documents/:id': DocumentView;
  'DELETE /api/documents/:id': Done;
  'GET /api/events': Response;
  'GET /api/vorls/:id/events': Response;
  'GET /api/events/poll': PollView;
  'GET /api/limits': FamilyLimits;
  'GET /api/family': FamilyView;
  'POST /api/family/refresh': RefreshedFamilyView;
  'POST /api/family/invite': FamilyLink;
  'POST /api/family/:id/invite': FamilyLink;
  'POST /api/family/join': FamilyLink;
  'PATCH /api/family/:id': FamilyLink;
  'DELETE /api/family/:id': FamilyView;
  'POST /api/family/:id/reminders': FamilyLink;
  'PATCH /api/family/:id/reminders/:rid': FamilyLink;
  'DELETE /api/family/:id/reminders/:rid': FamilyLink;
  'GET /api/groups': GroupSummary[];
  'POST /api/groups': GroupSummary;
  'GET /api/groups/:id': GroupSummary;
  'PATCH /api/groups/:id': GroupSummary;
  'DELETE /api/groups/:id': Done;
  'POST /api/groups/:id/members': GroupSummary;
  'DELETE /api/groups/:id/members/:vorlId': GroupSummary;
  'GET /api/groups/:id/messages': Message[];
  'POST /api/groups/:id/messages': Message;
  'POST /api/groups/:id/interrupt': { interrupted: boolean };
  'POST /api/groups/:id/read': GroupSummary;
  'GET /api/groups/:id/events': Response;
  'GET /api/vorls/:id/inbox': InboxView;
  'PUT /api/vorls/:id/inbox': unknown;
  'POST /api/vorls/:id/inbox/check': { queued: number };
  'PUT /api/vorls/:id/inbox/sources/:sourceId': unknown;
  'PUT /api/vorls/:id/inbox/senders': unknown;
  'GET /api/vorls/:id/inbox/items/:itemId': unknown;
  'POST /api/vorls/:id/inbox/items/:itemId/decision': Decided;
  'POST /api/vorls/:id/inbox/items/:itemId/reply': unknown;
  'GET /api/vorls/:id/learned': LearnedView;
  'PUT /api/vorls/:id/learning': unknown;
  'POST /api/vorls/:id/learned/reset': LearnedView & { forgot: Forgotten };
  'PATCH /api/vorls/:id/learned/:noteId': unknown;
  'DELETE /api/vorls/:id/learned/:noteId': Done;
  'PATCH /api/vorls/:id/learned/playbooks/:name': unknown;
  'DELETE /api/vorls/:id/learned/playbooks/:name': Done;
  'DELETE /api/vorls/:id/learned/senders/:address': Done;
  'GET /api/setup': SetupView;
  'POST /api/setup/model': SetupView;
  'DELETE /api/setup/download': SetupView;
  'GET /api/mail/presets': MailPreset[];
  'GET /api/vorls/:id/mail/accounts': MailAccountView[];
  'POST /api/vorls/:id/mail/accounts': MailAccountView;
  'POST /api/vorls/:id/mail/accounts/:aid/test': MailAccountView;
  'DELETE /api/vorls/:id/mail/accounts/:aid': { ok: boolean };
  'GET /api/vorls/:id/messages': Message[];
  'POST /api/vorls/:id/messages': Message;
  'GET /api/messages/:id/files': string[];
  'POST /api/messages/:id/react': Message;
  'POST /api/messages/:id/feedback': Feedback;
  'POST /api/messages/:id/done': Message;
  'POST /api/messages/:id/accept': Task | null;
  'POST /api/messages/:id/dismiss': Message;
  'POST /api/messages/:id/answer': Message;
  'GET /api/state': StateView;
  'POST /api/onboard': { owner: Owner; vorl: Vorl };
  'PATCH /api/owner': { owner: Owner };
  'GET /api/chats': ChatSummary[];
  'POST /api/vorls': Vorl;
  'GET /api/vorls/:id': VorlView;
  'PATCH /api/vorls/:id': Vorl;
  'DELETE /api/vorls/:id': Done;
  'POST /api/vorls/:id/read': ChatSummary;
  'POST /api/vorls/:id/warm': null;
  'POST /api/vorls/:id/introduce': Done;
  'POST /api/vorls/:id/calls': CallView;
  'POST /api/vorls/:id/calls/:callId/end': Message;
  'GET /api/vorls/:id/calls/:callId/line': null;
  'POST /api/vorls/:id/interrupt': { interrupted: boolean };
  'POST /api/vorls/:id/pause': Vorl;
  'POST /api/vorls/:id/resume': Vorl;
  'GET /api/sync': SyncView;
  'POST /api/sync/pairing': Pairing;
  'DELETE /api/sync/phones/:id': SyncView;
  'POST /api/sync/connect': SyncView;
  'POST /api/sync/now': Moved & SyncView;
  'DELETE /api/sync': SyncView;
  'GET /api/img': Response;
  'GET /api/play': PlayView;
  'POST /api/play': PlayView;
  'GET /api/shop': ShopView;
  'POST /api/shop/:itemId/unlock': ShopView;
  'GET /api/vorls/:id/relationship': RelationshipView;
  'POST /api/seen': Done;
  'GET /api/vorls/:id/tasks': Task[];
  'GET /api/tasks/:id': TaskView;
  'POST /api/tasks/:id/cancel': Task;
  'GET /api/vorls/:id/activity': Activity[];
  'GET /api/vorls/:id/approvals': Approval[];
  'POST /api/approvals/:id': Approval;
  'GET /api/vorls/:id/rules': Rule[];
  'POST /api/vorls/:id/rules': Rule;
  'PATCH /api/vorls/:id/rules/:ruleId': Rule;
  'DELETE /api/vorls/:id/rules/:ruleId': Done;
  'GET /api/vorls/:id/routines': Routine[];
  'POST /api/vorls/:id/routines': Routine;
  'PATCH /api/vorls/:id/routines/:routineId': Routine;
  'DELETE /api/vorls/:id/routines/:routineId': Done;
  'GET /api/vorls/:id/notes': Note[];
  'POST /api/vorls/:id/notes': Note;
  'PATCH /api/vorls/:id/notes/:noteId': Note;
  'DELETE /api/vorls/:id/notes/:noteId': Done;
  'GET /api/vorls/:id/secrets': SecretMeta[];
  'POST /api/vorls/:id/secrets': SecretMeta;
  'DELETE /api/vorls/:id/secrets/:secretId': Done;
  'GET /api/vorls/:id/folders': FoldersView;
  'POST /api/vorls/:id/folders': FolderGrant;
  'PATCH /api/vorls/:id/folders/:folderId': FolderGrant;
  'DELETE /api/vorls/:id/folders/:folderId': Done;
  'GET /api/vorls/:id/files/info': FileInfoView;
  'GET /api/vorls/:id/files': Response;
  'GET /api/vorls/:id/accounts': WebsiteAccountsView;
  'POST /api/vorls/:id/accounts/open': OpenedWindow;
  'POST /api/approvals/:id/open': OpenedWindow;
  'POST /api/vorls/:id/accounts/connect/:messageId': Message<'connect'>;
  'GET /api/vorls/:id/accounts/:handoffId/live': Response;
  'POST /api/vorls/:id/accounts/:handoffId/input': null;
  'POST /api/vorls/:id/accounts/:handoffId/done': Done;
  'POST /api/vorls/:id/accounts/:handoffId/close': Done;
  'DELETE /api/vorls/:id/accounts/:site': SignedOut;
  'DELETE /api/vorls/:id/accounts': SignedOut;
  'GET /api/slack': SlackView;
  'POST /api/slack/pairing': SlackView;
  'PATCH /api/slack': SlackView;
  'DELETE /api/slack/owner': SlackView;
  'GET /api/status': StatusView;
  'GET /api/tools': unknown;
  'PATCH /api/settings/budget': BudgetView;
  'GET /api/settings/web': WebSettingsView;
  'PATCH /api/settings/web': WebSettingsView;
  'GET /api/settings/vorls': VorlsSettingsView;
  'PATCH /api/settings/vorls': VorlsSettingsView;
  'GET /api/vorls/:id/triggers': Trigger[];
  'POST /api/vorls/:id/triggers': Trigger;
  'DELETE /api/vorls/:id/triggers/:triggerId': Done;
  'POST /hooks/:triggerId': Done & { taskId: string };
  'GET /api/vorls/:id/whatsapp': WhatsAppView;
  'PUT /api/vorls/:id/whatsapp': WhatsAppView;
  'POST /api/vorls/:id/whatsapp/check': WhatsAppCheck;
  'PUT /api/vorls/:id/whatsapp/muted': WhatsAppView;
}

/**
 * The union of the keys above, each a method, one space and an address, so a route can be
 * registered once it has its line in `Answers` and there is no second list to keep in step. The
 * method is part of the key: `GET /api/groups` answers a `GroupSummary[]`, `POST /api/groups` a
 * single one. Being a type, it is gone when the program runs; code that needs the routes then has
 * to ask the app itself, as any-input.test.ts does with `app.routes`.
 */
export type Route = keyof Answers;

/** The names that a route's address leaves open: "id" of "/api/vorls/:id". */
export type NamesIn<Address extends string> = Address extends `${string}:${infer Name}/${infer Rest}`
  ? Name | NamesIn<Rest>
  : Address extends `${string}:${infer Name}`
    ? Name
    : never;

/** A failure may stand in for any answer: `refused` in http.ts makes one. */
export type Refused = Response & { _data: never };

/** What `c.json` gives for an answer of that type. */
type Answered<Answer> = [Answer] extends [Response | null]
  ? Response
  : { _data: JSONParsed<Answer> } & Response;

/**
 * `Address` is inferred from the literal given as the address, then looked up together with the
 * method. `get('/api/vorls/:id', …)` finds `GET /api/vorls/:id`, so the handler must give an
 * `Answered<VorlView>`, at once or as a promise; a misspelt `/api/vorl/:id` turns the parameter
 * into `never`, which no string fits. The brackets in `Answered` matter here: `Task | null` is
 * tested as a whole and stays checked JSON, while a test of each half would yield a bare
 * `Response` for `null` and let any response through.
 */
type Register<Method extends string> = <Address extends string>(
  address: `${Method} ${Address}` extends Route ? Address : never,
  answer: (
    c: Context<object, Address>,
  ) => `${Method} ${Address}` extends Route
    ? Answered<Answers[`${Method} ${Address}`]> | Promise<Answered<Answers[`${Method} ${Address}`]>>
    : never,
) => unknown;

/** Where routes are registered: an address or an answer that isn't in `Answers` fails the build. */
export interface Routes {
  /**
   * Reading belongs here, changing under the other four: `changeOnlyFromOwnPages` lets GET and
   * HEAD pass without asking where they come from. GET is also the one method for which a link
   * with a pass opens an address without the token. Routes that answer a file or a stream, such as
   * `GET /api/events`, are typed `Response`, so the compiler checks nothing about their content.
   */
  get: Register<'GET'>;
  post: Register<'POST'>;
  /**
   * An address may leave several names open, and the handler's context is typed by the whole
   * literal. For `/api/vorls/:id/inbox/sources/:sourceId`, `NamesIn` first takes `id`, the text
   * between the first colon and the next slash, then goes on with `inbox/sources/:sourceId`. No
   * slash follows the colon there, so the second pattern takes `sourceId`, and the result is `'id'
   * | 'sourceId'`. An address without a colon ends in `never`.
   */
  put: Register<'PUT'>;
  /**
   * The names after the colons are part of the key, not just their places. Hono would match the
   * same requests for `/api/vorls/:id/rules/:rule` as for `/api/vorls/:id/rules/:ruleId`, but only
   * the second is in `Answers`, so the first doesn't compile. Renaming one means changing the key,
   * the registration and whatever reads the parameter together.
   */
  patch: Register<'PATCH'>;
  /**
   * What a removal answers depends on what is left to show. `DELETE /api/groups/:id` gives a plain
   * `Done`, while `DELETE /api/groups/:id/members/:vorlId` gives the `GroupSummary` of the group
   * that remains. One address may also be the beginning of another: `/api/vorls/:id/accounts` and
   * `/api/vorls/:id/accounts/:site` are separate keys, and each needs its own registration even
   * though both answer `SignedOut`.
   */
  delete: Register<'DELETE'>;
}
