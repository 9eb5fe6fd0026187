import { clearReportSchedule, startReportSchedule } from '../service/mail/scheduled-report.ts';
import { mailsFinished } from '../service/mail/send.ts';
import { backUpUnattended, scheduleBackups } from './backups/backups.ts';
import { beforeQuit } from './quit.ts';
import { releaseOwnLocks } from './storage/project-locks.ts';
import { installPendingUpdateOnQuit, keepUpdated } from './updates/operations.ts';

/** Starts the background jobs and registers the shutdown steps. */
export function startUpkeep(): void {
  beforeQuit(clearReportSchedule);
  beforeQuit(releaseOwnLocks);
  beforeQuit(backUpUnattended);
  beforeQuit(mailsFinished);
  beforeQuit(installPendingUpdateOnQuit);
  startReportSchedule();
  scheduleBackups();
  keepUpdated();
}
