/** The last part of a path of any system. */
export const fileName = (path: string | null | undefined): string => (path ?? '').split(/[\\/]/).pop() ?? '';

/** Makes a text safe as a file name by replacing invalid characters with `sign`. */
export const cleanFileName = (text: string, sign = '-'): string => text.replace(/[/\\?%*:|"<>]/g, sign);

/** "512 B", "1.5 KB", "2.0 MB"; empty if the size is unknown. */
export function sizeText(bytes: number | null | undefined): string {
  if (!bytes) return '';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 * 1024 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}

export const isImageFile = (name: string | null | undefined): boolean => /\.(png|jpe?g|gif|webp|bmp|svg)$/i.test(name ?? '');
export const isPdfFile = (name: string | null | undefined): boolean => /\.pdf$/i.test(name ?? '');
