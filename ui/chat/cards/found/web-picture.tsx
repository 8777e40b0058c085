import { type ReactNode, useState } from 'react';
import { pictureSrc } from '../../../markdown/pictures.ts';

interface WebPictureProps {
  address: string | null;
  /** What stands in its place when it can't be had. */
  children: ReactNode;
}

/** A picture from the web, beside words that say all of it. */
export function WebPicture({ address, children }: WebPictureProps) {
  const [isBroken, setIsBroken] = useState(false);
  if (!address || isBroken) return children;
  return (
    <img
      src={pictureSrc(address, { found: true })}
      alt=""
      loading="lazy"
      decoding="async"
      referrerPolicy="no-referrer"
      onError={() => setIsBroken(true)}
    />
  );
}
