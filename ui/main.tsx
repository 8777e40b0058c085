import { createRoot } from 'react-dom/client';
import { AppRoot } from './shell/app-root.tsx';
import './kit/style.css';

const root = document.getElementById('root');
if (root) createRoot(root).render(<AppRoot />);
