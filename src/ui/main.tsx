import { createRoot } from 'react-dom/client';
import './kit/styles.css';
import './shell/shell.css';
import { watchErrors } from './shell/errors.ts';
import { startFont } from './shell/fonts.ts';
import { startLocale } from './shell/locale.ts';
import { followWrites } from './shell/notices.ts';
import { guardNumbers } from './shell/number-guards.ts';
import { followNamedProjects } from './shell/projects.tsx';
import { Root } from './shell/Root.tsx';

watchErrors();
startLocale();
startFont();
guardNumbers();
followWrites();
followNamedProjects();
createRoot(document.getElementById('root')!).render(<Root />);
