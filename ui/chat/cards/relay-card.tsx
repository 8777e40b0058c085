/*
 * Draws what passed between two vorls as a card, from the view that relayCardView makes of the
 * message. A message that yields no view renders nothing at all. Only the kind "done" gets a link,
 * which leads to the other vorl's chat.
 */
import { type RelayCardView, relayCardView } from '../../client/messages/mail-and-relay.ts';
import type { IconName } from '../../kit/icon.tsx';
import { vorlHref } from '../../kit/pages/routes.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import type { MessageProps } from '../chat.ts';
import { Card } from './card.tsx';

/** What two vorls said to each other, or how a project ended that one passed to the other. */
export function RelayCard({ message }: MessageProps<'relay'>) {
  const view = relayCardView(message);
  if (!view) return null;
  const { kind, note, title, text, other } = view;
  return (
    <Card {...signOf(view)} title={note}>
      {title && <p className="card-words">{title}</p>}
      {text && <LightMarkdown text={text} />}
      {kind === 'done' && (
        <a className="button is-small" href={vorlHref(other.id)}>
          Open {other.name}'s chat
        </a>
      )}
    </Card>
  );
}

/**
 * The status counts only after the first two kinds are ruled out. Of the rest, "completed" gets
 * the green check and any other status, or none, the muted cross.
 */
function signOf({ kind, status }: RelayCardView): { icon: IconName; tone: 'indigo' | 'green' | 'muted' } {
  if (kind === 'message') return { icon: 'reply', tone: 'indigo' };
  if (kind === 'pass_on') return { icon: 'external', tone: 'indigo' };
  return status === 'completed' ? { icon: 'check', tone: 'green' } : { icon: 'x', tone: 'muted' };
}
