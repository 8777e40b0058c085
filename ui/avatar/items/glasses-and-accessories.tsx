/*
 * Draws glasses and head accessories as SVG parts, each picked by a switch on its kind. Glasses
 * are laid out from the point between the lenses and the distance between them; accessories are
 * placed from the top of the head, the height of the face or both. No state is kept, so the
 * caller's numbers alone decide the place. An accessory kind without a drawing yields null, while
 * unnamed glasses fall to the rectangular frame.
 */
import type { VorlAccessory, VorlGlasses } from '../../../core/foundation/vocabulary/look.ts';
import { heartPath, starPath } from '../body/shape-paths.ts';
import './glasses-and-accessories.css';

const FRAME = '#2B2C36';
const GOLD_RIM = '#D9A441';

/**
 * cx and cy give the point midway between the lenses, gap the distance from one lens centre to the
 * other.
 */
interface GlassesProps {
  kind: VorlGlasses;
  cx: number;
  cy: number;
  gap: number;
}

/**
 * With cx 50 and gap 22 the lenses stand at 39 and 61, and the round bridge runs from 46 to 54.
 * gap has to exceed twice the bridge's out, 15.2 for the rectangular frame, or the ends would
 * cross. The lens x is also the React key.
 */
export function Glasses({ kind, cx, cy, gap }: GlassesProps) {
  const [left, right] = [cx - gap / 2, cx + gap / 2];
  const lenses = [left, right];
  /** The bridge leaves each lens `out` from its centre and `up` above it, and arches to `peak`. */
  const bridge = (out: number, up: number, peak: number) =>
    `M${left + out} ${cy - up}Q${cx} ${cy - peak} ${right - out} ${cy - up}`;

  switch (kind) {
    case 'none':
      return null;
    // The bridge's peak is a control point, so the line itself rises halfway between up and peak:
    // here 2.5 above cy.
    case 'round':
      return (
        <g fill="none" stroke={FRAME} strokeWidth={2}>
          {lenses.map((x) => (
            <circle key={x} cx={x} cy={cy} r={7} fill="#fff" fillOpacity={0.16} />
          ))}
          <path d={bridge(7, 1, 4)} />
        </g>
      );
    case 'heart':
      return (
        <g fill="none" stroke="#E4508A" strokeWidth={1.9} strokeLinejoin="round">
          {lenses.map((x) => (
            <path key={x} d={heartPath(x, cy - 0.2, 8.2)} fill="rgba(255,111,168,0.3)" />
          ))}
          <path d={bridge(6, 1.6, 4.8)} />
        </g>
      );
    case 'star':
      return (
        <g fill="none" stroke="#E0A21B" strokeWidth={1.9} strokeLinejoin="round">
          {lenses.map((x) => (
            <path key={x} d={starPath(x, cy + 0.6, 9.6, 4.6)} fill="rgba(255,214,107,0.36)" />
          ))}
          <path d={bridge(6, 1.6, 4.8)} />
        </g>
      );
    // Uses the right lens only and no bridge. The chain starts 5.6 out and 5.6 down, which is 7.9
    // from the centre and so on the rim of radius 8.
    case 'monocle':
      return (
        <g fill="none" stroke={GOLD_RIM} strokeLinecap="round">
          <circle cx={right} cy={cy} r={8} fill="#fff" fillOpacity={0.18} strokeWidth={1.9} />
          <path
            d={`M${right - 4.6} ${cy - 3.6}A6 6 0 0 1 ${right - 1.6} ${cy - 5.4}`}
            stroke="#fff"
            strokeWidth={1.2}
            opacity={0.8}
          />
          <path
            d={`M${right + 5.6} ${cy + 5.6}c4.4 6.4 -1.6 14.4 1.4 21.4`}
            strokeWidth={1}
            strokeDasharray="1.6 1.2"
          />
        </g>
      );
    // Takes shades and any kind not named above; they share the frame and differ in the fill.
    // Shades also get a glint on each lens, both joined into a single path.
    default:
      return (
        <g fill="none" stroke={FRAME} strokeWidth={2}>
          {lenses.map((x) => (
            <rect
              key={x}
              x={x - 7.6}
              y={cy - 6}
              width={15.2}
              height={12}
              rx={3.6}
              {...(kind === 'shades' ? { fill: '#1C1D26' } : { fill: '#fff', fillOpacity: 0.16 })}
            />
          ))}
          <path d={bridge(7.6, 1.5, 4)} />
          {kind === 'shades' && (
            <path
              d={lenses.map((x) => `M${x - 4.5} ${cy - 3}l3.5 3.5`).join('')}
              stroke="#fff"
              strokeWidth={1.4}
              strokeLinecap="round"
              opacity={0.55}
            />
          )}
        </g>
      );
  }
}

interface AccessoryProps {
  kind: VorlAccessory;
  top: number;
  /**
   * Read only by the headphones and the scarf; the other drawings are placed from top alone.
   */
  faceY: number;
}

/** Drawn for a head centred at x 50; the avatar moves and turns it to where the body has its head. */
export function Accessory({ kind, top, faceY }: AccessoryProps) {
  switch (kind) {
    case 'bow':
      return <Bow top={top} />;
    case 'beret':
      return <Beret top={top} />;
    case 'headphones':
      return <Headphones top={top} faceY={faceY} />;
    case 'sprout':
      return <Sprout top={top} />;
    case 'scarf':
      return <Scarf faceY={faceY} />;
    case 'crown':
      return <Crown top={top} />;
    case 'flower':
      return <Flower top={top} />;
    case 'halo':
      return <Halo top={top} />;
    default:
      return null;
  }
}

/**
 * Both loops start and end at the origin, and the knot comes last to cover the point where they
 * meet.
 */
function Bow({ top }: { top: number }) {
  const loop = 'M0 0C-8 -7 -13 -2 -11 4C-9 9.5 -3 6 0 0Z';
  return (
    <g transform={`translate(64 ${top + 3}) rotate(18)`}>
      <g fill="#FF6FA8">
        <path d={loop} />
        <path d={loop} transform="scale(-1 1)" />
      </g>
      <circle r={2.8} fill="#E4508A" />
    </g>
  );
}

/**
 * The stem ends at -8.5, just below the cap's highest point at -8.75, so the cap drawn over it
 * leaves no gap.
 */
function Beret({ top }: { top: number }) {
  return (
    <g transform={`translate(48 ${top + 3.5}) rotate(-14)`}>
      <rect x={-1.6} y={-12.5} width={3.2} height={4} rx={1.4} fill="#C2383D" />
      <path d="M-21 1C-19 -12 19 -12 21 1C12 5 -12 5 -21 1Z" fill="#E5484D" />
    </g>
  );
}

/**
 * The band and the outer cups get no colour here; that is left to the vorl-headphones class. The
 * zero fill opacity keeps the open band from being filled in. Its control points lie 16 above top,
 * but the curve climbs only three quarters of the way to them: with top 20 and faceY 44 it peaks
 * at 13.25.
 */
function Headphones({ top, faceY }: { top: number; faceY: number }) {
  return (
    <>
      <g className="vorl-headphones">
        <path
          d={`M16.5 ${faceY - 3}C16.5 ${top - 16} 83.5 ${top - 16} 83.5 ${faceY - 3}`}
          fillOpacity={0}
          strokeWidth={4}
          strokeLinecap="round"
        />
        <rect x={10} y={faceY - 13} width={11} height={21} rx={5.5} strokeWidth={0} />
        <rect x={79} y={faceY - 13} width={11} height={21} rx={5.5} strokeWidth={0} />
      </g>
      <g fill="#7C8BFF">
        <rect x={13} y={faceY - 9} width={5} height={13} rx={2.5} />
        <rect x={82} y={faceY - 9} width={5} height={13} rx={2.5} />
      </g>
    </>
  );
}

/**
 * The stem starts 3 below top, so it is rooted in the head, and the leaves grow from points on it
 * at -9 and -11.
 */
function Sprout({ top }: { top: number }) {
  return (
    <g transform={`translate(50 ${top})`}>
      <path d="M0 3C0 -3 -1 -7 0 -12" fill="none" stroke="#3FAE6A" strokeWidth={2.4} strokeLinecap="round" />
      <path d="M0 -9C-3 -15 -10 -14.5 -12 -7.5C-8 -4.5 -3 -5 0 -9Z" fill="#5CCB8A" />
      <path d="M0 -11C2.5 -18 11 -18.5 14 -10C9.5 -6 3.5 -6.5 0 -11Z" fill="#6FD99A" />
    </g>
  );
}

/**
 * The hanging end is drawn first, so that the wrap covers its upper edge. The wrap reaches from 19
 * to 81, even about the head's middle at 50.
 */
function Scarf({ faceY }: { faceY: number }) {
  return (
    <g transform={`translate(0 ${faceY + 17})`}>
      <g strokeWidth={1.6} strokeLinejoin="round">
        <path d="M59 10L64 25L72 22L68 9Z" fill="#F0603E" stroke="#F0603E" />
        <path d="M19 0C35 7 65 7 81 0L81 8C65 15 35 15 19 8Z" fill="#FF7A59" stroke="#FF7A59" />
      </g>
      <path
        d="M33 4.5L31.6 11.2M44 6L43.3 12.6M56 6L56.7 12.6M67 4.5L68.4 11.2"
        stroke="#fff"
        strokeWidth={1.6}
        opacity={0.45}
      />
    </g>
  );
}

/**
 * Points and jewels are laid out evenly about x 0, so moving the group to 50 centres them on the
 * head.
 */
function Crown({ top }: { top: number }) {
  return (
    <g transform={`translate(50 ${top - 1})`}>
      <path
        d="M-12 0L-13.5 -11L-6 -5L0 -13.5L6 -5L13.5 -11L12 0Z"
        fill="#FFCC4D"
        stroke="#EDB230"
        strokeWidth={1.2}
        strokeLinejoin="round"
      />
      <circle cy={-4.2} r={1.7} fill="#FF6FA8" />
      <circle cx={-7.5} cy={-3} r={1.2} fill="#7CC8FF" />
      <circle cx={7.5} cy={-3} r={1.2} fill="#7CC8FF" />
    </g>
  );
}

/**
 * Turns in degrees: 0, 51.4, 102.9 and so on up to 308.6. No two are equal, so they also serve as
 * React keys.
 */
const SEVEN_PETALS = Array.from({ length: 7 }, (_, k) => (k * 360) / 7);

/**
 * One petal, drawn above the origin, is repeated at each turn about it. Its inner end at -0.4 lies
 * under the yellow centre of radius 2.7, which is why the centre comes last.
 */
function Flower({ top }: { top: number }) {
  return (
    <g transform={`translate(34 ${top + 7}) rotate(-12) scale(1.22)`}>
      <ellipse rx={4.6} ry={2.1} transform="translate(7.4 2.4) rotate(22)" fill="#5CCB8A" />
      <g fill="#fff" stroke="#FFBBD6" strokeWidth={0.7}>
        {SEVEN_PETALS.map((turn) => (
          <ellipse key={turn} cy={-4.7} rx={2.6} ry={4.3} transform={`rotate(${turn})`} />
        ))}
      </g>
      <circle r={2.7} fill="#FFD23F" stroke="#F0B429" strokeWidth={0.7} />
    </g>
  );
}

/**
 * The ring is drawn twice: the wide pale stroke lies beneath and shows 1.75 past the solid one on
 * each side, as a glow. Its lowest edge is still 1.25 above top, so the halo floats clear of the
 * head.
 */
function Halo({ top }: { top: number }) {
  return (
    <g transform={`translate(50 ${top})`} fill="none">
      <ellipse cy={-9} rx={14.5} ry={4.5} stroke="#FFE27A" strokeWidth={6.5} opacity={0.35} />
      <ellipse cy={-9} rx={14.5} ry={4.5} stroke="#FFD23F" strokeWidth={3} />
      <path d="M-12 -10.4Q-7 -13 0 -13.4" stroke="#FFF6C9" strokeWidth={1.1} strokeLinecap="round" />
    </g>
  );
}
