// What a vorl asks leave for, read from its card in the chat or from the project's own record.

import { isRecord } from '../../../../core/foundation/text/json.ts';
import { withReadableTimes } from '../../../../core/foundation/text/local-time.ts';
import { PRICE } from '../../../../core/foundation/text/prices.ts';
import { tellingReason } from '../../../../core/foundation/vocabulary/cards/approval-card.ts';
import {
  type CommandLine,
  readCommandLine,
} from '../../../../core/foundation/vocabulary/cards/command-line.ts';
import {
  isMailPreview,
  type PreviewedMail,
  readMailPreview,
} from '../../../../core/foundation/vocabulary/cards/mail-preview.ts';
import { readPageStep } from '../../../../core/foundation/vocabulary/cards/page-words.ts';
import { EFFECTS, type Effect } from '../../../../core/foundation/vocabulary/effects.ts';
import type { Approval, Message } from '../../../../core/foundation/vocabulary/records.ts';
import type { ToolName } from '../../../../core/tools/tool-names.ts';
import { nonBlankText, oneOf, textsIn } from '../../../client/messages/values.ts';

const RUN_COMMAND: ToolName = 'run_command';
const PAGE_TOOLS: string[] = ['browser_click', 'browser_type'] satisfies ToolName[];
const NEAREST = 12;
const LONGEST_NAME = 160;
const MAIL_TOOLS: string[] = ['mail_send', 'mail_reply'] satisfies ToolName[];

export interface Asked {
  approvalId: string;
  status: string;
  /** The owner has to do it by hand. */
  isHandoff: boolean;
  tool: string;
  effect: Effect | null;
  summary: string;
  /** What would be done or sent, word for word. */
  detail: string | null;
  mail: PreviewedMail | null;
  /** Whether that is a step on a web page. */
  isOnPage: boolean;
  /** What the web page says on which it would be done, line by line. */
  pageSays: string[];
  /** Why the vorl may not do it by itself. */
  reason: string | null;
  /** What the owner can allow from now on. */
  standing: StandingYes | null;
}

export interface StandingYes {
  label: string;
  /** The only ones it holds for; empty when it holds for everybody. */
  people: string[];
}

export function askedOnCard({ text, data }: Pick<Message<'approval'>, 'text' | 'data'>): Asked {
  const preview = nonBlankText(data.preview);
  const isHandoff = data.kind === 'handoff';
  const { detail, pageSays } = toldOf(data.tool, nonBlankText(data.detail), text);
  return {
    approvalId: String(data.approvalId),
    status: nonBlankText(data.status) ?? 'pending',
    isHandoff,
    tool: nonBlankText(data.tool) ?? '',
    effect: effectOf(data.effect),
    summary: withoutFields(text, data.tool, detail),
    detail,
    mail: preview ? readMailPreview(preview) : null,
    isOnPage: isOnPage(data.tool),
    pageSays,
    reason: tellingReason(data),
    standing: isHandoff ? null : standingYes(data),
  };
}

/** A project's sheet takes no standing yes: that is for the card, where the owner has all of it in view. */
export function askedInProject(approval: Approval): Asked {
  const { id, status, kind, tool, effect, summary, details } = approval;
  const isMail = MAIL_TOOLS.includes(tool) && isMailPreview(details);
  const isRawData = /^\{["}]/.test(details);
  const { detail, pageSays } = toldOf(tool, isMail || isRawData ? null : nonBlankText(details), summary);
  return {
    approvalId: id,
    status,
    isHandoff: kind === 'handoff',
    tool,
    effect,
    summary: withoutFields(summary, tool, detail),
    detail,
    mail: isMail ? readMailPreview(details) : null,
    isOnPage: isOnPage(tool),
    pageSays,
    reason: tellingReason(approval),
    standing: null,
  };
}

const isOnPage = (tool: unknown): boolean => PAGE_TOOLS.includes(String(tool));

function toldOf(tool: unknown, details: string | null, summary: string): Pick<Asked, 'detail' | 'pageSays'> {
  if (!details || !isOnPage(tool)) {
    const detail = details?.trimEnd() ?? null;
    return { detail: detail && isOfApp(tool) ? withReadableTimes(detail) : detail, pageSays: [] };
  }
  const { filledIn, says } = readPageStep(details);
  // The summary names the fields and the button already.
  const pageSays = says.filter((line) => !summary.includes(`“${line}”`));
  return { detail: nonBlankText(filledIn), pageSays };
}

/**
 * What an owner looks for on a page before they pay or send, beside the picture of it: prices, which come first, what stands nearest to
 * the button, names, and each line with a number, such as an address, with the one above it, which tells what or who that is.
 */
export function tellingLines(lines: string[]): string[] {
  const nearest = lines.findIndex((line) => !PRICE.test(line));
  return lines.filter(
    (line, at) =>
      at < nearest + NEAREST ||
      (line.length < LONGEST_NAME ? /\d|\S \p{Lu}/u : /\d/).test(`${line}\n${lines[at + 1] ?? ''}`),
  );
}

/** The details show an app's fields one by one, and a message as it goes out: they needn't stand in the summary too. */
function withoutFields(summary: string, tool: unknown, detail: string | null): string {
  if (MAIL_TOOLS.includes(String(tool))) return summary.replace(/ — “.*”/s, '');
  if (!detail) return summary;
  if (tool === ('whatsapp_send' satisfies ToolName))
    return `WhatsApp to ${detail.replace(/^To: |\n.*/gs, '')}`;
  return isOfApp(tool) ? summary.replace(/ \{".*/s, '').replaceAll('_', ' ') : summary;
}

const isOfApp = (tool: unknown) => String(tool).includes('__');

const effectOf = (value: unknown): Effect | null => oneOf(Object.keys(EFFECTS) as Effect[], value);

function standingYes({
  effect,
  canRemember,
  recipients,
  always,
}: Message<'approval'>['data']): StandingYes | null {
  if (!Array.isArray(recipients)) {
    const isOffered = effect !== 'delete' && canRemember !== false;
    return isOffered ? { label: "Don't ask again", people: [] } : null;
  }
  if (!isRecord(always)) return null;
  const label = nonBlankText(always.label);
  const people = textsIn(always.to);
  return label && people.length > 0 ? { label, people } : null;
}

const DOINGS: Partial<Record<Effect, string>> = {
  read: 'only reads',
  workspace: 'works in its own folder',
  modify: 'changes things',
  communicate: 'sends or shares something',
  install: 'installs something',
  purchase: 'spends money',
};

/** What a standing yes would allow, which is more than the one thing on the card. */
export function standingCover({ tool, effect }: Pick<Asked, 'tool' | 'effect'>): string {
  const what = tool === RUN_COMMAND ? 'command' : `use of “${tool.replace(/_+/g, ' ') || 'this tool'}”`;
  const doing = effect && DOINGS[effect];
  return `Covers every ${what}${doing ? ` that ${doing}` : ''}, in later projects too.`;
}

/** The command that it wants to run, and what that does, to follow "a command that". */
export function commandOf({ tool, summary }: Asked): CommandLine | null {
  const line = tool === RUN_COMMAND ? readCommandLine(summary) : null;
  const why = line?.why ?? null;
  return line && { ...line, why: why && why.charAt(0).toLowerCase() + why.slice(1) };
}
