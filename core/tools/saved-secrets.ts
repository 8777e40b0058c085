// Saved passwords in what a brain reads and writes. Others may list what people choose, and would see by a blank, or by what they don't get,
// which word is one. So in their words none is left out or held back. What the owner wrote or keeps comes without them.

import type { Store } from '../foundation/storage/store.ts';
import type { Vault } from '../foundation/storage/vault.ts';
import { redactSecrets } from '../foundation/text/sensitive-data.ts';
import type { ToolCallResult } from '../foundation/vocabulary/records.ts';
import { knowsPrivate } from './knows-private.ts';
import { userNames } from './owners-texts.ts';
import type { DescribeContext, ToolTurn } from './tool.ts';
import type { ToolName } from './tool-names.ts';
import {
  isByOthers,
  isOfWeb,
  type Read,
  readLately,
  readsIn,
  SENT_BY_OWNER,
  sitesSignedInTo,
} from './what-was-read.ts';

interface Needs {
  readonly store: Store;
  readonly vault: Vault;
}

/** Those that nobody may get from a brain. One that knows nothing private was never told any. */
export function secretsHeldBack({ store, vault }: Needs, turn: DescribeContext | ToolTurn): string[] {
  if (!knowsPrivate(store, turn)) return [];
  const told = readLately(store, turn.task)
    .filter(isByOthers)
    .map(({ text }) => text.toLowerCase());
  return vault
    .values(turn.vorl.id)
    .filter((secret) => !told.some((text) => text.includes(secret.toLowerCase())));
}

/** A tool's answer as a brain may read it. What its call held, it knows. */
export function withoutSavedSecrets(
  { store, vault }: Needs,
  vorlId: string,
  answer: ToolCallResult,
  asked: string,
): string {
  // Also a failure there may repeat what a site calls its pages.
  if (isOfWeb(answer.name)) return answer.content;
  const secrets = vault.values(vorlId).filter((secret) => redactSecrets(asked, [secret]) === asked);
  const blanked = (text: string) => redactSecrets(text, secrets);
  if (blanked(answer.content) === answer.content) return answer.content;
  const own = userNames(store);
  const isOthers = (read: Read) =>
    isByOthers(read) &&
    answer.name !== ('use_skill' satisfies ToolName) &&
    !read.hosts.some((host) => own.includes(host));
  const isChat = answer.name === ('whatsapp_read_chat' satisfies ToolName);
  return readsIn(answer, sitesSignedInTo(store, vorlId)).reduce((content, read) => {
    if (!isOthers(read)) return content.replace(read.text, blanked);
    return isChat ? content.replace(OWN_LINES, blanked) : content;
  }, answer.content);
}
/** Each message of a chat stands on one line, after when and by whom it was sent. */
const OWN_LINES = new RegExp(`^- \\[[^\\]\\n]*\\] ${SENT_BY_OWNER}: .*$`, 'gm');
