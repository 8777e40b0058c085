/*
 * Sends a message to the picture block if isPictureCards accepts it, and to the shopping block,
 * which also draws plain links, if not.
 */
import { isPictureCards } from '../../../client/messages/picture-card.ts';
import type { MessageProps } from '../../chat.ts';
import { PictureCardsBlock } from './picture-cards.tsx';
import { ProductCardsBlock } from './shopping-cards.tsx';

/** What a vorl found on the web. */
export function FoundCards({ message }: MessageProps<'cards'>) {
  return isPictureCards(message) ? (
    <PictureCardsBlock message={message} />
  ) : (
    <ProductCardsBlock message={message} />
  );
}
