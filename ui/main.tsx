import { createRoot } from 'react-dom/client';
import './shell/kit/style.css';

const root = document.getElementById('root');
if (root) createRoot(root).render(<h1>Kelvo</h1>);
