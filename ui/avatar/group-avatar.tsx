/*
 * Lays out up to four tiles in one badge, with their places kept as fractions of its side so that
 * the same table serves every size. The member count picks the table, and the faces then take its
 * entries by index. Past four members the fourth tile carries a count instead of a face.
 */
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { Avatar } from './avatar.tsx';
import './group-avatar.css';

interface Tile {
  /** Fractions of the badge's side. */
  x: number;
  y: number;
  side: number;
}

interface GroupAvatarProps {
  members: readonly Pick<Vorl, 'id' | 'look' | 'status' | 'name'>[];
  size?: number;
  className?: string;
}

/** The faces of a group's members in one round badge. */
export function GroupAvatar({ members, size = 46, className = '' }: GroupAvatarProps) {
  const crowded = members.length > 4;
  // Five members give three faces and "+2"; four still give four faces, so the count never reads
  // "+1".
  const shown = crowded ? members.slice(0, 3) : members;
  const tiles = groupTiles(members.length);
  // Pixels, never below 8: a 0.48 tile comes to 22 at size 46, while at size 12 it would come to 6
  // and is lifted to 8.
  const atLeastLegible = (fraction: number) => Math.max(8, Math.round(size * fraction));

  return (
    <span className={`ga ${className}`} style={{ width: size, height: size }} aria-hidden="true">
      {shown.map(({ id, look, status, name }, i) => {
        // The cast holds because groupTiles returns at least as many tiles as there are faces; an
        // empty group has one tile and no face.
        const tile = tiles[i] as Tile;
        return (
          <span key={id} className="ga-tile" style={place(tile)}>
            <Avatar
              look={look}
              size={atLeastLegible(tile.side)}
              mood={status === 'paused' ? 'paused' : 'idle'}
              title={name}
              still
            />
          </span>
        );
      })}
      {crowded && (
        <span
          className="ga-tile ga-more"
          style={{ ...place(tiles[3] as Tile), fontSize: atLeastLegible(0.2) }}
        >
          +{members.length - 3}
        </span>
      )}
    </span>
  );
}

/** Where the faces of a group stand in its badge, for the given number of members. */
function groupTiles(members: number): Tile[] {
  if (members <= 1) return [{ x: 0.1, y: 0.1, side: 0.8 }];
  if (members === 2) {
    return [
      { x: 0.02, y: 0.1, side: 0.58 },
      { x: 0.4, y: 0.32, side: 0.58 },
    ];
  }
  if (members === 3) {
    return [
      { x: 0.25, y: 0.02, side: 0.5 },
      { x: 0, y: 0.46, side: 0.5 },
      { x: 0.5, y: 0.46, side: 0.5 },
    ];
  }
  return [
    { x: 0.02, y: 0.02, side: 0.48 },
    { x: 0.5, y: 0.02, side: 0.48 },
    { x: 0.02, y: 0.5, side: 0.48 },
    { x: 0.5, y: 0.5, side: 0.48 },
  ];
}

function place({ x, y, side }: Tile) {
  return { left: percent(x), top: percent(y), width: percent(side), height: percent(side) };
}

const percent = (fraction: number) => `${Math.round(fraction * 100)}%`;
