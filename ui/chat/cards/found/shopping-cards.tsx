/*
 * Draws what a search found in one of two layouts, product cards or a plain list of links, below a
 * heading and the lines on what was looked for. The block parses the message and passes the items
 * down; the small parts below each leave themselves out when an item lacks their data. Both
 * layouts share SiteIcon, and pictures that fail give way to an icon.
 */
import type { CSSProperties } from 'react';
import type { ProductItem } from '../../../../core/foundation/vocabulary/cards/found-cards.ts';
import { AVAILABILITY_LABELS } from '../../../../core/foundation/vocabulary/cards/found-cards.ts';
import {
  CONDITION_LABELS,
  hasUsedItems,
  parseProductCard,
  postedAgo,
  priceText,
  ratingPercent,
  ratingText,
} from '../../../client/messages/shopping.ts';
import { Icon } from '../../../kit/icon.tsx';
import { formatCount } from '../../../kit/words/counts.ts';
import { inOrder } from '../../../markdown/in-order.tsx';
import type { MessageProps } from '../../chat.ts';
import { CardsHeading } from '../cards-heading.tsx';
import { WebPicture } from './web-picture.tsx';
import './shopping-cards.css';

/** The products or pages that a vorl found. */
export function ProductCardsBlock({ message }: MessageProps<'cards'>) {
  // Without a parsed card, neither layout is drawn and only the message's text remains, as the
  // heading.
  const card = parseProductCard(message);
  const heading = card?.heading ?? message.text.trim();
  // The request comes first and the notes after it. Missing or empty lines are filtered out, and
  // with none left the whole box goes.
  const told = [card?.asked, ...(card?.notes ?? [])].filter(Boolean);
  return (
    <>
      <CardsHeading message={message} heading={heading} />
      {told.length > 0 && (
        <fieldset className="looked-for" aria-label="What I looked for">
          {inOrder(told, (line) => (
            <p>{line}</p>
          ))}
        </fieldset>
      )}
      {card?.layout === 'links' && <LinkList items={card.items} />}
      {card?.layout === 'products' && (
        <ul className="products" aria-label={heading || 'Products'}>
          {inOrder(card.items, (item) => (
            <li>
              <ProductCard item={item} showNew={hasUsedItems(card.items)} />
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

/**
 * The showNew flag is worked out over the whole list, so that "new" is marked only where used
 * items stand beside it. Any other condition is shown regardless.
 */
function ProductCard({ item, showNew }: { item: ProductItem; showNew: boolean }) {
  const { url, title, source, condition, availability, location, note } = item;
  return (
    <article className="product">
      <div className="product-picture">
        <WebPicture address={item.image}>
          <Icon name="bag" />
        </WebPicture>
        {condition && (condition !== 'new' || showNew) && <span>{CONDITION_LABELS[condition]}</span>}
      </div>
      <div className="product-words">
        <p className="product-source">
          <SiteIcon address={item.favicon} />
          <span>{source}</span>
          {availability && <span>{AVAILABILITY_LABELS[availability]}</span>}
        </p>
        <h2>{title}</h2>
        <p className="product-price">{priceText(item) ?? 'See price on site'}</p>
        {location && (
          <p className="product-place">
            <Icon name="place" size={16} />
            {location}
          </p>
        )}
        <Posting item={item} />
        <Rating item={item} />
        {note && <p className="product-note">{note}</p>}
        <a
          className="button is-small"
          href={url}
          target="_blank"
          rel="noopener noreferrer"
          aria-label={`View ${title} on ${source}`}
        >
          View <Icon name="external" size={16} />
        </a>
      </div>
    </article>
  );
}

function Posting({ item: { postedAt, seller } }: { item: ProductItem }) {
  const ago = postedAt && postedAgo(postedAt);
  // Either half may be missing: with both it reads "Posted … · by …", with one the dot goes too,
  // and with neither no paragraph is drawn.
  const words = [ago && `Posted ${ago}`, seller && `by ${seller}`].filter(Boolean).join(' · ');
  return words ? <p>{words}</p> : null;
}

function Rating({ item }: { item: ProductItem }) {
  const { rating, reviews } = item;
  // Compared with null, so a rating of 0 is still shown.
  if (rating === null) return null;
  // The row is one image to screen readers, named by ratingText, so the five stars aren't read
  // out. Their filled share reaches the stylesheet as --filled, and the cast is there because
  // CSSProperties doesn't know custom properties. A rating of 4 prints as 4.0, and a review count
  // of null or 0 is left out.
  return (
    <p className="rating" role="img" aria-label={ratingText(item)}>
      <span className="stars" style={{ '--filled': `${ratingPercent(rating)}%` } as CSSProperties}>
        ★★★★★
      </span>
      {rating.toFixed(1)}
      {reviews ? ` (${formatCount(reviews)})` : ''}
    </p>
  );
}

/**
 * Takes the same items as the product cards but shows only title, note and source; the whole row
 * is the link.
 */
function LinkList({ items }: { items: ProductItem[] }) {
  return (
    <ul className="links group" aria-label="Links">
      {inOrder(items, ({ url, title, source, favicon, note }) => (
        <li>
          <a className="row" href={url} target="_blank" rel="noopener noreferrer">
            <SiteIcon address={favicon} />
            <span className="row-text">
              {title}
              {note && <small>{note}</small>}
              <small>{source}</small>
            </span>
            <Icon name="external" size={18} />
          </a>
        </li>
      ))}
    </ul>
  );
}

/**
 * The globe stands in both for an item without an icon address and for one whose icon fails to
 * load.
 */
function SiteIcon({ address }: { address: string | null }) {
  return (
    <WebPicture address={address}>
      <Icon name="globe" />
    </WebPicture>
  );
}
