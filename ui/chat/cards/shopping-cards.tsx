/*
 * Shows what a vorl found on the web, either as product cards or as a plain list of links,
 * whichever layout the parsed card names. Above them stand the heading and what was asked for.
 * Both layouts draw their pictures through WebPicture, which puts an icon in place of one that is
 * missing or fails to load.
 */
import { type CSSProperties, useState } from 'react';
import { Icon, type IconName } from '../../shell/kit/icon.tsx';
import { inOrder } from '../../shell/markdown/in-order.tsx';
import { pictureSrc } from '../../shell/markdown/pictures.ts';
import type { MessageProps } from '../message-kinds.ts';
import {
  AVAILABILITY_LABELS,
  CONDITION_LABELS,
  hasUsedItems,
  type ProductItem,
  parseProductCard,
  postedAgo,
  priceText,
  ratingPercent,
  ratingText,
} from '../messages/shopping.ts';
import { CardsHeading } from './cards-heading.tsx';
import './shopping-cards.css';

/** The products or pages that a vorl found. */
export function ProductCardsBlock({ message }: MessageProps) {
  const card = parseProductCard(message);
  // Without a parsed card the block is just this heading, taken from the message's text.
  const heading = card?.heading ?? message.text.trim();
  // The request comes first, then the notes. Missing and empty lines are dropped, so the box
  // disappears when none is left.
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
 * The condition badge is left off a new product unless showNew is set, which happens when the list
 * has used items too. In a list of nothing but new products the badge would say the same on each
 * card; any other condition is always shown.
 */
function ProductCard({ item, showNew }: { item: ProductItem; showNew: boolean }) {
  const { url, title, source, condition, availability, location, note } = item;
  return (
    <article className="product">
      <div className="product-picture">
        <WebPicture address={item.image} instead="bag" />
        {condition && (condition !== 'new' || showNew) && <span>{CONDITION_LABELS[condition]}</span>}
      </div>
      <div className="product-words">
        <p className="product-source">
          <WebPicture address={item.favicon} instead="globe" />
          <span>{source}</span>
          {availability && <span>{AVAILABILITY_LABELS[availability]}</span>}
        </p>
        <h2>{title}</h2>
        <p className="product-price">{priceText(item) ?? 'See price on site'}</p>
        {location && <p>{location}</p>}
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
  // Stays empty when there is no date, and so drops out of the words below.
  const ago = postedAt && postedAgo(postedAt);
  // Joins what is known: with no date and the seller "Ada" it gives "by Ada", with both parts a
  // dot stands between them, and with neither the paragraph is left out.
  const words = [ago && `Posted ${ago}`, seller && `by ${seller}`].filter(Boolean).join(' · ');
  return words ? <p>{words}</p> : null;
}

function Rating({ item }: { item: ProductItem }) {
  const { rating, reviews } = item;
  // Compares with null, so a rating of 0 is still shown. Reviews are treated differently below: 0
  // leaves out the brackets, just as a missing count does.
  if (rating === null) return null;
  // The role and label make screen readers say one sentence instead of five stars and loose
  // numbers. The percentage reaches the stylesheet as --filled; the cast is there because React's
  // style type doesn't know custom properties. A rating of 4 is written "4.0".
  return (
    <p className="rating" role="img" aria-label={ratingText(item)}>
      <span className="stars" style={{ '--filled': `${ratingPercent(rating)}%` } as CSSProperties}>
        ★★★★★
      </span>
      {rating.toFixed(1)}
      {reviews ? ` (${reviews.toLocaleString()})` : ''}
    </p>
  );
}

/**
 * The whole row is the link, so the icons in it must stay decoration and hold no controls of their
 * own.
 */
function LinkList({ items }: { items: ProductItem[] }) {
  return (
    <ul className="links group" aria-label="Links">
      {inOrder(items, ({ url, title, source, favicon, note }) => (
        <li>
          <a className="row" href={url} target="_blank" rel="noopener noreferrer">
            <WebPicture address={favicon} instead="globe" />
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

/** A picture beside words that say all of it, or a drawing when it can't be had. */
function WebPicture({ address, instead }: { address: string | null; instead: IconName }) {
  // Belongs to this one picture and isn't reset if the address changes while it is mounted.
  const [isBroken, setIsBroken] = useState(false);
  // A failed load ends up in the same place as a missing address, so the layout always has
  // something to show.
  if (!address || isBroken) return <Icon name={instead} />;
  return (
    <img
      src={pictureSrc(address)}
      alt=""
      loading="lazy"
      decoding="async"
      referrerPolicy="no-referrer"
      onError={() => setIsBroken(true)}
    />
  );
}
