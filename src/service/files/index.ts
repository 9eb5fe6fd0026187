import type { HandlerTable } from '../core/dispatcher.ts';
import { attachments } from './attachments.ts';
import { certificates, legalDocuments, logo } from './company-files.ts';
import { fileDialogs } from './dialogs.ts';
import { fileOpening } from './opening.ts';
import { projectFolders } from './project-folder.ts';

export const filesHandlers: HandlerTable[] = [attachments, certificates, legalDocuments, logo, fileDialogs, fileOpening, projectFolders];
