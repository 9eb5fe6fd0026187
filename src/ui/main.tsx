import { createRoot } from 'react-dom/client';
import './kit/styles.css';
import './shell/shell.css';
import { startLocale } from './shell/locale.ts';
import { followNamedProjects } from './shell/projects.tsx';
import { Root } from './shell/Root.tsx';

startLocale();
followNamedProjects();
createRoot(document.getElementById('root')!).render(<Root />);
