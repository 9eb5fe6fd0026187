import { createRoot } from 'react-dom/client';
import { api } from './api.ts';
import './kit/styles.css';
import './shell/shell.css';
import { watchErrors } from './shell/errors.ts';
import { startFont } from './shell/fonts.ts';
import { startLocale } from './shell/locale.ts';
import { MainLayout } from './shell/MainLayout.tsx';
import { followWrites } from './shell/notices.ts';
import { guardNumbers } from './shell/number-guards.ts';
import { PopOut } from './shell/PopOut.tsx';
import { followNamedProjects } from './shell/projects.tsx';
import { Root } from './shell/Root.tsx';
import { openModule } from './shell/state.ts';

watchErrors();
startLocale();
startFont();
guardNumbers();
followWrites();
followNamedProjects();
api.onNavigate(openModule);

const asked = new URLSearchParams(location.search);
const content = asked.get('popout') === '1' ? <PopOut title={asked.get('title') ?? 'Takeoff'} /> : <MainLayout />;
createRoot(document.getElementById('root')!).render(<Root>{content}</Root>);
