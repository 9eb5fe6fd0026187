import { clearReportSchedule, startReportSchedule } from '../service/mail/scheduled-report.ts';
import { backupDB, scheduleBackups } from './backups/backups.ts';
import { beforeQuit } from './quit.ts';
import { releaseOwnLocks } from './storage/project-locks.ts';
import { installPendingUpdateOnQuit, keepUpdated } from './updates/operations.ts';

/** What the program does beside the work of its users, and last of all. */
export function startUpkeep(): void {
  beforeQuit(clearReportSchedule);
  beforeQuit(releaseOwnLocks);
  beforeQuit(backupDB);
  beforeQuit(installPendingUpdateOnQuit);
  startReportSchedule();
  scheduleBackups();
  keepUpdated();
}
