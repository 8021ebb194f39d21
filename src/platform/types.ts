/**
 * What the application asks of the desktop. Everything that a system can't do is absent or answers
 * "not available"; nothing here pretends success. All callbacks run on the core's one event loop, in the
 * order of their registration.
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
  /** The user or a window has decided to go on. */
  'quit-refused': () => void;
  resume: () => void;
  'second-instance': (argv: string[]) => void;
  /** A link among the arguments of this start or of a second one. The first listener also hears of earlier ones. */
  'open-url': (url: string) => void;
  'before-quit': (event: Preventable) => void;
  'will-quit': (event: Preventable) => void;
  'child-gone': (details: { type: string; reason: string; exitCode: number }) => void;
}

/** What the system is told of an installed application. */
export interface Installation {
  /** As its launcher is called. */
  name: string;
  /** As menus show it. */
  displayName: string;
  appId: string;
  /** Of links that start it. */
  scheme: string | null;
}

export interface Shell {
  /** Told by the installed layout, never by the environment. */
  readonly isPackaged: boolean;
  readonly version: string;
  readonly shellVersion: string;
  /** The core's code with `ui/`, `assets/`, the brand records and the runtime configuration. */
  readonly appDir: string;
  /** What a packaged application carries beside its code: `bin/`, models. */
  readonly resourcesDir: string;
  /** The folder that holds the resources; on macOS the bundle. */
  readonly installRoot: string;

  // Only before "ready".
  setName(name: string): void;
  setUserDataDir(dir: string): void;
  appendSwitch(name: string, value?: string): void;
  hasSwitch(name: string): boolean;
  setAppUserModelId(id: string): void;

  /** Throws for "logs" where the system has no place for them. */
  getPath(name: PathName): string;
  /**
   * Answers at once; the lock lies in the user-data folder that is valid now. When it is held elsewhere, the holder
   * has this process's arguments by the time of the answer. Throws a `DesktopError` where nothing can be written.
   */
  takeInstanceLock(): boolean;
  /**
   * Makes this installation the one that the system starts for links of its scheme, on Linux also from its menu. Rejects
   * when the system refuses.
   */
  registerInstallation(installation: Installation): Promise<void>;
  quit(): void;
  /** Ends at once after flushing standard output; only process "exit" handlers run. */
  exit(code: number): void;
  on<Name extends keyof ShellEvents>(name: Name, listener: ShellEvents[Name]): void;

  /** Every window that is not destroyed, hidden ones too. */
  windows(): Win[];
  createWindow(options: WindowOptions): Win;
  /** Resolves when the first window's browser has begun to start, or can't. What else has to load had better wait for it. */
  browserBegun(): Promise<void>;
  /** Once for each partition. Its windows are not among `windows`. */
  createWebSession(options: WebSessionOptions): WebSession;
  setMenu(template: MenuItem[]): void;
  popupMenu(template: MenuItem[], win: Win): void;
  setAbout?(about: { name: string; version: string; credits: string }): void;
  readonly displays: Displays;
  /** For a log line only. */
  gpu(): Promise<{ features: Record<string, string>; devices: GpuDevice[] }>;
}

interface GpuDevice {
  vendorId: number;
  deviceId: number;
  active: boolean;
  driverVersion: string;
}

export interface Displays {
  /** Work areas. Each call throws before the first window is up, and where the system tells nothing. */
  primary(): Rect;
  matching(bounds: Rect): Rect;
  on(name: 'metrics' | 'removed', listener: () => void): void;
}

export interface MenuItem {
  /** A standard command: quit, undo, redo, cut, copy, paste, reload, close … `menus.ts` knows them all. */
  role?: string;
  type?: 'separator' | 'radio' | 'checkbox' | 'submenu';
  label?: string;
  accelerator?: string;
  checked?: boolean;
  enabled?: boolean;
  /** A hidden item keeps its accelerator. */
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
  /** The dock shows the window under the icon of the application that is installed under this name. */
  appName?: string;
  background?: string;
  /**
   * There is one visible window at a time. Without a display the call throws a `DesktopError`; when no browser is
   * found or it fails to start, loading the page rejects with one.
   * A window that is never shown lives in the hidden browser and may draw, capture and print there.
   */
  show: boolean;
  /** Script text that runs before the page's own scripts, with a constant `transport` of type PageTransport in scope. */
  bridge?: string;
  pageArgs?: string[];
  /** False: a hidden window's page runs no script, not even one in an attribute. */
  scripts?: false;
  session?: {
    inMemory: true;
    allow(url: string): boolean;
    /** Serves this hidden window in place of the application: all that it loads, its page too, has a media address. */
    media?: MediaHandler;
  };
  // Wishes that a browser's window doesn't grant.
  resizable?: boolean;
  minimizable?: boolean;
  maximizable?: boolean;
  fullscreenable?: boolean;
  menuBar?: boolean;
}

export interface WebSessionOptions {
  /** Names a browser profile of its own in the user-data folder, which lasts from run to run. */
  partition: `persist:${string}`;
  /** Of a SOCKS 5 proxy on 127.0.0.1, through which everything goes. Asked when the session's browser starts. */
  proxyPort(): Promise<number>;
}

/**
 * Hidden windows for pages of the open web. Such a page is mute and has no bridge. It loads no fonts and no media,
 * downloads nothing, and opens no window.
 */
export interface WebSession {
  createWindow(size: { width: number; height: number }): WebWindow;
}

/** Every call fails once the window is gone. */
export interface WebWindow {
  userAgent(): Promise<string>;
  setUserAgent(userAgent: string): Promise<void>;
  /** Ends when the page has loaded. */
  load(url: string): Promise<void>;
  run(script: string): Promise<unknown>;
  /** Safe to call again. */
  destroy(): void;
}

export interface WinEvents {
  /** Bounds are still readable, and the page has not unloaded yet. */
  close: (event: Preventable) => void;
  closed: () => void;
  show: () => void;
  /** Resizing and moving are told when they are finished. */
  resized: () => void;
  moved: () => void;
  'leave-full-screen': () => void;
}

/** Every call is safe on a destroyed window. */
export interface Win {
  readonly id: number;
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
  /** Every finished load. */
  loaded: () => void;
  'load-started': () => void;
  'user-zoom': (direction: 'in' | 'out') => void;
  /** "clean-exit" is no crash. */
  gone: (details: { reason: string; exitCode: number }) => void;
  'context-menu': (details: { isEditable: boolean; selectionText: string }) => void;
  /** A navigation that the page itself started. */
  navigate: (url: string, event: Preventable) => void;
}

export interface Page {
  /** Both reject when the page can't be loaded. */
  loadFile(path: string): Promise<void>;
  loadURL(url: string): Promise<void>;
  url(): string;
  reload(ignoreCache?: boolean): void;
  run(script: string): Promise<unknown>;
  /** Dropped when the page is gone. */
  send(channel: string, value: unknown): void;
  isDestroyed(): boolean;
  zoomFactor(): number;
  setZoomFactor(factor: number): void;
  zoomLevel(): number;
  /** factor = 1.2 ** level */
  setZoomLevel(level: number): void;
  setMuted(on: boolean): void;
  setThrottling(on: boolean): void;
  toggleInspector(): void;
  edit(command: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pastePlain' | 'delete' | 'selectAll'): void;
  /** A PNG unless told otherwise. `quality` is a JPEG's, from 0 to 100. */
  capture(options?: {
    transparent?: boolean;
    format?: 'png' | 'jpeg';
    quality?: number;
  }): Promise<Uint8Array>;
  /** Makes the page's browser drop what it only keeps for later, such as decoded pictures. */
  releaseMemory(): Promise<void>;
  printPdf(options: { background: boolean; cssPageSize: boolean; outline: boolean }): Promise<Uint8Array>;
  on<Name extends keyof PageEvents>(name: Name, listener: PageEvents[Name]): void;
  /** The window itself is always denied. */
  onNewWindow(listener: (url: string) => void): void;
}

/** What a bridge script gets to build its object from. Nothing else in the page can reach it. */
export interface PageTransport {
  /** The operating system, as Node names it. */
  readonly platform: string;
  /** The window's `pageArgs`. */
  readonly args: readonly string[];
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Answers a function that detaches exactly this listener. */
  on(channel: string, listener: (value: unknown) => void): () => void;
  /** The path of a file that the user dropped or picked; empty for any other. */
  pathForFile(file: File): Promise<string>;
}

/** At an end "by-system", as when the user logs out, perhaps nobody is there to answer a question. */
export type CloseReason = 'close' | 'reload' | 'by-system';

/**
 * The `detail` of the event "close-request" on a page's `window`, before the page goes. A listener adds its answer. One
 * "false" keeps all as it is; the page may then ask the user and go by itself.
 */
export interface CloseRequest {
  reason: CloseReason;
  answers: Promise<boolean>[];
}

/** Who asked: filled from the core's own table, never from what the page says. */
export interface RequestEvent {
  sender: Page;
  /** Of the document that asked, also when it has gone since: its last words count. */
  frameUrl: string;
  window: Win;
}

export type RequestHandler = (event: RequestEvent, ...args: unknown[]) => unknown;

export interface Requests {
  /** A second handler for a channel throws. Requests of one page arrive in the order they were sent. */
  handle(channel: string, handler: RequestHandler): void;
  remove(channel: string): void;
}

export interface MediaRequest {
  url: string;
  method: string;
  headers: Headers;
  /** Fires when the page drops the request. */
  signal: AbortSignal;
}

export interface MediaAnswer {
  status: number;
  headers: Record<string, string>;
  /** A stream that is destroyed breaks the connection: a cut-off answer never looks complete. */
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
  createFolders?: boolean;
}

export interface SaveDialogOptions {
  title: string;
  message?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

/** What comes from the feed is signed, but not made fit for a page. */
export interface UpdaterEvents {
  checking: () => void;
  available: (release: { version: unknown; notes?: unknown; bytes?: number }) => void;
  'up-to-date': (release: { version: unknown }) => void;
  progress: (
    figures: Partial<Record<'percent' | 'transferred' | 'total' | 'bytesPerSecond', number>>,
  ) => void;
  downloaded: (release: { version: unknown; notes?: unknown }) => void;
  /** The quit for the install didn't happen; the update stays ready. */
  'install-refused': () => void;
  /** The last run quit for an install, and this is still the old version. */
  'install-failed': () => void;
  error: (error: unknown) => void;
}

export interface UpdaterSettings {
  feedUrl: string;
  channel: string;
  /** Only releases that were signed for this id with the other half of this key count. */
  appId: string;
  publicKey: string;
}

/**
 * Replaces the installed application with a release from an HTTPS feed. It downloads and installs only when asked, and
 * never takes an older version or a prerelease.
 */
export interface Updater {
  /** Once, before anything else. */
  configure(settings: UpdaterSettings): void;
  /** Both end after their last event, and reject when they fail. */
  check(): Promise<void>;
  /** Of the release that the last check has found. */
  download(): Promise<void>;
  /** Swaps the versions when the core has ended, and starts the new one with the same arguments. */
  quitAndInstall(): void;
  on<Name extends keyof UpdaterEvents>(name: Name, listener: UpdaterEvents[Name]): void;
}

export interface Os {
  /** Absent where the application can't replace itself. */
  updater?: Updater;
  /**
   * A dialog without a place of its own opens where such files lie. One that can't be shown counts as closed, and the
   * page says why.
   */
  openDialog(
    win: Win | null,
    options: OpenDialogOptions,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
  saveDialog(win: Win | null, options: SaveDialogOptions): Promise<{ canceled: boolean; filePath?: string }>;
  /** A message box of the system, which needs no browser. The whole process waits for it, so no quit takes it away. */
  showLastMessage(title: string, text: string): void;
  /** Rejects when the system refuses. */
  openExternal(url: string): Promise<void>;
  /** Empty text for success, else what went wrong. */
  openPath(path: string): Promise<string>;
  showItem(path: string): void;
  writeClipboard(text: string): void;
  /** Moves a file or folder to the system's trash; rejects when that fails and never deletes. */
  trash(path: string): Promise<void>;
  /** Absent where the system shows no notices. */
  notify?: (notice: { title: string; body: string }, onClick: () => void) => void;
  power: {
    start(kind: 'prevent-app-suspension'): number;
    stop(id: number): void;
    isStarted(id: number): boolean;
  };
  /** Each call may throw. */
  secrets: { available(): boolean; seal(text: string): Uint8Array; open(sealed: Uint8Array): string };
  /** The shell's network fetch, apart from the global one: the request hook sees it. */
  fetch: typeof globalThis.fetch;
  /** All requests of the visible window and `fetch` calls to one host, on any port. Set before the window opens. */
  hook(
    scheme: string,
    host: string,
    hook: {
      /** Lets the window's requests to other ports pass unseen: on a loopback host those are all of its own. */
      port?: string;
      headers(url: string, headers: Record<string, string>): Record<string, string>;
      status(url: string, code: number): void;
    },
  ): void;
}

/** The desktop layer, whole, as the shell receives it. */
export interface Desktop {
  shell: Shell;
  requests: Requests;
  os: Os;
  /** Serves every address of the media scheme. Set once, before the first window. */
  serveMedia(handler: MediaHandler): void;
}
