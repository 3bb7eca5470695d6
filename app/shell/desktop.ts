// What the application needs of a desktop. The rest of the main process sees only these interfaces.

export type FolderName =
  /** The operating system's per-user application-data folder. */
  | "appData"
  /** The same, but on Windows the one that stays on this machine. */
  | "localAppData"
  /** This application's folder for its own data, inside the former unless set otherwise. */
  | "userData"
  | "temp"
  /** The folder that holds `app`. */
  | "application"
  /** Files that packaging adds beside the application. */
  | "resources";

export interface DesktopEvents {
  /** The user started the application once more while it runs. */
  "second-launch": [];
  /** A quit was asked for; nothing has closed yet. */
  "before-quit": [];
  "all-windows-closed": [];
  /** Every window is gone and the process is about to end, unless a listener calls `hold`. */
  "will-quit": [event: { hold(): void }];
  /** The process ends when the listeners return. */
  quit: [];
  /** The machine goes to sleep, or went: `at` is the wall-clock time in epoch milliseconds. */
  suspend: [at: number];
  resume: [];
  /** A helper process of the browser ended by itself. */
  "helper-process-gone": [details: { type: string; reason: string }];
}

export interface WindowEvents {
  /** The first page can be shown. */
  "ready-to-show": [];
  /** The user closed the window, or `close` was called. */
  close: [];
  /** The window no longer exists. */
  closed: [];
  "page-process-gone": [details: { reason: string }];
  unresponsive: [];
  /** The page script could not be installed. */
  "page-script-failed": [error: Error];
  "page-error": [error: PageError];
}

/** What a script of a page threw, or a rejection that it didn't handle. */
export interface PageError {
  kind: "window.error" | "unhandledrejection";
  message: string;
  stack: string | null;
  filename: string;
  lineno: number;
  colno: number;
  /** The address of the frame, or null when the frame is gone. */
  frameUrl: string | null;
}

export type Theme = "dark" | "light";

export interface WindowOptions {
  /** The browser loads it right away. Its requests are answered once `loadPage` has asked for a page. */
  firstPage: PageLocation;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  resizable?: boolean;
  /** Shown before the first page paints, each as "#rrggbb". */
  backgroundColors: Record<Theme, string>;
  /** Chosen by the user; without it the window follows the system. */
  theme?: Theme;
  /** A browser can't hide a window: until `show` it stands there in its colour, without the focus. */
  show?: boolean;
  /** A classic script that runs in each page before the page's own; see `PageHost`. */
  pageScript?: string;
}

/** What is seen of a window before its first page paints. */
export type WindowLook = Pick<WindowOptions, "width" | "height" | "backgroundColors" | "theme">;

/** A page file of the application, and what its address carries. */
export type PageLocation = [file: string, query?: Record<string, string>];

export interface DesktopWindow {
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
  once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
  /**
   * Loads a page file of the application, past the navigation rule; the window's first page only where it isn't
   * there already. Settles when it has loaded, or when another page or the window's end came first.
   */
  loadPage(...page: PageLocation): Promise<void>;
  /** Sends a payload to the listeners of a push channel in the page. */
  send(channel: string, payload: unknown): void;
  show(): void;
  hide(): void;
  restore(): void;
  focus(): void;
  /** As if the user had closed it. */
  close(): void;
  /** Removes the window without `close` and without the rule that the last window ends the application. */
  destroy(): void;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
}

/** What a request's handler learns about the page that sent it. */
export interface RequestSender {
  /** The address of the sending frame, or null when the frame is gone. */
  frameUrl: string | null;
}

export type RequestHandler = (sender: RequestSender, ...args: unknown[]) => unknown;

/** The only road from a page to the main process: one handler a channel, one answer a request. */
export interface RequestRegistry {
  /** Refuses a channel that has a handler. */
  handle(channel: string, handler: RequestHandler): void;
  handleOnce(channel: string, handler: RequestHandler): void;
  /**
   * For channels that a start can do without, by how their names begin: `load` registers them when the first of
   * them is asked for. Of several beginnings that fit, the one provided first counts.
   */
  provide(beginning: string, load: () => Promise<unknown>): void;
  removeHandler(channel: string): void;
  /** Hands a page's request to its handler. A failure is the handler's own error. */
  answer(channel: string, sender: RequestSender, ...args: unknown[]): Promise<unknown>;
}

export type MediaType = "audio" | "video";

/** The rules that every page of every window is held to. */
export interface PageRules {
  /** Whether a page may take its window to this address by itself. */
  mayNavigate(url: string): boolean;
  /** A page, or the user with the browser's keys, asked for a new window. None is ever opened. */
  newWindowRefused(url: string): void;
  /** A folder from which pages can import modules. By itself a browser lets no page file import any. */
  moduleFolder?: string;
  /** The hosts of the web that pages may reach, in force from `start` on. The browser reaches no other. */
  webHosts?: string[];
}

export interface PermissionRules {
  /** Whether a page may use a permission when it asks for it. */
  allowRequest(
    permission: string,
    details: { requestingUrl?: string; mediaTypes?: MediaType[] },
  ): boolean;
  /** What a page is told when it only looks. */
  allowCheck(
    permission: string,
    details: { requestingUrl?: string; mediaType?: MediaType },
  ): boolean;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenDialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
  properties?: ("openFile" | "openDirectory" | "multiSelections")[];
}

export interface OpenDialogResult {
  canceled: boolean;
  filePaths: string[];
}

export interface SaveDialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

export interface SaveDialogResult {
  canceled: boolean;
  filePath?: string;
}

export type MenuRole =
  | "about"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "quit"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "selectAll"
  | "minimize"
  | "zoom"
  | "close";

export interface MenuTemplate {
  label: string;
  items: ({ role: MenuRole } | { separator: true })[];
}

export type CameraStatus = "granted" | "denied" | "restricted" | "not-determined" | "unknown";

export interface Desktop {
  readonly appName: string;
  readonly appVersion: string;
  /** False when the application runs from its source folder. */
  readonly isPackaged: boolean;

  getFolder(name: FolderName): string;
  /** Before `requestSingleInstanceLock`: the lock, the browser's profile and the data follow it. */
  setUserDataFolder(folder: string): void;

  /** False when another process holds the lock of this user-data folder; it has then been told. */
  requestSingleInstanceLock(): Promise<boolean>;
  /** Watches the machine's sleep, and the signals that end the application. */
  start(): void;

  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): void;

  /** Closes the windows and ends the process, unless a `will-quit` listener holds it back. */
  quit(): void;
  /**
   * Starts the application again once this process has ended; asks for no quit. `command`, the program
   * and then its arguments, starts another copy in its place: an update lies in a folder of its own.
   * It stays when somebody then asks without one.
   */
  relaunchAfterExit(command?: string[]): void;
  /**
   * Lets the application be started again while this process, whose windows have closed, still has work to do. Starts
   * what `relaunchAfterExit` was asked for.
   */
  makeWay(): Promise<void>;
  /** Ends the process now, without events. */
  exit(code: number): never;

  openWindow(options: WindowOptions): DesktopWindow;
  readonly requests: RequestRegistry;
  setPageRules(rules: PageRules): void;
  setPermissionRules(rules: PermissionRules): void;
  /** The macOS application menu; null for none. Other systems have no menu. */
  setMenu(template: MenuTemplate[] | null): void;

  showErrorBox(title: string, text: string): Promise<void>;
  showOpenDialog(
    parent: DesktopWindow | null,
    options: OpenDialogOptions,
  ): Promise<OpenDialogResult>;
  showSaveDialog(
    parent: DesktopWindow | null,
    options: SaveDialogOptions,
  ): Promise<SaveDialogResult>;
  /** Opens a link with the program that the system has for it. */
  openExternal(url: string): Promise<void>;
  /** Shows a folder in the file manager. */
  openFolder(folder: string): Promise<void>;
  writeClipboard(text: string): Promise<void>;
  /** The system's own switch for the camera; `ask` lets the system ask the user once. */
  cameraStatus(options: { ask: boolean }): Promise<CameraStatus>;
}

/**
 * What the page script is given by the shell. The script is built as `pageApi` with a function
 * `connect(host)`, which runs before the page's first script.
 */
export interface PageHost {
  /** One request, one answer. A failure is an error that names the channel before the message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Adds a listener to a push channel and answers its removal. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void;
}
