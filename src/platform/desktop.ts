/** What the application asks of the computer's desktop. The rest of the program knows no browser and no operating system, only this. */

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface FileFilter {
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
  /** Index of the button that Enter presses, and of the one that closing the box means. */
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
  /** Milliseconds in which late pictures and charts settle. */
  settle?: number;
  /** False leaves out the marks for screen readers, which make a long table several times as large. */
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

/** Where a window lay when it was last neither maximised nor minimised, and whether it is maximised now. */
export interface Geometry {
  bounds: Bounds;
  maximized: boolean;
}

export interface WindowEvents {
  loaded?(): void;
  /** Somebody tried to close the window while it is guarded: it stayed. */
  closeRefused?(): void;
  closed?(last: Geometry): void;
  crashed?(reason: string, exitCode: number): void;
  maximized?(on: boolean): void;
  /** The page wanted to lead elsewhere, or to open a window of its own; neither happened. */
  address?(address: string, where: 'here' | 'new window'): void;
}

export interface WindowPage {
  /** With what follows the host in an address: "/?popout=1". */
  path: string;
  /** A size without a place is centred on the main screen. */
  bounds?: Partial<Bounds>;
  /** Or a place that depends on the screens: what of each is free for windows, the main screen first. */
  place?(areas: Bounds[]): Geometry;
  /** The window may open before this is done; its page loads after it. */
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
  /** While on, the window's own close button refuses and tells so. */
  guardClose(on: boolean): Promise<void>;
  /** Closes without asking. */
  close(): Promise<void>;
  /** Sends a notice to the window's page. */
  notify(notice: string, payload?: unknown): void;
}

export interface Desktop {
  folders: Folders;
  /** Choosers answer null, or no paths, when the user closed them. */
  chooseFiles(choosing: Choosing & { several?: boolean }, over?: DesktopWindow): Promise<string[]>;
  chooseFolder(choosing: Choosing, over?: DesktopWindow): Promise<string | null>;
  choosePathToSave(choosing: Choosing, over?: DesktopWindow): Promise<string | null>;
  /** Answers the index of the pressed button. */
  ask(box: MessageBox, over?: DesktopWindow): Promise<number>;
  openWindow(page: WindowPage): Promise<DesktopWindow>;
  /**
   * Shows a finished document, apart from everything of ours, in a window that stays until the user closes it.
   * Done when it has loaded. With `print`, the print dialog opens over it soon after.
   */
  showDocument(document: { html: string; bounds?: Partial<Bounds>; print?: boolean }): Promise<void>;
  /** The page of a window as it is on paper. */
  pagePdf(window: DesktopWindow, options?: PdfOptions): Promise<Uint8Array>;
  windows(): DesktopWindow[];
  mainWindow(): DesktopWindow | undefined;
  /** Opens with the program that the system uses for it; answers an empty text, or why it could not. */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): Promise<void>;
  openAddress(address: string): Promise<void>;
  pdf(html: string, options?: PdfOptions): Promise<Uint8Array>;
  /** Secrets of this user on this computer, as texts that begin "enc:v1:". */
  protect: {
    available(): boolean;
    wrap(secret: string): string;
    /** Throws when the text was wrapped on another computer or by another user. */
    unwrap(wrapped: string): string;
  };
  /** The program whose windows these are, with its version. */
  engine(): Promise<string>;
  quit(): Promise<void>;
}
