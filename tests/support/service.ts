import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Api } from '../../src/contract/index.ts';
import { hostHandlers } from '../../src/host/handlers.ts';
import { openCompany } from '../../src/host/open-company.ts';
import { explainFailure } from '../../src/host/storage/lost-folder.ts';
import type { Desktop, DesktopWindow, MessageBox } from '../../src/platform/desktop.ts';
import type { Connection } from '../../src/service/core/caller.ts';
import { closeDatabase, run, value } from '../../src/service/core/database.ts';
import { setDesktop } from '../../src/service/core/desktop.ts';
import { dispatch, serve } from '../../src/service/core/dispatcher.ts';
import { setErrorLogFolder } from '../../src/service/core/errors.ts';
import { handlers } from '../../src/service/handlers.ts';
import { apiOver } from '../../src/ui/api.ts';

interface TestWindow {
  /** Answers the next chooser that an operation opens; null closes it. */
  choose(...paths: (string | null)[]): void;
  /** Answers the next message box with this button. */
  press(button: number): void;
  /** What was pushed to the window. */
  notices: { name: string; payload: unknown }[];
  /** What operations asked the desktop to open or show. */
  opened: string[];
  asked: MessageBox[];
  connection: Connection;
}

export interface TestService {
  api: Api;
  window: TestWindow;
  userData: string;
  close(): void;
}

/** Arguments and responses are serialised, as they are between a window and the service. */
const apiOf = (connection: Connection): Api =>
  apiOver(async (method, args) => {
    const sent = JSON.parse(JSON.stringify(args), (_key, part) => (part?.$bytes ? Buffer.from(part.$bytes, 'base64') : part)) as unknown[];
    return JSON.parse(await dispatch(connection, method, sent));
  });

interface ServiceOptions {
  userData?: string;
  signedIn?: boolean;
  /** Answers message boxes, those of the start included. */
  answer?(box: MessageBox): number | undefined;
}

/** The service on a real database in a temporary folder, called as a window calls it, signed in as an administrator. */
export async function startService(options: ServiceOptions = {}): Promise<TestService> {
  const userData = options.userData ?? mkdtempSync(join(tmpdir(), 'hbk-test-'));
  const chosen: (string | null)[] = [];
  const pressed: number[] = [];
  const window: TestWindow = {
    choose: (...paths) => void chosen.push(...paths),
    press: button => void pressed.push(button),
    notices: [],
    opened: [],
    asked: [],
    connection: {},
  };
  const open = async (path: string) => {
    window.opened.push(path);
    return '';
  };
  const shown: DesktopWindow = {
    id: 'main',
    minimize: async () => {},
    maximize: async () => {},
    restore: async () => {},
    isMaximized: async () => false,
    bounds: async () => ({ x: 0, y: 0, width: 1280, height: 800 }),
    focus: async () => {},
    guardClose: async () => {},
    close: async () => {},
    notify: (name, payload) => void window.notices.push({ name, payload }),
  };
  const desktop: Desktop = {
    folders: {
      userData,
      documents: join(userData, 'Documents'),
      downloads: join(userData, 'Downloads'),
      desktop: join(userData, 'Desktop'),
      home: userData,
      temp: join(userData, 'temp'),
      resources: process.cwd(),
    },
    chooseFiles: async () => chosen.splice(0).filter(path => path !== null),
    chooseFolder: async () => chosen.shift() ?? null,
    choosePathToSave: async () => chosen.shift() ?? null,
    ask: async box => {
      window.asked.push(box);
      return options.answer?.(box) ?? pressed.shift() ?? box.cancelButton ?? 0;
    },
    openWindow: async () => shown,
    windows: () => [shown],
    mainWindow: () => shown,
    openPath: open,
    showInFolder: async path => void (await open(path)),
    openAddress: async address => void (await open(address)),
    showDocument: async ({ html }) => void (await open(html)),
    pagePdf: async () => Buffer.from('%PDF-1.4\n'),
    pdf: async html => Buffer.from(`%PDF-1.4\n${html.length}`),
    protect: {
      available: () => true,
      wrap: secret => `enc:v1:${Buffer.from(secret).toString('base64')}`,
      unwrap: wrapped => Buffer.from(wrapped.slice('enc:v1:'.length), 'base64').toString(),
    },
    engine: async () => 'none',
    quit: async () => {},
  };
  setDesktop(desktop);
  setErrorLogFolder(userData);
  await openCompany();
  serve([...handlers, ...hostHandlers], tables => shown.notify('data:changed', { tables }), explainFailure);
  window.connection.window = shown;
  if (options.signedIn !== false) window.connection.token = signIn();
  return {
    api: apiOf(window.connection),
    window,
    userData,
    close: () => {
      closeDatabase();
      if (!options.userData) rmSync(userData, { recursive: true, force: true });
    },
  };
}

/** An account with this role and a session of its own. */
export function signIn(role = 'admin', username = `test-${role}`): string {
  const roleId = value<number>('select id from roles where name = ?', role);
  if (roleId === undefined) throw new Error(`No role "${role}"`);
  const user =
    value<number>('select id from users where username = ?', username) ??
    run("insert into users (username, display_name, password_hash, role_id) values (?, ?, 'none', ?)", username, username, roleId).id;
  const token = `${username}-${Math.random().toString(36).slice(2)}`;
  run(
    'insert into user_sessions (token, user_id, expires_at, last_seen_at) values (?, ?, ?, ?)',
    token,
    user,
    '2999-01-01T00:00:00.000Z',
    new Date().toISOString(),
  );
  return token;
}
