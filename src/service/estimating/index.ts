import type { HandlerTable } from '../core/dispatcher.ts';
import { estimateBenchmarks } from './benchmarks.ts';
import { burdenRates } from './burden-rates.ts';
import { buyout } from './buyout.ts';
import { estimateCopies } from './copies.ts';
import { estimateExports } from './exports.ts';
import { libraryMatching, rateLibrary } from './library.ts';
import { libraryScopeRepair } from './library-scopes.ts';
import { estimatePushes } from './pushes.ts';
import { estimateRecords } from './records.ts';
import { sampleProject } from './sample-project.ts';
import { takeoffImport, takeoffSessions } from './takeoff.ts';
import { estimateTemplates } from './templates.ts';
import { estimateTrees } from './tree.ts';

export const estimatingHandlers: HandlerTable[] = [
  estimateTrees,
  estimateRecords,
  estimateCopies,
  estimatePushes,
  estimateBenchmarks,
  estimateExports,
  estimateTemplates,
  takeoffImport,
  buyout,
  sampleProject,
  rateLibrary,
  libraryMatching,
  libraryScopeRepair,
  burdenRates,
  takeoffSessions,
];
