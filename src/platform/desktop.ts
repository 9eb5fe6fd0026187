/** The interface to the desktop. It hides the browser and the operating system from the rest of the program. */

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface FileFilter {
  name: string;
  extensions: string[];
}

export interface Choosing {
  title?: string;
  /** A folder, or a proposed file. */
  startPath?: string;
  filters?: FileFilter[];
  buttonLabel?: string;
}

export interface MessageBox {
  kind?: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  detail?: string;
  buttons?: string[];
  /** Indexes of the button that Enter presses and of the one returned when the box is closed. */
  defaultButton?: number;
  cancelButton?: number;
}

export interface PdfOptions {
  landscape?: boolean;
  /** "Letter", "Legal", "A4", "Tabloid" in any case; anything else is Letter. */
  pageSize?: string;
  /** A size that the page declares for itself wins. */
  preferPageSize?: boolean;
  /** In inches; 0.4 each where not given. */
  margins?: { top: number; bottom: number; left: number; right: number };
  /** Milliseconds to wait for late pictures and charts. */
  settle?: number;
  /** False omits the accessibility tags, which make the PDF of a long table several times larger. */
  tagged?: boolean;
}

export interface Folders {
  userData: string;
  documents: string;
  downloads: string;
  desktop: string;
  home: string;
  /** Pictures, videos and music, which may lie outside the home folder. */
  media?: string[];
  temp: string;
  /** Texts, pictures and pages that ship with the program. */
  resources: string;
}

/** The window's restored (not maximised or minimised) bounds, and whether it is maximised now. */
export interface Geometry {
  bounds: Bounds;
  maximized: boolean;
}

export interface WindowEvents {
  loaded?(): void;
  /** The close guard blocked an attempt to close the window. */
  closeRefused?(): void;
  closed?(last: Geometry): void;
  crashed?(reason: string, exitCode: number): void;
  maximized?(on: boolean): void;
  /** The page has not answered for five seconds (false), or answers again (true). */
  responsive?(on: boolean): void;
  /** A navigation or pop-up was blocked. */
  address?(address: string, where: 'here' | 'new window'): void;
}

export interface WindowPage {
  /** Path and query: "/?popout=1". */
  path: string;
  /** A size without a position is centred on the primary screen. */
  bounds?: Partial<Bounds>;
  /** Alternatively computes the position from the screens' work areas, primary screen first. */
  place?(areas: Bounds[]): Geometry;
  /** The window may open before this resolves, but its page loads only afterwards. */
  after?: Promise<unknown>;
  events?: WindowEvents;
  /** A finished document: it is sandboxed, opens no window and navigates nowhere. */
  isDocument?: true;
}

export interface DesktopWindow {
  readonly id: string;
  minimize(): Promise<void>;
  maximize(): Promise<void>;
  restore(): Promise<void>;
  isMaximized(): Promise<boolean>;
  bounds(): Promise<Bounds>;
  focus(): Promise<void>;
  /** While on, the close button fires `closeRefused` instead of closing. */
  guardClose(on: boolean): Promise<void>;
  /** Closes without asking. */
  close(): Promise<void>;
  /** Sends a notice to the window's page. */
  notify(notice: string, payload?: unknown): void;
}

export interface Desktop {
  folders: Folders;
  /** File dialogs return null or an empty list when cancelled. */
  chooseFiles(choosing: Choosing & { several?: boolean }, over?: DesktopWindow): Promise<string[]>;
  chooseFolder(choosing: Choosing, over?: DesktopWindow): Promise<string | null>;
  choosePathToSave(choosing: Choosing, over?: DesktopWindow): Promise<string | null>;
  /** Returns the index of the pressed button. */
  ask(box: MessageBox, over?: DesktopWindow): Promise<number>;
  openWindow(page: WindowPage): Promise<DesktopWindow>;
  /**
   * Shows a document in an isolated window that stays open until the user closes it. Resolves when it has loaded. With `print`, the
   * print dialog opens shortly after.
   */
  showDocument(document: { html: string; bounds?: Partial<Bounds>; print?: boolean }): Promise<void>;
  /** Prints a window's page to PDF. */
  pagePdf(window: DesktopWindow, options?: PdfOptions): Promise<Uint8Array>;
  windows(): DesktopWindow[];
  mainWindow(): DesktopWindow | undefined;
  /** Opens with the system's default application. Returns an error message, or an empty string on success. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): Promise<void>;
  openAddress(address: string): Promise<void>;
  pdf(html: string, options?: PdfOptions): Promise<Uint8Array>;
  /** Encrypts secrets for this user on this computer. Encrypted values start with "enc:v1:". */
  protect: {
    available(): boolean;
    wrap(secret: string): string;
    /** Throws if the value was encrypted on another computer or by another user. */
    unwrap(wrapped: string): string;
  };
  /** The browser's name and version. */
  engine(): Promise<string>;
  quit(): Promise<void>;
}
