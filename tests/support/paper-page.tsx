import { createRoot } from 'react-dom/client';
import { DialogHost } from '../../src/ui/kit/dialog.tsx';

export { block } from '../../src/ui/kit/documents/block.ts';
export { printCurrentView } from '../../src/ui/kit/documents/current-view.ts';
export { html, safeLink, sanitizeHtml } from '../../src/ui/kit/documents/html.ts';
export { page } from '../../src/ui/kit/documents/page.ts';
export { injectStyle, layOut } from '../../src/ui/kit/documents/pagination.ts';
export { wordDocument } from '../../src/ui/kit/documents/word.ts';

createRoot(document.body.appendChild(document.createElement('div'))).render(<DialogHost />);
