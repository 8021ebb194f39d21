import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RequestFrame } from '#bridge/request-frame.ts';
import { checkFfmpeg } from '#media/ffmpeg/check-ffmpeg.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import { asRecord } from '#shared/record.ts';
import type { OpenExternal } from './external-opener.ts';
import { isResultUrl } from './external-url.ts';
import type { LicenseEntry, RuntimeInfo } from './requests.ts';
import type { RuntimeConfig } from './start/runtime-config.ts';
import type { DownloadStops } from './stores/download-stops.ts';
import type { HeldStore } from './stores/held-results.ts';
import type { JobBoard, JobRow } from './stores/job-board.ts';
import type { OnboardingStore } from './stores/onboarding-store.ts';
import { type BusyTests, quitLosses } from './stores/quit-losses.ts';
import type { RunningRequests } from './stores/running-requests.ts';
import type { SpeedLines, SpeedStage } from './stores/speed-lines.ts';
import type { FontSteps } from './window/font-step-controller.ts';

/** Stages that the page may report. The core writes the others itself. */
const PAGE_STAGES: readonly SpeedStage[] = ['flow', 'editor', 'precision', 'cards', 'dictionary'];
const MAX_JOB_ID = 40;

interface ShellServices {
  appDir: string;
  config: Pick<RuntimeConfig, 'privacyUrl' | 'termsUrl' | 'gplSourceUrl'>;
  runtimeInfo: RuntimeInfo;
  jobBoard: Pick<JobBoard, 'seen'> & { publicJobRows(): JobRow[] };
  speed: Pick<SpeedLines, 'writeSpeed'>;
  openExternal: OpenExternal;
  resolveMediaBinary: ResolveMediaBinary;
  /** The path of whisper-cli. */
  speechProgram: string;
  /** Null in the church edition, which has no text sizes. */
  fontSteps: FontSteps | null;
  onboarding: OnboardingStore;
  held: HeldStore;
  downloadStops: Pick<DownloadStops, 'running'>;
  busyTests: BusyTests;
  runningRequests: Pick<RunningRequests, 'reloadLosses'>;
  ledger: Pick<Ledger, 'giveBack' | 'areComing' | 'missed'>;
}

/** Registers the channels that belong to the whole application and not to one feature. */
export function registerShellChannels(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  services: ShellServices,
): void {
  const { config, jobBoard, speed, openExternal, resolveMediaBinary, fontSteps, onboarding, held } = services;

  handle('qx:shorts:onboarding:get', () => onboarding.get());
  handle('qx:shorts:onboarding:set', (_, payload) => onboarding.set(payload?.seenTour, payload?.tourVersion));
  handle('qx:shorts:onboarding:coach', (_, payload) => onboarding.coach(asRecord(payload)));

  const openPage = async (url: string) => ({
    ok: url.startsWith('https://') && (await openExternal(url, 'config-page')),
  });
  handle('qx:shorts:open-privacy', () => openPage(config.privacyUrl));
  handle('qx:shorts:open-terms', () => openPage(config.termsUrl));
  handle('qx:shorts:open-gpl-source', () => openPage(config.gplSourceUrl));
  handle('qx:shorts:open-link', async (_, payload) => {
    const url = payload?.url;
    return { ok: isResultUrl(url) && (await openExternal(url, 'open-link')) };
  });
  handle('qx:shorts:licenses:get', async () => {
    try {
      const list: unknown = JSON.parse(await readFile(join(services.appDir, 'ui', 'licenses.json'), 'utf8'));
      return Array.isArray(list) ? (list as LicenseEntry[]) : [];
    } catch {
      return [];
    }
  });

  if (fontSteps) {
    handle('qx:shorts:font-step:get', () => fontSteps.state());
    handle('qx:shorts:font-step:set', (_, payload) => fontSteps.set(payload?.step));
  }

  handle('qx:shorts:speed', (_, stage, fields) => {
    const known = PAGE_STAGES.find((each) => each === stage);
    const told = asRecord(fields);
    if (known && told) speed.writeSpeed(known, told);
  });
  handle('qx:shorts:get-runtime-info', () => services.runtimeInfo);
  handle('qx:shorts:check-ffmpeg', () => checkFfmpeg(resolveMediaBinary, services.speechProgram));

  handle('qx:shorts:jobs:get', () => jobBoard.publicJobRows());
  handle('qx:shorts:jobs:quit-losses', (_, payload) =>
    payload?.reload === true
      ? services.runningRequests.reloadLosses()
      : quitLosses({
          jobs: jobBoard.publicJobRows(),
          downloads: services.downloadStops.running().user,
          busyTests: services.busyTests,
        }),
  );
  handle(
    'qx:shorts:jobs:seen',
    (_, id) => typeof id === 'string' && id.length <= MAX_JOB_ID && jobBoard.seen(id),
  );

  handle('qx:shorts:orders:give-back', (_, ids) => services.ledger.giveBack(Array.isArray(ids) ? ids : []));
  handle('qx:shorts:orders:coming', (_, payload) =>
    services.ledger.areComing(payload?.kind, payload?.projectId),
  );
  handle('qx:shorts:orders:missed', () => services.ledger.missed());

  // The store itself refuses requests without a valid project or kind.
  handle('qx:shorts:held:take', ({ isWaiting }, payload) => held.take(asRecord(payload) ?? {}, isWaiting));
  handle('qx:shorts:held:drop', (_, payload) => held.drop(asRecord(payload) ?? {}));
  handle('qx:shorts:held:peek', (_, projectId) => held.peek(projectId));
  handle('qx:shorts:held:list', () => held.list());
}
