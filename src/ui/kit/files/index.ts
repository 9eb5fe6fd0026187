/** Files of the user: shown, attached, named. */

export { useDrop } from './drop.ts';
export { choosePath, saveTextAs } from './file-dialogs.ts';
export { FileField, type PickedFile } from './file-field.tsx';
export { FileIcon } from './file-icon.tsx';
export { cleanFileName, fileName, isImageFile, isPdfFile, sizeText } from './file-names.ts';
export { openInDefaultApp, previewFile } from './file-preview.tsx';
export { extractPdfText, openPdf, pdfErrorText } from './pdf.ts';
