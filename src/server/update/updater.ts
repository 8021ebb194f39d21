import { accessSync, constants } from 'node:fs';
import { dirname } from 'node:path';
import type { Updater } from '#platform/types.ts';
import { clamp } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import { isHttpsUrl } from '../hello/stored-hello.ts';
import type { ActivityReason, InstallState, UpdateState } from '../requests.ts';
import { sanitizeReleaseNotes, sanitizeUpdateError, sanitizeVersion } from './feed-texts.ts';

const STARTUP_CHECK_DELAY_MS = 8000;
const SESSION_CHECK_INTERVAL_MS = 15 * 60_000;
/** Shorter than the interval between checks, so that a check that is due slightly early isn't skipped. */
const SESSION_CHECK_THROTTLE_MS = 10 * 60_000;
const MANUAL_CHECK_THROTTLE_MS = 30_000;
/** How many milliseconds to wait before restarting, so that the answer can reach the page. */
const INSTALL_DELAY_MS = 150;

const ALLOWED_ACTIVITY_REASONS: readonly ActivityReason[] = [
  'idle',
  'analysis',
  'media-download',
  'audio-extraction',
  'preview-render',
  'final-render',
  'saving',
];
const NO_ERROR = { errorCode: null, errorMessage: null };
const INSTALL_FAILED = {
  errorCode: 'INSTALL_FAILED',
  errorMessage: '새 버전으로 바꾸지 못했어요. 지금 앱은 그대로 쓸 수 있어요.',
};

/** Whether a restart would interrupt a job or a download. */
export function installBusy(jobRows: readonly { state: string }[], downloads: number): boolean {
  return downloads > 0 || jobRows.some(({ state }) => state === 'waiting' || state === 'running');
}

function isWritable(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

const amountOf = (value: unknown) => (Number.isFinite(value) ? Math.max(0, value as number) : 0);

interface UpdaterOptions {
  app: { isPackaged: boolean; version: string; appId: string; installRoot: string };
  config: { updateFeedUrl: string; updatePublicKey: string; updateChannel: string; releaseChannel: string };
  /** The updater. Without it the application can't update itself. */
  component: Updater | undefined;
  /** Whether a restart would interrupt any work of the core, including uploads. */
  isBusy(): boolean;
  onState(state: UpdateState): void;
  /** With true, the main window closes without asking. False when the installation has failed. */
  setUpdating(isUpdating: boolean): void;
  now?: () => number;
}

export type UpdaterController = ReturnType<typeof createShortsUpdaterController>;

/**
 * Checks for new versions automatically, but downloads and restarts only when told to, and never while work is running.
 */
export function createShortsUpdaterController(options: UpdaterOptions) {
  const { app, config, isBusy, onState, setUpdating, now = Date.now } = options;
  const feedUrl = config.updateFeedUrl.trim().replace(/\/$/, '');
  const supported = app.isPackaged && options.component !== undefined && isHttpsUrl(feedUrl);
  const { installRoot } = app;
  // The updater if there is enough access to the disk: a new version is unpacked beside the installation and then moved
  // into it.
  const component =
    supported && [dirname(installRoot), installRoot].every(isWritable) ? options.component : undefined;

  let state: UpdateState = {
    supported,
    phase: component ? 'idle' : 'disabled',
    disabledReason: supported && !component ? 'read-only-location' : null,
    installRoot,
    currentVersion: app.version,
    latestVersion: null,
    notes: [],
    channel: config.updateChannel,
    releaseChannel: config.releaseChannel === 'beta' ? 'beta' : 'stable',
    checkedAt: null,
    downloadPercent: 0,
    transferredBytes: 0,
    totalBytes: 0,
    bytesPerSecond: 0,
    ...NO_ERROR,
    installBlocked: false,
    errorAsked: false,
    activityReason: 'idle',
  };
  let activity: { busy: boolean; reason: ActivityReason } = { busy: false, reason: 'idle' };
  let checking: Promise<UpdateState> | null = null;
  let downloading: Promise<UpdateState> | null = null;
  let checkStartedAt = Number.NEGATIVE_INFINITY;
  /** Whether the user started the running check or download. */
  let isAsked = false;
  let isConfigured = false;
  let isInitialized = false;
  let isInstalling = false;

  const phase = () => state.phase;
  const timeText = () => new Date(now()).toISOString();
  const busyNow = () => activity.busy || isBusy();

  function patchState(change: Partial<UpdateState>): UpdateState {
    state = { ...state, installBlocked: activity.busy, ...change, activityReason: activity.reason };
    onState(state);
    return state;
  }

  const failWith = (error: unknown, more?: Partial<UpdateState>) =>
    patchState({ phase: 'error', ...sanitizeUpdateError(error), errorAsked: isAsked, ...more });

  function giveUpInstall(): void {
    if (isInstalling) setUpdating(false);
    isInstalling = false;
  }

  function configureUpdater(updater: Updater): void {
    if (isConfigured) return;
    isConfigured = true;
    updater.configure({ feedUrl, channel: 'latest', appId: app.appId, publicKey: config.updatePublicKey });
    updater.on('checking', () => patchState({ phase: 'checking', ...NO_ERROR }));
    updater.on('available', ({ version, notes, bytes }) =>
      patchState({
        phase: 'available',
        latestVersion: sanitizeVersion(version),
        notes: sanitizeReleaseNotes(notes),
        totalBytes: amountOf(bytes),
        checkedAt: timeText(),
        ...NO_ERROR,
      }),
    );
    updater.on('up-to-date', ({ version }) =>
      patchState({
        phase: 'up-to-date',
        latestVersion: sanitizeVersion(version) ?? app.version,
        checkedAt: timeText(),
        ...NO_ERROR,
      }),
    );
    updater.on('progress', ({ percent, transferred, total, bytesPerSecond }) =>
      patchState({
        phase: 'downloading',
        downloadPercent: clamp(amountOf(percent), 0, 100),
        transferredBytes: amountOf(transferred),
        totalBytes: amountOf(total) || state.totalBytes,
        bytesPerSecond: amountOf(bytesPerSecond),
      }),
    );
    updater.on('downloaded', ({ version, notes }) =>
      patchState({
        phase: 'downloaded',
        latestVersion: sanitizeVersion(version) ?? state.latestVersion,
        notes: notes ? sanitizeReleaseNotes(notes) : state.notes,
        downloadPercent: 100,
        transferredBytes: state.totalBytes || state.transferredBytes,
        ...NO_ERROR,
      }),
    );
    updater.on('install-refused', giveUpInstall);
    updater.on('install-failed', () => patchState({ phase: 'error', ...INSTALL_FAILED, errorAsked: true }));
    updater.on('error', (error) => {
      giveUpInstall();
      failWith(error);
    });
  }

  function check(updater: Updater): Promise<UpdateState> {
    const ask = async () => {
      checkStartedAt = now();
      await updater.check();
      return state;
    };
    checking ??= ask()
      .catch((error) => failWith(error, { checkedAt: timeText() }))
      .finally(() => {
        checking = null;
      });
    return checking;
  }

  async function checkForUpdates({ manual = false } = {}): Promise<UpdateState> {
    // A new check would show a finished or running download as an available update again.
    if (!component || phase() === 'downloading' || phase() === 'downloaded') return state;
    // An automatic check must not offer an update again that failed to install, until the user has seen the error.
    if (!manual && (phase() === 'available' || state.errorCode === INSTALL_FAILED.errorCode)) return state;
    configureUpdater(component);
    if (checking) {
      // When the user starts a check during an automatic one, its result counts as requested.
      isAsked ||= manual;
      return checking;
    }
    const throttleMs = manual ? MANUAL_CHECK_THROTTLE_MS : SESSION_CHECK_THROTTLE_MS;
    if (now() - checkStartedAt < throttleMs && phase() !== 'error') return state;
    isAsked = manual;
    return check(component);
  }

  async function download(updater: Updater): Promise<UpdateState> {
    isAsked = true;
    // If the last check was long ago, the update may have been withdrawn or replaced, so this checks again.
    if (now() - checkStartedAt >= SESSION_CHECK_THROTTLE_MS) await check(updater);
    if (phase() !== 'available') return state;
    patchState({ phase: 'downloading', downloadPercent: 0, transferredBytes: 0, ...NO_ERROR });
    try {
      await updater.download();
      return state;
    } catch (error) {
      return failWith(error);
    }
  }

  async function downloadUpdate(): Promise<UpdateState> {
    if (!component || phase() !== 'available') return downloading ?? state;
    downloading ??= download(component).finally(() => {
      downloading = null;
    });
    return downloading;
  }

  function installUpdate(): InstallState {
    if (!component || phase() !== 'downloaded') return { ...state, installStarted: false };
    if (isInstalling) return { ...state, installStarted: true };
    if (busyNow()) return { ...patchState({ installBlocked: true }), installStarted: false };
    isInstalling = true;
    setUpdating(true);
    setTimeout(() => {
      try {
        component.quitAndInstall();
      } catch {
        giveUpInstall();
      }
    }, INSTALL_DELAY_MS);
    return { ...state, installStarted: true };
  }

  return {
    getState: () => state,
    busyNow,
    checkForUpdates,
    downloadUpdate,
    installUpdate,

    initialize(): UpdateState {
      if (!component || isInitialized) return state;
      isInitialized = true;
      configureUpdater(component);
      setTimeout(checkForUpdates, STARTUP_CHECK_DELAY_MS).unref();
      setInterval(checkForUpdates, SESSION_CHECK_INTERVAL_MS).unref();
      return state;
    },

    /** Tells what the page is busy with, which delays a restart. */
    setActivity(told: unknown): UpdateState {
      const { busy, reason } = asRecord(told) ?? {};
      const known = ALLOWED_ACTIVITY_REASONS.find((each) => each === reason);
      activity = { busy: Boolean(busy), reason: known ?? (busy ? 'saving' : 'idle') };
      return patchState({});
    },

    /**
     * Checks, downloads and installs without further questions. Work that began during the download still delays the
     * restart.
     */
    async forceUpdate(): Promise<InstallState> {
      await downloading;
      if (phase() !== 'available') await checkForUpdates({ manual: true });
      await downloadUpdate();
      return installUpdate();
    },
  };
}
