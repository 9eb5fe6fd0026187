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
  /** "Letter", "Legal", "A4", "Tabloid". */
  pageSize?: string;
  margins?: { top: number; bottom: number; left: number; right: number };
}

export interface Folders {
  userData: string;
  documents: string;
  downloads: string;
  desktop: string;
  home: string;
  temp: string;
  /** Texts, pictures and pages that ship with the program. */
  resources: string;
}

export interface DesktopWindow {
  readonly id: string;
  minimize(): Promise<void>;
  maximize(): Promise<void>;
  restore(): Promise<void>;
  isMaximized(): Promise<boolean>;
  bounds(): Promise<Bounds>;
  focus(): Promise<void>;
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
  openWindow(page: { path: string; title?: string; bounds?: Partial<Bounds> }): Promise<DesktopWindow>;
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
  restart(): Promise<void>;
  quit(): Promise<void>;
}
