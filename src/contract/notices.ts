import type { MessageBox } from '../platform/desktop.ts';
import type { Choice } from '../platform/dialogs.ts';
import type { ImportProgress } from './tile.ts';

export interface UpdateInfo {
  version: string;
  releaseNotes: null;
  releaseDate: string | null;
  size: number | null;
}

/** Everything the service tells a window unasked, with what it carries. */
export interface Notices {
  /** True when the main window was maximised, false when it was restored. */
  'window:maximized': boolean;
  /** A module to switch to. */
  'app:navigate': string;
  'app:open-project': number;
  'updater:available': UpdateInfo;
  'updater:progress': { percent: number; bytesPerSecond: number; transferred: number; total: number };
  'updater:downloaded': UpdateInfo;
  'updater:not-available': undefined;
  'updater:error': { message: string };
  'drawings:upload-progress': { setId: string; phase: 'copying' | 'indexing'; current: number; total: number };
  'drawings:upload-complete': { setId: string; sheetCount: number; pageCount: number };
  'drawings:upload-error': { setId: string; error: string };
  'tile:ingest:event': ImportProgress;
  /** `project`: the open takeoff project, its pages or the recent list. `objects`: another window measured or calibrated. */
  'tile:changed': 'project' | 'objects';
  /** A call was refused because nobody is signed in here any more: the session ended elsewhere, or by time. */
  'session:ended': undefined;
  /** Some window, or the program itself, has written to these tables: what is on screen is read again. */
  'data:changed': { tables: string[]; unaffected?: string[] };
  /** A backup has replaced the database: whatever a window holds belongs to the former one. */
  'data:restored': undefined;
  /** Questions of the desktop, sent to pages that said that they draw them. */
  'desktop:ask': MessageBox & { id: number };
  'desktop:choose': Choice & { id: number };
}
