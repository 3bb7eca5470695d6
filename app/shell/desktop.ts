// What the application needs of a desktop. The rest of the main process sees only these interfaces.

export type FolderName =
  /** The operating system's per-user application-data folder. */
  | "appData"
  /** The same, but on Windows the one that stays on this machine. */
  | "localAppData"
  /** This application's own data folder, inside `appData` unless set otherwise. */
  | "userData"
  | "temp"
  /** The folder that holds `app`. */
  | "application"
  /** Files that packaging adds beside the application. */
  | "resources";

export interface DesktopEvents {
  /** The user started the application once more while it runs. */
  "second-launch": [];
  /** A quit was requested; nothing has closed yet. */
  "before-quit": [];
  "all-windows-closed": [];
  /** Every window is gone and the process is about to end, unless a listener calls `hold`. */
  "will-quit": [event: { hold(): void }];
  /** The process ends when the listeners return. */
  quit: [];
  /** The machine is going to sleep, or did at the time `at`, in epoch milliseconds. */
  suspend: [at: number];
  resume: [];
  /** A helper process of the browser ended unexpectedly. */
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

/** An error that a page's script threw, or a rejection that it didn't handle. */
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
  /** A page file, which the browser loads right away. Its requests are only answered once `loadPage` has been called. */
  firstPage: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  resizable?: boolean;
  /** Shown before the first page paints, each as "#rrggbb". */
  backgroundColors: Record<Theme, string>;
  /** Chosen by the user; without it the window follows the system. */
  theme?: Theme;
  /** A browser can't hide a window: until `show`, it is visible in its background colour, without the focus. */
  show?: boolean;
  /** A classic script that runs in each page before the page's own; see `PageHost`. */
  pageScript?: string;
}

/** What a window looks like before its first page paints. */
export type WindowLook = Pick<WindowOptions, "width" | "height" | "backgroundColors" | "theme">;

export interface DesktopWindow {
  on<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
  once<E extends keyof WindowEvents>(event: E, listener: (...args: WindowEvents[E]) => void): void;
  /**
   * Loads a page file of the application, regardless of the navigation rule. Doesn't load the window's first page
   * again if it is already there. Resolves when the page has loaded, was replaced by another, or the window closed.
   */
  loadPage(file: string): Promise<void>;
  /** Sends a payload to the listeners of a push channel in the page. */
  send(channel: string, payload: unknown): void;
  show(): void;
  hide(): void;
  restore(): void;
  focus(): void;
  /** Closes the window as if the user had done it. */
  close(): void;
  /** Removes the window without `close` and without the rule that the last window ends the application. */
  destroy(): void;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
}

/** What a request's handler knows about the page that sent it. */
export interface RequestSender {
  /** The address of the sending frame, or null when the frame is gone. */
  frameUrl: string | null;
}

export type RequestHandler = (sender: RequestSender, ...args: unknown[]) => unknown;

/** The only way from a page to the main process: one handler per channel, one answer per request. */
export interface RequestRegistry {
  /** Throws when the channel already has a handler. */
  handle(channel: string, handler: RequestHandler): void;
  handleOnce(channel: string, handler: RequestHandler): void;
  /**
   * Provides channels that aren't needed at start-up: `load` registers the handlers of all channels that begin
   * with `beginning` at the first request to one of them. If several beginnings match, the first one provided
   * counts.
   */
  provide(beginning: string, load: () => Promise<unknown>): void;
  removeHandler(channel: string): void;
  /** Passes a page's request to its handler. Rejects with the handler's own error. */
  answer(channel: string, sender: RequestSender, ...args: unknown[]): Promise<unknown>;
}

export type MediaType = "audio" | "video";

/** The rules for every page of every window. */
export interface PageRules {
  /** Whether a page may navigate its window to this URL on its own. */
  mayNavigate(url: string): boolean;
  /** Called when a page, or the user with a browser shortcut, tried to open a new window. None is ever opened. */
  newWindowRefused(url: string): void;
  /** A folder from which pages can import modules. By default, a browser doesn't let page files import any. */
  moduleFolder?: string;
  /** The only web hosts that the browser and its pages may reach, in force from `start` on. */
  webHosts?: string[];
}

export interface PermissionRules {
  /** Whether a page gets a permission when it requests it. */
  allowRequest(
    permission: string,
    details: { requestingUrl?: string; mediaTypes?: MediaType[] },
  ): boolean;
  /** What a page is told when it only checks a permission. */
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
  /** Call it before `requestSingleInstanceLock`: the lock, the browser's profile and the data are in this folder. */
  setUserDataFolder(folder: string): void;

  /**
   * Resolves to false when another process holds the lock of this user-data folder, and notifies that process. If its
   * windows are on another screen, tells the user first.
   */
  requestSingleInstanceLock(): Promise<boolean>;
  /** Starts watching for the machine's sleep and for the signals that end the application. */
  start(): void;

  on<E extends keyof DesktopEvents>(event: E, listener: (...args: DesktopEvents[E]) => void): void;

  /** Closes the windows and ends the process, unless a `will-quit` listener holds it back. */
  quit(): void;
  /**
   * Starts the application again once this process has ended, but doesn't quit it. `command`, a program and its
   * arguments, starts another copy instead, because an update is in a separate folder. A later call without
   * `command` keeps the earlier one.
   */
  relaunchAfterExit(command?: string[]): void;
  /**
   * Allows a new start of the application while this process, whose windows have closed, still has work to do. Does
   * the relaunch right away if `relaunchAfterExit` was called.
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
  /** Opens a link with the system's program for it. */
  openExternal(url: string): Promise<void>;
  /** Shows a folder in the file manager. */
  openFolder(folder: string): Promise<void>;
  writeClipboard(text: string): Promise<void>;
  /** The system's own setting for the camera. With `ask`, the system may ask the user once. */
  cameraStatus(options: { ask: boolean }): Promise<CameraStatus>;
}

/**
 * What the shell provides to the page script. The script is built as `pageApi` with a function
 * `connect(host)`, which runs before the page's first script.
 */
export interface PageHost {
  /** Sends a request and resolves to its answer. Rejects with an error that names the channel before the message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Adds a listener to a push channel and returns a function that removes it. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void;
}
