/** Files of the user: shown, attached, named. */

export { useDrop } from './drop.ts';
export { FileField, type FileFieldProps, type PickedFile } from './file-field.tsx';
export { FileIcon } from './file-icon.tsx';
export { cleanFileName, fileName, isImageFile, isPdfFile, sizeText } from './file-names.ts';
export { FilePreviewModal, type FilePreviewProps, openInDefaultApp, previewFile } from './file-preview.tsx';
export { extractPdfText, openPdf, pdfErrorText } from './pdf.ts';
export { PdfViewer } from './pdf-viewer.tsx';
