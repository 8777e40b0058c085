import { round2 } from './shape-paths.ts';

export interface Ellipse {
  cx: number;
  cy: number;
  rx: number;
  ry: number;
}

interface LapProps {
  round: Ellipse;
  /** How long one lap takes. */
  seconds: number;
  /** The part of the lap, 0 to 1, that lies behind it at the start. */
  from: number;
}

/** Sends the shape it stands in round an ellipse, from its left end along the lower half, forever. */
export function Lap({ round: { cx, cy, rx, ry }, seconds, from }: LapProps) {
  const path = `M${cx - rx} ${cy}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0`;
  return (
    <animateMotion
      path={path}
      dur={`${seconds}s`}
      begin={`${round2(-from * seconds)}s`}
      repeatCount="indefinite"
    />
  );
}

interface BusyRingProps {
  faceY: number;
  light: string;
  /** The rim that keeps the pale dots visible on a light page. */
  base: string;
  seconds: number;
  opacity: number;
  /** Shows only the half that lies before or behind the body. */
  clipPath: string;
}

/** Three dots circling a vorl that thinks or works. */
export function BusyRing({ faceY, light, base, seconds, opacity, clipPath }: BusyRingProps) {
  const ring: Ellipse = { cx: 50, cy: faceY, rx: 44, ry: 13 };
  return (
    <g clipPath={clipPath} opacity={opacity}>
      <ellipse {...ring} fill="none" stroke={light} strokeWidth={0.9} opacity={0.55} />
      <g stroke={base} strokeWidth={0.7}>
        <circle r={2.6} fill={light}>
          <Lap round={ring} seconds={seconds} from={0} />
        </circle>
        <circle r={1.9} fill="#fff">
          <Lap round={ring} seconds={seconds} from={1 / 3} />
        </circle>
        <circle r={1.9} fill={light} opacity={0.75}>
          <Lap round={ring} seconds={seconds} from={2 / 3} />
        </circle>
      </g>
    </g>
  );
}
