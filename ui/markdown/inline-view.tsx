/*
 * Draws the inline pieces of a document: words, marks, links and pictures. Marks and links draw
 * their children through renderInline again, so they can hold one another. A picture is the one
 * piece with state, as it gives way to words when it fails to load.
 */
import { type ReactNode, useState } from 'react';
import type { Inline } from '../../core/foundation/text/markdown/inline-parser.ts';
import { inOrder } from './in-order.tsx';
import { pictureSrc } from './pictures.ts';

export const renderInline = (nodes: Inline[]): ReactNode[] => inOrder(nodes, renderNode);

function renderNode(node: Inline): ReactNode {
  switch (node.kind) {
    case 'text':
      return node.text;
    case 'br':
      return <br />;
    case 'code':
      return <code className="doc-code">{node.text}</code>;
    case 'strong':
      return <strong>{renderInline(node.children)}</strong>;
    case 'em':
      return <em>{renderInline(node.children)}</em>;
    case 'del':
      return <del>{renderInline(node.children)}</del>;
    case 'link':
      return renderLink(node.href, renderInline(node.children), node.auto);
    case 'image':
      // Without a src the picture becomes a link, named "Picture" if it has no description.
      // Without an href as well, only the description is left as text.
      if (node.src) return <DocImage src={node.src} alt={node.alt} />;
      return renderLink(node.href, node.href ? node.alt || 'Picture' : node.alt);
  }
}

/**
 * A null href leaves the content as bare words. Mail addresses open no new tab, since they are
 * handed to a mail program.
 */
function renderLink(href: string | null, content: ReactNode, auto = false) {
  if (!href) return content;
  return (
    <a
      href={href}
      className={auto ? 'doc-autolink' : undefined}
      target={/^mailto:/i.test(href) ? undefined : '_blank'}
      rel="noopener noreferrer"
    >
      {content}
    </a>
  );
}

interface DocImageProps {
  src: string;
  alt: string;
  /** Its description stands under it already. */
  captioned?: boolean;
}

export function DocImage({ src, alt, captioned = false }: DocImageProps) {
  const [missing, setMissing] = useState(false);
  if (missing) {
    // "my cat" becomes "my cat (couldn't load)". Under a caption the description is left out, as
    // it would be read twice.
    const text = captioned || !alt ? "This picture couldn't load" : `${alt} (couldn't load)`;
    return <span className="doc-img-missing">{text}</span>;
  }
  return (
    <>
      <img
        src={pictureSrc(src)}
        // Whoever gets a copy of the text would read it, and the page doesn't show it.
        alt=""
        loading="lazy"
        decoding="async"
        referrerPolicy="no-referrer"
        onError={() => setMissing(true)}
      />
      {!captioned && alt && <span className="for-screen-readers">{alt}</span>}
    </>
  );
}
