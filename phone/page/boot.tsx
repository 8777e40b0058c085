// The phone's page: starts the engine, and puts the same screens as on a computer in front of it.

import { createRoot } from 'react-dom/client';
import { setTransport } from '../../ui/client/transport.ts';
import { APP_VERSION } from '../app-settings.ts';
import { BrainJournal } from '../brain/journal.ts';
import type { PhoneBridge } from '../bridge/bridge.ts';
import { previewBridge } from '../bridge/preview.ts';
import { EngineHost } from '../host/engine-host.ts';
import { localMarks } from '../host/marks.ts';
import { PhoneHost } from '../host/phone-host.ts';
import { ENGINE_LOCK } from '../messages.ts';
import { deviceMemory } from './details.ts';
import { permissionFor } from './notifications.ts';
import { PhoneRoot } from './phone-root.tsx';
import '../../ui/kit/style.css';

/**
 * Taken on an iPhone, and wherever the web view doesn't tell its memory.
 */
const ASSUMED_GB = 4;

// Both answers are needed before anything is built: the bridge decides platform and demo, and the
// journal wants to know whether another page holds the engine.
void Promise.all([findBridge(), isEngineRunning()]).then((found) => boot(...found));

async function findBridge(): Promise<PhoneBridge> {
  if (window.kelvoBridge) return window.kelvoBridge;
  return window.Capacitor?.isNativePlatform()
    ? (await import('../bridge/app.ts')).appBridge
    : previewBridge();
}

async function isEngineRunning(): Promise<boolean> {
  // Without the locks API, or when the query fails, the answer is false and the page boots as if
  // it were alone.
  const locks = await navigator.locks?.query().catch(() => null);
  return locks?.held?.some(({ name }) => name === ENGINE_LOCK) ?? false;
}

function boot(bridge: PhoneBridge, isOpenElsewhere: boolean): void {
  const platform = bridge.platform();
  const demo = platform === 'web';
  const memoryGB = platform === 'ios' ? ASSUMED_GB : (deviceMemory() ?? ASSUMED_GB);
  document.documentElement.dataset.phone = platform;

  const journal = new BrainJournal(localMarks, APP_VERSION, !document.hidden, isOpenElsewhere);
  const host = new PhoneHost({ bridge, memoryGB, journal, marks: localMarks });
  const engine = new EngineHost({
    // A function, so `copiesAhead` is read when the engine host asks, not while the page boots.
    start: () => ({ demo, platform, memoryGB, copiesAhead: host.copies.areAhead }),
    onAsk: (ask, onDelta) => host.handle(ask, onDelta),
  });
  // Has to come before the render, as the screens' requests and `watchNotifications` go through
  // this transport.
  setTransport(engine.transport);

  function leave(): void {
    journal.setFront(false);
    engine.flush();
    if (!demo) host.brain.pause();
  }
  function comeBack(): void {
    journal.setFront(true);
    host.brain.resume();
    engine.visible();
  }
  // Returning to a page can show up as `pageshow` as well as a visibility change, so both lead to
  // the same check of `document.hidden`.
  const follow = () => (document.hidden ? leave() : comeBack());
  document.addEventListener('visibilitychange', follow);
  window.addEventListener('pageshow', follow);
  window.addEventListener('pagehide', leave);
  // The events tell only of changes, so the state at the start is applied by hand.
  follow();

  const notifications = demo ? null : bridge.notifications;
  if (notifications) window.kelvoPhone = { notifications: permissionFor(notifications) };
  const root = document.getElementById('root');
  if (root)
    createRoot(root).render(
      <PhoneRoot engine={engine} host={host} journal={journal} notifications={notifications} />,
    );
}
