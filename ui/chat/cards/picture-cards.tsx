/*
 * Shows the pictures of a message as a list of links under a heading. parseImageCard reads the
 * message; when it gives nothing, the heading falls back to the message's own text and the list is
 * left out. Each tile keeps track of whether its own thumbnail failed, so one broken picture
 * doesn't touch the others.
 */
import { useState } from 'react';
import { Icon } from '../../shell/kit/icon.tsx';
import { inOrder } from '../../shell/markdown/in-order.tsx';
import { pictureSrc } from '../../shell/markdown/pictures.ts';
import type { MessageProps } from '../message-kinds.ts';
import { imageCredit, imageLabel, type PictureItem, parseImageCard } from '../messages/picture-card.ts';
import { CardsHeading } from './cards-heading.tsx';
import './picture-cards.css';

/** Pictures that a vorl found, each with who made it. */
export function PictureCardsBlock({ message }: MessageProps) {
  const card = parseImageCard(message);
  const heading = card?.heading ?? message.text.trim();
  return (
    <>
      <CardsHeading message={message} heading={heading} />
      {card && (
        <ul className="pictures" aria-label={heading.trim() || 'Pictures'}>
          {inOrder(card.items, (item) => (
            <li>
              <PictureCardTile item={item} />
            </li>
          ))}
        </ul>
      )}
    </>
  );
}

/**
 * The link's name for screen readers is the hidden label. The image has an empty alt and the
 * visible words are aria-hidden, so nothing is read twice; keep it so when adding text.
 */
function PictureCardTile({ item }: { item: PictureItem }) {
  const { thumbnail, url, title, source } = item;
  // Set by the image's onError and not reset: the tile shows the drawing until it is mounted
  // again.
  const [isBroken, setIsBroken] = useState(false);
  const credit = imageCredit(item);
  return (
    <a
      className="picture"
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      title={[title, credit, source].filter(Boolean).join(' · ')}
    >
      <span className="for-screen-readers">{imageLabel(item)}</span>
      {isBroken ? (
        <span className="picture-missing" aria-hidden="true">
          <Icon name="file-image" size={28} />
          Couldn’t load this picture
        </span>
      ) : (
        <img
          src={pictureSrc(thumbnail)}
          alt=""
          loading="lazy"
          decoding="async"
          referrerPolicy="no-referrer"
          onError={() => setIsBroken(true)}
        />
      )}
      <span className="picture-words" aria-hidden="true">
        <strong>{title}</strong>
        <small>{credit}</small>
      </span>
    </a>
  );
}
