/*
 * Gathers the print functions in one module for a bare test page and, on loading, mounts the
 * dialog host in a new div at the end of the body.
 */
import { createRoot } from 'react-dom/client';
import { DialogHost } from '../../src/ui/kit/dialogs/dialog.tsx';

export { block } from '../../src/ui/kit/print/block.ts';
export { printCurrentView } from '../../src/ui/kit/print/current-view.ts';
export { html, sanitizeHtml } from '../../src/ui/kit/print/html.ts';
export { page } from '../../src/ui/kit/print/page.ts';
export { injectStyle, layOut } from '../../src/ui/kit/print/pagination.ts';
export { wordDocument } from '../../src/ui/kit/print/word.ts';

createRoot(document.body.appendChild(document.createElement('div'))).render(<DialogHost />);
