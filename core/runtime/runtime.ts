// The table of contents of the running system. `wiring/` builds the services; what they do stands with each of them.

import { Lifecycle } from './lifecycle/lifecycle.ts';
import { everySecond } from './lifecycle/tick.ts';
import { buildDevices, type DevicesOptions } from './wiring/devices.ts';
import { buildGround, type GroundOptions, type Later } from './wiring/ground.ts';
import { buildPeople } from './wiring/people.ts';
import { buildStanding } from './wiring/standing.ts';
import { buildTalk } from './wiring/talk.ts';
import { buildThinking } from './wiring/thinking.ts';
import { offerTools, type ToolsOptions } from './wiring/tools.ts';
import { buildWork } from './wiring/work.ts';
import { buildWorld, type WorldOptions } from './wiring/world.ts';

export interface VorlRuntimeOptions extends GroundOptions, DevicesOptions, WorldOptions, ToolsOptions {}

/** Every service under its own name: `runtime.calls.open(…)` is `open` of `Calls`. */
export type VorlRuntime = ReturnType<typeof buildRuntime>;

/** Builds the services, each after those that it stands on. Nothing runs before `start`. */
export function buildRuntime(options: VorlRuntimeOptions) {
  const ground = buildGround(options, () => later);
  const devices = buildDevices(ground, options);
  const world = buildWorld(ground, devices, options);
  const thinking = buildThinking(ground, devices, world);
  const work = buildWork(ground, devices, world, thinking);
  const talk = buildTalk(ground, devices, world, thinking, work);
  const standing = buildStanding(ground, devices, world, thinking, work);
  const people = buildPeople(ground, devices, thinking, work);
  offerTools(ground, devices, world, thinking, talk, options);
  const steps = everySecond(ground, devices, world, thinking, work, talk, standing);
  const lifecycle = new Lifecycle({ ...ground, steps });

  const services = { ...ground, ...devices, ...world, ...thinking, ...work, ...talk, ...standing, ...people };
  const runtime = { ...services, lifecycle };
  const later: Later = { ...work, ...talk, ...people, runtime };
  return runtime;
}
