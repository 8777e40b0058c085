// First, so that the rules of the kit's controls come after those of the plain elements, and win.
import './kit/style.css';
import { createRoot } from 'react-dom/client';
import { beginAnewAfterUpdate } from './shell/after-update.ts';
import { AppRoot } from './shell/app-root.tsx';
import { ignoreInputFromElsewhere } from './shell/input-from-elsewhere.ts';

beginAnewAfterUpdate();
ignoreInputFromElsewhere();
const root = document.getElementById('root');
if (root) createRoot(root).render(<AppRoot />);
