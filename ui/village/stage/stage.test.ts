/*
 * Runs a real stage on fake time and checks what it writes to its elements, where its camera
 * stands and when it sleeps. Before each test a fresh `stage` is attached and given a narrow view;
 * `addVorl` and `addSails` put things on it, and `pass` lets its frames run. Between two calls of
 * `pass` no frame happens, and several tests rely on that. The last ones check the view's fit, the
 * wander plan and the signs as plain functions, without the stage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { steps } from '../world/numbers.ts';
import { fitVillage } from './camera.ts';
import { hangSigns } from './signs.ts';
import { VillageStage } from './stage.ts';
import { makeWanderPlan, samplePlan } from './wander.ts';

// With its functions emptied, attaching needs no observers or media queries, and the tests call
// the stage's methods themselves.
vi.mock('./stage-input.ts');

let stage: VillageStage;

/**
 * Has only the attribute methods. `setAttribute` is a spy, so that writes can be counted.
 */
function element() {
  const attributes = new Map<string, string>();
  return {
    getAttribute: (name: string) => attributes.get(name) ?? null,
    setAttribute: vi.fn((name: string, value: string) => void attributes.set(name, value)),
    removeAttribute: (name: string) => void attributes.delete(name),
  };
}

const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
/**
 * The only timer here is the stage's next frame, so none pending means that it sleeps.
 */
const isAsleep = () => vi.getTimerCount() === 0;

function addVorl(emerge: boolean) {
  const rest = { x: 66, y: 0 };
  const parts = {
    root: element(),
    held: element(),
    body: element(),
    hand: element(),
    shadow: element(),
    onInside: vi.fn(),
  };
  const plan = makeWanderPlan(1, { x0: 45, x1: 87, y0: -6, y1: 11 }, rest);
  stage.addRig(
    { ...parts, id: 'pip', plan, door: { x: 0, y: 0 }, rest, bench: 1, size: 62, order: 0, emerge },
    { here: 'idle', hot: false },
  );
  // The first number in the transform. The pattern takes no minus sign, so this holds only for x
  // from 0 up.
  return { ...parts, x: () => Number(/[\d.]+/.exec(parts.root.getAttribute('transform') ?? '')) };
}

function addSails() {
  const sails = element();
  stage.animate(sails, { kind: 'spin', period: 45, base: 'translate(1 2)' });
  return sails;
}

beforeEach(() => {
  vi.useFakeTimers();
  // Frames come as timers of 16 ms, so advancing the fake time also draws.
  vi.stubGlobal('requestAnimationFrame', (frame: FrameRequestCallback) =>
    setTimeout(() => frame(performance.now()), 16),
  );
  stage = new VillageStage({ onFit() {}, onEdges() {}, onLook() {} });
  stage.attach(element() as unknown as HTMLElement);
  stage.setSize(390, 844);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('draws about 15 frames a second, and 30 while a vorl is out', () => {
  const sails = addSails();
  const framesInASecond = () => {
    sails.setAttribute.mockClear();
    pass(1);
    return sails.setAttribute.mock.calls.length;
  };
  // The sails are written once a frame. A frame may come 3 ms early, so with ticks of 16 ms one is
  // drawn every 64 ms, about 15.6 a second, and every 32 ms with a vorl out, about 31. A precision
  // of -1 allows a difference below 5.
  expect(framesInASecond()).toBeCloseTo(15, -1);
  addVorl(false);
  expect(framesInASecond()).toBeCloseTo(30, -1);
});

test('sleeps while unseen and after three quiet minutes, and goes on where it stopped', () => {
  addSails();
  pass(1);
  stage.setSeen(false);
  pass(3600);
  expect(isAsleep()).toBe(true);
  stage.setSeen(true);
  pass(1);
  // One second before the hour unseen and one after it; the hour itself doesn't count.
  expect(stage.time).toBeCloseTo(2, 0);

  pass(181);
  expect(isAsleep()).toBe(true);
  stage.poke();
  expect(isAsleep()).toBe(false);
});

test('a vorl that is sent in halfway out turns back where it stands', () => {
  const pip = addVorl(true);
  pass(1.7);
  const turnedAt = pip.x();
  // About halfway from the door at 0 to the rest at 66.
  expect(turnedAt).toBeCloseTo(33, -1);
  stage.setRig('pip', { here: 'inside', hot: false });
  pass(0.2);
  // So short a way back shows that it walks from where it stood and doesn't jump to the door.
  expect(turnedAt - pip.x()).toBeCloseTo(1, 0);
  pass(3);
  expect(pip.onInside).toHaveBeenCalledOnce();
  expect(pip.root.getAttribute('opacity')).toBe('0');
});

test('a vorl that is pointed at or held stays, and settles when it is let go', () => {
  const pip = addVorl(false);
  stage.setRig('pip', { here: 'idle', hot: true });
  pass(0.1);
  const stood = pip.x();
  pass(20);
  // No time passes between letting it cool and lifting it, so it has no frame in which to walk
  // off.
  stage.setRig('pip', { here: 'idle', hot: false });
  stage.setHeld('pip', { dx: 0, dy: -100 });
  pass(20);
  expect(pip.x()).toBe(stood);
  stage.setHeld('pip', null);
  pass(0.1);
  expect(pip.held.getAttribute('transform')).not.toBeNull();
  pass(0.8);
  expect([pip.held.getAttribute('transform'), pip.shadow.getAttribute('transform')]).toEqual([null, null]);
});

test('nudges add up, and a fling stops at the edge', () => {
  // The camera hasn't moved yet between these calls, so each must add to the goal of the last: 90,
  // 180, 270.
  for (const _ of [1, 2, 3]) stage.glideBy(90);
  pass(2);
  expect(stage.cameraX).toBe(270);
  stage.drag(200);
  stage.release(2400);
  pass(2);
  // 380 is the range of this view. Nothing is animated here, so the stage sleeps as soon as the
  // camera rests.
  expect([stage.cameraX, isAsleep()]).toEqual([380, true]);
});

test('with reduced motion all comes to rest at once, and the camera jumps', () => {
  const [sails, pip] = [addSails(), addVorl(true)];
  pass(1);
  stage.setReduced(true);
  stage.glide(100);
  // Checked before any frame can run: the calls themselves must bring everything to rest.
  expect([sails.getAttribute('transform'), pip.x(), stage.cameraX]).toEqual(['translate(1 2)', 66, 100]);
  pass(0.1);
  expect(isAsleep()).toBe(true);
});

test.each([
  [1280, 720, { visible: 1102, range: 49, top: 58, bottom: 678 }],
  [390, 844, { visible: 440, range: 380, top: -52, bottom: 900 }],
  [2400, 800, { visible: 1200, range: 0, top: 130, bottom: 530 }],
])('a view of %d by %d shows %o', (width, height, expected) => {
  // In each row half of `visible` and `range` add up to 600, so a wider view leaves less to pan.
  const rounded = Object.entries(fitVillage(width, height)).map(([name, value]) => [name, Math.round(value)]);
  expect(Object.fromEntries(rounded)).toMatchObject(expected);
});

test('a vorl wanders near its house without ever jumping, also where its routine starts again', () => {
  const region = { x0: 0, x1: 42, y0: 0, y1: 17 };
  const plan = makeWanderPlan(7, region, { x: 21, y: 6 });
  // Five seconds more than the plan is long, so that the samples cross its restart.
  const way = steps(0, plan.length + 5, 0.05).map((time) => samplePlan(plan, time));
  const strides = way
    .slice(1)
    .map(({ x, y }, at) => Math.hypot(x - (way[at]?.x ?? 0), y - (way[at]?.y ?? 0)));
  expect(Math.max(...strides)).toBeLessThan(1.1);
  // Without a lower bound, a vorl that stands still would pass too.
  expect(Math.max(...strides)).toBeGreaterThan(0.3);
  expect(way.filter(({ x, y }) => x < 0 || x > 42 || y < 0 || y > 17)).toEqual([]);
});

test('work signs stay inside a narrow view, point at their vorls and cover neither each other nor a vorl', () => {
  const signOver = (x: number, y: number) => {
    const style = new Map<string, string>();
    return {
      style,
      head: { x, y },
      element: {
        style: { setProperty: style.set.bind(style) },
        toggleAttribute: style.set.bind(style),
      } as never,
    };
  };
  const signs = [signOver(20, 380), signOver(200, 420), signOver(380, 400), signOver(100, 200)];
  hangSigns(signs, [{ x: 120, y: 170 }], 390);
  const told = ({ style }: (typeof signs)[number]) => [
    ...[style.get('data-mark'), style.get('--tail'), style.get('--raised')],
  ];
  // Signs hang from the lowest head up. The first is 248 wide, so its middle can't be left of 124,
  // and the tail reaches back 104 to the head at 20. It rises 30 to clear the sign at 420, whose
  // top is at 350. The third would have to rise 50, more than the 40 allowed, and becomes a mark.
  // The fourth rises 30 over the idle head at 170.
  expect(signs.map(told)).toEqual([
    [false, '-104px', '30px'],
    [false, '0px', '0px'],
    [true, '8px', '0px'],
    [false, '-24px', '30px'],
  ]);
});
