/**
 * Everything that the application uses of the desktop. Functions that a system doesn't support are absent or report
 * "not available"; none of them pretends to succeed. All callbacks run in the core's event loop, in the order of their
 * registration.
 */

export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Preventable {
  preventDefault(): void;
}

export type PathName =
  | 'userData'
  | 'appData'
  | 'temp'
  | 'logs'
  | 'home'
  | 'downloads'
  | 'documents'
  | 'pictures'
  | 'music'
  | 'videos';

export interface ShellEvents {
  ready: () => void;
  'window-all-closed': () => void;
  quit: () => void;
  /** The user or a window prevented the quit. */
  'quit-refused': () => void;
  resume: () => void;
  'second-instance': (argv: string[]) => void;
  /**
   * A link from the arguments of this start or a later one. The first listener also gets links that arrived before it.
   */
  'open-url': (url: string) => void;
  'before-quit': (event: Preventable) => void;
  'will-quit': (event: Preventable) => void;
  /** The browser's process for drawing has crashed. */
  'gpu-gone': (exitCode: number) => void;
}

/** The facts that the system stores about an installed application. */
export interface Installation {
  /** The name of the launcher. */
  name: string;
  /** The name in menus. */
  displayName: string;
  appId: string;
  /** The scheme of the links that start the application. */
  scheme: string | null;
}

export interface Shell {
  /** Whether this is a packaged application. Decided by the installed folders, never by the environment. */
  readonly isPackaged: boolean;
  readonly version: string;
  readonly shellVersion: string;
  /** The folder with the core's code, `ui/`, `assets/`, the brand records and the runtime configuration. */
  readonly appDir: string;
  /** The folder with what a packaged application has besides its code: `bin/` and models. */
  readonly resourcesDir: string;
  /** The folder that contains the resources folder. On macOS it is the bundle. */
  readonly installRoot: string;

  // The following functions may be called only before "ready".
  setName(name: string): void;
  setUserDataDir(dir: string): void;
  appendSwitch(name: string, value?: string): void;
  hasSwitch(name: string): boolean;

  /** The path of one of the system's folders. Throws for "logs" when the system has none. */
  getPath(name: PathName): string;
  /**
   * Locks the user-data folder that is set at the moment, and returns immediately whether it succeeded. If another
   * process has the lock, it has already received this process's arguments. Throws a `DesktopError` when the folder
   * can't be written.
   */
  takeInstanceLock(): boolean;
  /**
   * Registers this installation for links of its scheme, and on Linux also in the menu. Rejects when the system
   * refuses.
   */
  registerInstallation(installation: Installation): Promise<void>;
  quit(): void;
  /**
   * Ends the process after writing the remaining output. Of all handlers only those for the process event "exit" run.
   */
  exit(code: number): void;
  on<Name extends keyof ShellEvents>(name: Name, listener: ShellEvents[Name]): void;

  /** All open windows, including hidden ones. */
  windows(): Win[];
  createWindow(options: WindowOptions): Win;
  /**
   * Resolves when the browser of the first window has begun to start, or can't start. Other slow loading should wait
   * for it.
   */
  browserBegun(): Promise<void>;
  /** Call this once for each partition. The session's windows aren't in the list `windows`. */
  createWebSession(options: WebSessionOptions): WebSession;
  setMenu(template: MenuItem[]): void;
  popupMenu(template: MenuItem[], win: Win): void;
  setAbout?(about: { name: string; version: string; credits: string }): void;
  readonly displays: Displays;
  /** Information about the graphics card, for the log only. */
  gpu(): Promise<{ features: Record<string, string>; devices: GpuDevice[] }>;
}

interface GpuDevice {
  vendorId: number;
  deviceId: number;
  active: boolean;
  driverVersion: string;
}

export interface Displays {
  /**
   * The areas of the displays that windows can use. Each call throws before the first window is open, and when the
   * system doesn't report them.
   */
  primary(): Rect;
  matching(bounds: Rect): Rect;
  on(name: 'metrics' | 'removed', listener: () => void): void;
}

export interface MenuItem {
  /** A standard command such as quit, undo, redo, cut, copy, paste, reload or close. `menus.ts` lists all of them. */
  role?: string;
  type?: 'separator' | 'radio' | 'checkbox' | 'submenu';
  label?: string;
  accelerator?: string;
  checked?: boolean;
  enabled?: boolean;
  /** A hidden item keeps its keyboard shortcut. */
  visible?: boolean;
  click?: () => void;
  submenu?: MenuItem[];
}

export interface WindowOptions {
  width: number;
  height: number;
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  title: string;
  /** The name of the installed application whose icon the dock shows for the window. */
  appName?: string;
  background?: string;
  /**
   * Options of a window. Only one visible window can exist at a time. Without a display the call throws a
   * `DesktopError`. When no browser is found or its start fails, loading the page rejects with one. A window that is
   * never shown runs in a hidden browser, where it can draw, capture and print.
   */
  show: boolean;
  /**
   * The text of a script that runs before the page's own scripts. It can use the constant `transport` of the type
   * PageTransport.
   */
  bridge?: string;
  pageArgs?: string[];
  /** False stops all scripts in a hidden window's page, including those in attributes. */
  scripts?: false;
  session?: {
    allow(url: string): boolean;
    /** Serves everything that this hidden window loads, including its page. All addresses are media addresses then. */
    media?: MediaHandler;
  };
}

export interface WebSessionOptions {
  /** The name of a separate browser profile in the user-data folder, which is kept between runs. */
  partition: string;
  /** The port of a SOCKS 5 proxy on 127.0.0.1 for all connections. Called when the session's browser starts. */
  proxyPort(): Promise<number>;
}

/**
 * Hidden windows for pages of the open web. Such a page has no sound and no connection to the core. It can't load fonts
 * or media, download files, or open windows.
 */
export interface WebSession {
  createWindow(size: { width: number; height: number }): WebWindow;
}

/** All functions throw when the window is closed. */
export interface WebWindow {
  userAgent(): Promise<string>;
  setUserAgent(userAgent: string): Promise<void>;
  /** Resolves when the page has loaded. */
  load(url: string): Promise<void>;
  run(script: string): Promise<unknown>;
  /** May be called more than once. */
  destroy(): void;
}

export interface WinEvents {
  /** The window is about to close. Its bounds can still be read, and the page hasn't unloaded yet. */
  close: (event: Preventable) => void;
  closed: () => void;
  show: () => void;
  /** This event and `moved` come when resizing or moving has finished. */
  resized: () => void;
  moved: () => void;
}

/** All functions can also be called after the window was closed. */
export interface Win {
  isDestroyed(): boolean;
  close(): void;
  destroy(): void;
  show(): void;
  hide(): void;
  focus(): void;
  restore(): void;
  maximize(): void;
  setFullScreen(on: boolean): void;
  isVisible(): boolean;
  isFocused(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  bounds(): Rect;
  normalBounds(): Rect;
  setBounds(bounds: Partial<Rect>): void;
  setMinimumSize(width: number, height: number): void;
  on<Name extends keyof WinEvents>(name: Name, listener: WinEvents[Name]): void;
  readonly page: Page;
}

export interface PageEvents {
  /** The page has finished loading, for the first time or again. */
  loaded: () => void;
  'load-started': () => void;
  'user-zoom': (direction: 'in' | 'out') => void;
  /** The page's process has ended. The reason "clean-exit" means that it didn't crash. */
  gone: (details: { reason: string; exitCode: number }) => void;
  'context-menu': (details: { isEditable: boolean; selectionText: string }) => void;
  /** The page itself started a navigation. */
  navigate: (url: string, event: Preventable) => void;
}

export interface Page {
  /** Like `loadURL`, this rejects when the page can't be loaded. */
  loadFile(path: string): Promise<void>;
  loadURL(url: string): Promise<void>;
  url(): string;
  reload(ignoreCache?: boolean): void;
  run(script: string): Promise<unknown>;
  /** Sends a message to the page. It is dropped when the page is gone. */
  send(channel: string, value: unknown): void;
  isDestroyed(): boolean;
  zoomFactor(): number;
  setZoomFactor(factor: number): void;
  zoomLevel(): number;
  /** The zoom factor is 1.2 to the power of `level`. */
  setZoomLevel(level: number): void;
  setMuted(on: boolean): void;
  toggleInspector(): void;
  edit(command: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pastePlain' | 'delete' | 'selectAll'): void;
  /** Returns a picture of the page, by default a PNG. `quality` applies to JPEG, from 0 to 100. */
  capture(options?: {
    transparent?: boolean;
    format?: 'png' | 'jpeg';
    quality?: number;
  }): Promise<Uint8Array>;
  /** Makes the browser release memory that it only keeps as a cache, such as decoded pictures. */
  releaseMemory(): Promise<void>;
  printPdf(): Promise<Uint8Array>;
  on<Name extends keyof PageEvents>(name: Name, listener: PageEvents[Name]): void;
  /** Called when the page tries to open a window. The window itself never opens. */
  onNewWindow(listener: (url: string) => void): void;
}

/** The connection that a bridge script gets. No other script in the page can use it. */
export interface PageTransport {
  /** The operating system by Node's name for it. */
  readonly platform: string;
  /** The `pageArgs` of the window. */
  readonly args: readonly string[];
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Adds a listener and returns a function that removes it. */
  on(channel: string, listener: (value: unknown) => void): () => void;
  /** The path of a file that the user dropped or selected. Empty for other files. */
  pathForFile(file: File): Promise<string>;
}

/**
 * Why the window closes. With "by-system", for example when the user logs out, perhaps nobody can answer a question.
 */
export type CloseReason = 'close' | 'reload' | 'by-system';

/**
 * The `detail` of the event "close-request" on the page's `window`, which comes before the page is closed. Listeners
 * add their answers. A single "false" keeps the page open; it may then ask the user and close itself.
 */
export interface CloseRequest {
  reason: CloseReason;
  answers: Promise<boolean>[];
}

/** The sender of a request. It comes from the core's own table, never from the page's message. */
export interface RequestEvent {
  sender: Page;
  /** The address of the document that sent the request, even if it is already gone. Its last messages still count. */
  frameUrl: string;
  window: Win;
  /** Whether the document that sent the request can still receive the answer. */
  isWaiting(): boolean;
}

export type RequestHandler = (event: RequestEvent, ...args: unknown[]) => unknown;

export interface Requests {
  /**
   * Registers the handler of a channel; a second one throws. Requests of one page arrive in the order in which they
   * were sent.
   */
  handle(channel: string, handler: RequestHandler): void;
  remove(channel: string): void;
}

export interface MediaRequest {
  url: string;
  method: string;
  headers: Headers;
  /** Fires when the page cancels the request. */
  signal: AbortSignal;
}

export interface MediaAnswer {
  status: number;
  headers: Record<string, string>;
  /**
   * The content. If a stream is destroyed, the connection is closed, so that the page doesn't take a part for the
   * whole.
   */
  body: Uint8Array | import('node:stream').Readable | null;
}

export type MediaHandler = (request: MediaRequest) => Promise<MediaAnswer>;

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface OpenDialogOptions {
  title: string;
  message?: string;
  defaultPath?: string;
  filters?: FileFilter[];
  folder?: boolean;
  several?: boolean;
}

export interface SaveDialogOptions {
  title: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

/** Events of the updater. Their texts come from a signed feed, but aren't yet safe to show on a page. */
export interface UpdaterEvents {
  checking: () => void;
  available: (release: { version: unknown; notes?: unknown; bytes?: number }) => void;
  'up-to-date': (release: { version: unknown }) => void;
  progress: (
    figures: Partial<Record<'percent' | 'transferred' | 'total' | 'bytesPerSecond', number>>,
  ) => void;
  downloaded: (release: { version: unknown; notes?: unknown }) => void;
  /** The application didn't quit for the installation. The update remains ready. */
  'install-refused': () => void;
  /** The last run quit to install an update, but this is still the old version. */
  'install-failed': () => void;
  error: (error: unknown) => void;
}

export interface UpdaterSettings {
  feedUrl: string;
  channel: string;
  /** Only releases for this id, signed with the matching private key, are accepted. */
  appId: string;
  publicKey: string;
}

/**
 * Replaces the installed application with a release from an HTTPS feed. It downloads and installs only when told to,
 * and never accepts an older version or a prerelease.
 */
export interface Updater {
  /** Must be called once before all other functions. */
  configure(settings: UpdaterSettings): void;
  /** Like `download`, this resolves after its last event and rejects when it fails. */
  check(): Promise<void>;
  /** Downloads the release that the last check found. */
  download(): Promise<void>;
  /** Quits, replaces the version after the core has ended, and starts the new one with the same arguments. */
  quitAndInstall(): void;
  on<Name extends keyof UpdaterEvents>(name: Name, listener: UpdaterEvents[Name]): void;
}

export interface Os {
  /** Absent when the application can't replace itself. */
  updater?: Updater;
  /**
   * Shows a file dialog. Without a given folder it opens one that contains such files. If no dialog can be shown, the
   * result is the same as when the user closes it, and the page explains why.
   */
  openDialog(options: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>;
  saveDialog(options: SaveDialogOptions): Promise<{ canceled: boolean; filePath?: string }>;
  /**
   * Shows a message through the system, without a browser. The whole process waits for it, so that a quit can't remove
   * it.
   */
  showLastMessage(title: string, text: string): void;
  /** Rejects when the system refuses. */
  openExternal(url: string): Promise<void>;
  /** Opens a file or folder. Returns an empty text for success, or else an error message. */
  openPath(path: string): Promise<string>;
  showItem(path: string): void;
  writeClipboard(text: string): void;
  /** Moves a file or folder to the system's trash. Rejects when that fails, and never deletes anything. */
  trash(path: string): Promise<void>;
  notify(notice: { title: string; body: string }, onClick: () => void): void;
  /** Keeps the computer awake until the returned function is called. Throws when the system has no program for that. */
  stayAwake(): () => void;
  /** Encrypts texts with a key from the system's store. Every function may throw. */
  secrets: { available(): boolean; seal(text: string): Uint8Array; open(sealed: Uint8Array): string };
  /** A fetch function like the global one, whose requests are also passed to the hooks below. */
  fetch: typeof globalThis.fetch;
  /**
   * Watches all requests of the visible window and of `fetch` to one host, on any port. Must be set before the window
   * opens.
   */
  hook(
    scheme: string,
    host: string,
    hook: {
      /**
       * Limits the hook to this port for the window's requests. On a local host, other ports belong to the application
       * itself.
       */
      port?: string;
      headers(url: string, headers: Record<string, string>): Record<string, string>;
      status(url: string, code: number): void;
    },
  ): void;
}

/** The whole desktop layer, as the shell gets it. */
export interface Desktop {
  shell: Shell;
  requests: Requests;
  os: Os;
  /** Sets the function that serves all media addresses. Called once, before the first window. */
  serveMedia(handler: MediaHandler): void;
}
