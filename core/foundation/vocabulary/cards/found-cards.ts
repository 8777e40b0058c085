// What a message of kind `cards` holds: things to buy, pages, or pictures.

export const AVAILABILITY_LABELS = {
  in_stock: 'In stock',
  out_of_stock: 'Out of stock',
  preorder: 'Pre-order',
} as const;

export interface ProductItem {
  url: string;
  title: string;
  image: string | null;
  price: number | null;
  currency: string | null;
  /** The price as people where the owner lives write it. */
  priceText: string | null;
  /** From 0 to 5. */
  rating: number | null;
  reviews: number | null;
  brand: string | null;
  /** The shop's domain. */
  source: string;
  favicon: string | null;
  availability: keyof typeof AVAILABILITY_LABELS | null;
  condition: 'new' | 'used' | 'refurbished' | null;
  note: string | null;
  location: string | null;
  seller: string | null;
  /** "2026-09-29" */
  postedAt: string | null;
}

export interface PictureItem {
  thumbnail: string;
  /** The picture's own page. */
  url: string;
  title: string;
  creator: string | null;
  license: string;
  licenseUrl: string | null;
  /** The library it comes from. */
  source: string;
}

export type ProductCardsData = {
  layout: 'products' | 'links';
  /** Stands above the cards in place of the message's text. */
  heading?: string;
  query?: string;
  /** What the owner asked for, as the vorl understood it. */
  asked?: string;
  notes?: string[];
  items: ProductItem[];
};

export type PictureCardsData = { layout: 'images'; heading?: string; query: string; items: PictureItem[] };

export type CardsData = ProductCardsData | PictureCardsData;
