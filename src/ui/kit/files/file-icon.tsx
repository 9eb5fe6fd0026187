import { File, FileArchive, FileSpreadsheet, FileText, Image, type LucideIcon } from 'lucide-react';
import type { Tone } from '../data/choices.ts';
import { isImageFile, isPdfFile } from './file-names.ts';

const FAMILIES: [is: (name: string) => boolean, icon: LucideIcon, tone: Tone][] = [
  [isImageFile, Image, 'blue'],
  [isPdfFile, FileText, 'red'],
  [name => /\.(xlsx?|csv)$/i.test(name), FileSpreadsheet, 'green'],
  [name => /\.(zip|rar|7z|tar|gz)$/i.test(name), FileArchive, 'yellow'],
  [() => true, File, 'gray'],
];

/** Tells the kind of a file by its name. */
export function FileIcon({ name }: { name: string | null | undefined }) {
  const [, Icon, tone] = FAMILIES.find(([is]) => is(name ?? ''))!;
  return <Icon aria-hidden="true" className={`text-${tone}`} />;
}
