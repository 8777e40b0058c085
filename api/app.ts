/*
 * Puts the HTTP API together: guards first, then the routes, and one place that turns whatever is
 * thrown into a JSON error. A request passes the guards in the order they are added, and a guard
 * refuses by throwing, so the handler behind it never runs. The runtime is handed to the routes
 * through a shared context, and the optional parts go just to the routes that use them. The key
 * for links lives in the runtime's store, not in the app.
 */
import { type Context, Hono } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { SlackChannel } from '../core/channels/slack/slack-channel.ts';
import { bytesToHex, randomBytes } from '../core/foundation/crypto.ts';
import { RuntimeError } from '../core/foundation/errors.ts';
import { DISK_FULL, isDiskFull } from '../core/foundation/storage/disk-full.ts';
import type { Store } from '../core/foundation/storage/store.ts';
import { errorMessage } from '../core/foundation/text/text.ts';
import { VERSION } from '../core/foundation/version.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import { carriesPrivate } from '../core/tools/private-words.ts';
import { answerOnlyTo, askForToken, changeOnlyFromOwnPages, securityHeaders } from './access.ts';
import { routeContext } from './route-context.ts';
import { accountRoutes } from './routes/account.ts';
import { appRoutes } from './routes/apps.ts';
import { attachmentRoutes } from './routes/attachments.ts';
import { claudeKeyRoutes, cloudRoutes, hostedVoiceRoutes } from './routes/cloud-and-voice.ts';
import { documentRoutes } from './routes/documents.ts';
import { eventRoutes } from './routes/events.ts';
import { familyRoutes } from './routes/family.ts';
import { groupRoutes } from './routes/groups.ts';
import { inboxRoutes } from './routes/inbox.ts';
import { learnedRoutes } from './routes/learned.ts';
import { localBrainRoutes, type ModelSetup } from './routes/local-brain.ts';
import { mailRoutes } from './routes/mail.ts';
import { messageRoutes } from './routes/messages.ts';
import { ownerAndVorlRoutes } from './routes/owner-and-vorls.ts';
import { type SyncRoles, syncRoutes } from './routes/phone-sync.ts';
import { pictureRoutes } from './routes/pictures.ts';
import { playRoutes, relationshipRoutes, shopRoutes } from './routes/play-and-shop.ts';
import { projectRoutes } from './routes/projects.ts';
import { noteRoutes, routineRoutes, ruleRoutes } from './routes/routines-rules-notes.ts';
import { secretRoutes } from './routes/secrets.ts';
import { sharedFolderRoutes } from './routes/shared-folders.ts';
import { signInRoutes } from './routes/sign-ins.ts';
import { slackRoutes } from './routes/slack.ts';
import { type StatusOptions, settingsRoutes, statusRoutes } from './routes/status-and-settings.ts';
import { webhookRoutes } from './routes/webhooks.ts';
import { whatsappRoutes } from './routes/whatsapp.ts';
import type { ErrorView } from './views.ts';

export interface CreateAppOptions extends StatusOptions, SyncRoles {
  modelSetup?: ModelSetup;
  slack?: SlackChannel;
  version?: string;
  /** The names under which Kelvo answers; under any name when there are none. */
  allowedHosts?: string[] | null;
  /** Whether a numeric address is the server's own, which always counts as a name of it. */
  isOwnAddress?: (address: string) => boolean;
  /** What every request has to carry, if set. */
  apiToken?: string | null;
}

/** The whole HTTP API of one runtime. Its `fetch` answers requests; it opens no socket itself. */
export function createApp(
  runtime: VorlRuntime,
  {
    version = VERSION,
    allowedHosts,
    isOwnAddress,
    apiToken,
    modelSetup,
    cloud,
    claude,
    sync,
    phoneSync,
    slack,
  }: CreateAppOptions = {},
): Hono {
  const app = new Hono();
  app.onError((error, c) => answerFailure(runtime, error, c));
  // Comes first and covers every path, so the refusals of the guards below carry these headers
  // too.
  app.use(securityHeaders);
  // With no names given this guard isn't added at all, and `isOwnAddress` then has no effect.
  if (allowedHosts?.length) app.use('/api/*', answerOnlyTo(allowedHosts, isOwnAddress));
  // Stands before the token check, so a change from a foreign page gets 403 even when it carries
  // the right token.
  app.use('/api/*', changeOnlyFromOwnPages);
  if (apiToken) app.use('/api/*', askForToken(apiToken, linkKeyOf(runtime.store)));

  const routes = routeContext(app, runtime);
  // `askForToken` lets this address through without a token, but the check of the host still
  // applies to it.
  routes.app.get('/api/health', (c) => c.json({ ok: true, version }));
  statusRoutes(routes, { cloud, claude });
  settingsRoutes(routes);
  localBrainRoutes(routes, modelSetup);
  claudeKeyRoutes(routes, claude);
  cloudRoutes(routes, cloud);
  hostedVoiceRoutes(routes, cloud);
  ownerAndVorlRoutes(routes);
  messageRoutes(routes);
  projectRoutes(routes);
  ruleRoutes(routes);
  routineRoutes(routes);
  noteRoutes(routes);
  appRoutes(routes);
  learnedRoutes(routes);
  webhookRoutes(routes);
  eventRoutes(routes);
  playRoutes(routes);
  shopRoutes(routes);
  familyRoutes(routes);
  relationshipRoutes(routes);
  documentRoutes(routes);
  attachmentRoutes(routes);
  sharedFolderRoutes(routes);
  groupRoutes(routes);
  pictureRoutes(routes, {
    // A function, so that secrets saved after the start are found as well; it gathers those of all
    // vorls, not just of one.
    savedSecrets: () => runtime.store.listVorls().flatMap(({ id }) => runtime.vault.values(id)),
    carriesPrivate: (address) => carriesPrivate(runtime.store, { address }, { isOpened: true }),
  });
  mailRoutes(routes);
  whatsappRoutes(routes);
  slackRoutes(routes, slack);
  syncRoutes(routes, { sync, phoneSync });
  accountRoutes(routes);
  signInRoutes(routes);
  secretRoutes(routes);
  inboxRoutes(routes);
  return app;
}

/** Kept, so that a page goes on showing its pictures when Kelvo has started anew. */
function linkKeyOf(store: Store): string {
  // 32 random bytes make a key of 64 hex digits. It is created on the first start with a token and
  // found again on later ones.
  const key = store.getKv(LINK_KEY) ?? bytesToHex(randomBytes(32));
  store.setKv(LINK_KEY, key);
  return key;
}
/**
 * Read only when `createApp` runs, so it may stand below its use. Under another name the stored
 * key wouldn't be found, and links made before would stop opening.
 */
const LINK_KEY = 'api.linkKey';

/**
 * The order decides what the asker learns. A `RuntimeError` gives its own message and status, a
 * full disk gives 507, and neither is logged. Anything else is unexpected: the details go to the
 * log, and the asker gets a general sentence with 500.
 */
function answerFailure({ log }: VorlRuntime, error: Error, c: Context): Response {
  const answer = (message: string, status: number) =>
    c.json({ error: message } satisfies ErrorView, status as ContentfulStatusCode);
  if (error instanceof RuntimeError) return answer(error.message, error.status);
  if (isDiskFull(error)) return answer(DISK_FULL, 507);
  // The path alone: the rest of the address can hold the token.
  log.error('request failed', { path: c.req.path, error: errorMessage(error) });
  return answer('Something went wrong.', 500);
}
