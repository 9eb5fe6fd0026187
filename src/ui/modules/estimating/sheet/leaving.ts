import { confirm } from '../../../kit/index.ts';
import type { Editor } from '../store.ts';

/** Whether the formula sheet may go. Nothing stores it, so work that is neither exported nor pushed is lost with it. */
export const mayDropSheet = async (editor: Editor): Promise<boolean> =>
  !editor.getState().sheetUnsaved ||
  confirm({
    title: 'Discard the sheet?',
    message: 'The sheet is not saved with the estimate. Export it or push its rows to keep your work.',
    confirmLabel: 'Discard sheet',
    cancelLabel: 'Keep editing',
    defaultNo: true,
    danger: true,
  });
