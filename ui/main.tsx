// First, so that the rules of the kit's controls come after those of the plain elements, and win.
import './kit/style.css';
import { createRoot } from 'react-dom/client';
import { beginAnewAfterUpdate } from './shell/after-update.ts';
import { AppRoot } from './shell/app-root.tsx';
import { ignoreClicksFromElsewhere } from './shell/clicks-from-elsewhere.ts';
import { ignoreKeysFromElsewhere } from './shell/keys-from-elsewhere.ts';

beginAnewAfterUpdate();
ignoreKeysFromElsewhere();
ignoreClicksFromElsewhere();
const root = document.getElementById('root');
if (root) createRoot(root).render(<AppRoot />);
