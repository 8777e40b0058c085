/*
 * Draws found pictures as a list of tiles under a heading, each tile a link that opens in a new
 * tab. The block parses the message once and hands each item to a tile, which falls back to a
 * notice when its picture can't be loaded.
 */
import type { PictureItem } from '../../../../core/foundation/vocabulary/cards/found-cards.ts';
import { parsePictureCard, pictureCredit, pictureLabel } from '../../../client/messages/picture-card.ts';
import { Icon } from '../../../kit/icon.tsx';
import { inOrder } from '../../../markdown/in-order.tsx';
import type { MessageProps } from '../../chat.ts';
import { CardsHeading } from '../cards-heading.tsx';
import { WebPicture } from './web-picture.tsx';
import './picture-cards.css';

/** Pictures that a vorl found, each with who made it. */
export function PictureCardsBlock({ message }: MessageProps<'cards'>) {
  const card = parsePictureCard(message);
  // A message that can't be parsed still shows its text as the heading, with no list below. An
  // empty heading from a parsed card is kept, and the list is then named "Pictures".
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

function PictureCardTile({ item }: { item: PictureItem }) {
  const { thumbnail, url, title, source } = item;
  const credit = pictureCredit(item);
  // Screen readers get the label from pictureLabel; the title and credit drawn on the tile are
  // hidden from them, or they would hear the same words twice.
  return (
    <a
      className="picture"
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      title={[title, credit, source].filter(Boolean).join(' · ')}
    >
      <span className="for-screen-readers">{pictureLabel(item)}</span>
      <WebPicture address={thumbnail}>
        <span className="picture-missing" aria-hidden="true">
          <Icon name="file-image" size={28} />
          Couldn’t load this picture
        </span>
      </WebPicture>
      <Icon name="external" className="picture-leads-out" size={14} />
      <span className="picture-words" aria-hidden="true">
        <strong>{title}</strong>
        <small>{credit}</small>
      </span>
    </a>
  );
}
