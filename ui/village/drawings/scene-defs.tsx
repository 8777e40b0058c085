// What a view defines once and uses many times: gradients, and the props that stand all over the meadow.

import { memo } from 'react';
import { mixColor } from '../../avatar/colors.ts';
import { shading } from '../light/palette.ts';
import { MEADOW } from './landscape/land.tsx';
import { Bush, FlowerBed, Pine, Tree } from './plants.tsx';
import { Bench, Lamp, Rock } from './props.tsx';
import type { Lit } from './scene-kit.tsx';
import { useSceneIds } from './scene-kit.tsx';

/**
 * Without an opacity the attribute is left out, and the stop is opaque.
 */
type Stop = [offset: number, color: string, opacity?: number];

/**
 * Offsets serve as React keys, so no two stops of one gradient may share an offset.
 */
const stops = (...list: Stop[]) =>
  list.map(([offset, color, opacity]) => (
    <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />
  ));

/**
 * Measured in the box of the shape that is filled, so each shape gets the whole gradient; `x2: 0`
 * overrides the default sideways run.
 */
const DOWNWARDS = { x2: 0, y2: 1 };
/**
 * Measured in the drawing's own coordinates instead, so shapes filled with it share one continuous
 * gradient wherever they lie.
 */
const between = (y1: number, y2: number) => ({ gradientUnits: 'userSpaceOnUse', x2: 0, y1, y2 });

/**
 * `memo` compares `p` by identity: a new palette object redraws every definition, and one changed
 * in place would go unnoticed. The suffix still gets through, since context passes `memo`.
 */
export const SceneDefs = memo(function SceneDefs({ p, top }: Lit & { top: number }) {
  // Whoever uses these ids must sit under the same `SceneSuffix`, or the references find nothing.
  const { id } = useSceneIds();
  return (
    <defs>
      <linearGradient id={id('backdrop')} {...between(top, 332)}>
        {stops([0, p.backdropTop], [0.55, p.backdropMid], [1, p.backdropBottom])}
      </linearGradient>
      <linearGradient id={id('meadow')} {...between(312, 1000)}>
        {stops(
          [0, p.grassLight],
          [0.3, p.grass],
          [1, shading(p).detail(p.grassDark, p.snow > 0 ? 0.03 : 0.1 + 0.3 * p.bloom)],
        )}
      </linearGradient>
      <radialGradient id={id('sunlit')}>
        {stops([0.3, p.grassLight, 0.7], [1, p.grassLight, 0])}
      </radialGradient>
      <radialGradient id={id('shaded')}>{stops([0.3, p.grassDark, 0.6], [1, p.grassDark, 0])}</radialGradient>
      <linearGradient id={id('slope')} {...DOWNWARDS}>
        {stops([0, p.grassLight, 0.42], [0.6, p.grassLight, 0])}
      </linearGradient>
      <linearGradient id={id('cloud')} {...DOWNWARDS}>
        {stops([0.45, p.cloud], [1, mixColor(p.cloud, p.backdropMid, 0.55)])}
      </linearGradient>
      <radialGradient id={id('glow')}>
        {stops([0, '#ffe6a0', 0.7], [0.45, '#ffd877', 0.26], [1, '#ffd877', 0])}
      </radialGradient>
      <radialGradient id={id('orb')}>
        {stops([0, p.orbGlow, 0.7], [0.45, p.orbGlow, 0.26], [1, p.orbGlow, 0])}
      </radialGradient>
      <linearGradient id={id('beam')}>{stops([0, '#fff3b8'], [1, '#fff3b8', 0])}</linearGradient>
      <linearGradient id={id('haze')} {...DOWNWARDS}>
        {stops([0, p.backdropBottom, 0], [1, p.backdropBottom, 0.9])}
      </linearGradient>
      <linearGradient id={id('mist')} {...DOWNWARDS}>
        {stops([0, p.mist, 0], [0.5, p.mist, 0.6], [1, p.mist, 0])}
      </linearGradient>
      <clipPath id={id('land')}>
        <path d={MEADOW} />
      </clipPath>
      <PropDefs p={p} />
    </defs>
  );
});

/** The props that `PropUse` places: all of them, or those named. */
export function PropDefs({ p, names }: Lit & { names?: string[] }) {
  // The keys become the ids that `PropUse` refers to, so renaming one means renaming its uses.
  // These are only elements so far; a prop left out below is never rendered.
  const props = {
    tree0: <Tree p={p} kind={0} />,
    tree1: <Tree p={p} kind={1} />,
    tree2: <Tree p={p} kind={2} />,
    pine: <Pine p={p} />,
    bush: <Bush p={p} />,
    bushFlowers: <Bush p={p} flowers />,
    rock: <Rock p={p} />,
    lamp: <Lamp p={p} />,
    bench: <Bench p={p} />,
    bed0: <FlowerBed p={p} seed={0} />,
    bed1: <FlowerBed p={p} seed={3} />,
    bed2: <FlowerBed p={p} seed={6} />,
  };
  // Without `names` the lookup gives undefined, and `??` lets every prop through. An empty list
  // gives false, which `??` keeps, so nothing is defined; `||` would wrongly define them all.
  const wanted = Object.entries(props).filter(([name]) => names?.includes(name) ?? true);
  const { id } = useSceneIds();
  return (
    <defs>
      {wanted.map(([name, drawing]) => (
        <g key={name} id={id(name)}>
          {drawing}
        </g>
      ))}
    </defs>
  );
}
