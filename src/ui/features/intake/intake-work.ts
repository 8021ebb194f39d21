// What every import shares: its state, one run at a time with its progress, and the new project at its end.
import type { QxDesktop } from '#bridge/contract.ts';
import type { ConversionStep, SermonRangeAnswer } from '#church/sermon/requests.ts';
import { type IntakeFile, projectFromSource } from '#editing/proposals/new-project.ts';
import type { Quality } from '#projects/downloads/formats.ts';
import type { DownloadProgress } from '#projects/requests.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { newId, type Project, type SourceSermon } from '#shared/project/project-types.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { capture } from '#ui/kit/state/capture.ts';
import { createPace } from '#ui/kit/state/pace.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { OtherSource } from './other-source.ts';
import type { LinkFrom } from './source-links.ts';

export interface PeekCard {
  url: string;
  title: string;
  channel: string;
  durationSeconds: number | null;
  thumbnail: string | null;
  /** The position of the sermon in the video, in the church edition. */
  sermon?: SermonRangeAnswer | 'looking';
}

export interface IntakeState {
  /** "link": the link is being checked. "download": the video is being downloaded. */
  busy: false | 'sample' | 'file' | 'link' | 'download';
  coming: string | null;
  takesLinks: boolean;
  link: string;
  failure: { from: LinkFrom; code: FailCode } | null;
  /** How many other files were dropped together with the imported one. */
  others: number;
  fileFault: string | null;
  sampleFailed: boolean;
  stopped: boolean;
  card: PeekCard | null;
  /** A long file, while the user chooses how much of it to use. */
  file: IntakeFile | null;
  /** The chosen part of the linked video or file; null for all of it. */
  section: TranscribeSection | null;
  /** Only the church edition lets the user choose. */
  quality: Quality;
  progress: DownloadProgress | null;
  conversion: ConversionStep | null;
  startedAt: number | null;
  /** Estimated end of the download, in milliseconds of the clock. */
  endsAt: number | null;
}

export type IntakeBridge = Pick<QxDesktop, 'sample' | 'project' | 'shorts' | 'church'>;

export interface IntakeOptions {
  bridge: () => IntakeBridge;
  onProject: (project: Project) => void;
  /** Asks the user to sign in if needed, then runs the action. */
  gate?: (action: () => void) => void;
  language?: () => string | undefined;
  /** Returns the sermon that the user has chosen for the imported video. */
  takeSermon?: () => SourceSermon | null;
  /** Receives sources that aren't videos. */
  handOver?: (source: OtherSource) => void;
}

export type IntakeWork = ReturnType<typeof createIntakeWork>;

export const CLEARED = { failure: null, fileFault: null, sampleFailed: false, stopped: false } as const;
const AT_REST = {
  busy: false,
  coming: null,
  progress: null,
  conversion: null,
  startedAt: null,
  endsAt: null,
} as const;

export function createIntakeWork(options: IntakeOptions) {
  const { bridge, onProject, takeSermon } = options;
  const store = createStore<IntakeState>({
    ...CLEARED,
    ...AT_REST,
    takesLinks: false,
    link: '',
    others: 0,
    card: null,
    file: null,
    section: null,
    quality: '720p',
  });
  let isStopped = false;
  /** The latest run. What an earlier one still receives is ignored. */
  let latest: object | null = null;

  /** Checking a link only reads, so whatever the user begins meanwhile takes its place. */
  const isFree = () => !store.get().busy || store.get().busy === 'link';
  const createdAt = () => new Date().toISOString();

  const during = async (
    busy: Exclude<IntakeState['busy'], false>,
    work: (own: IntakeBridge, isLatest: () => boolean) => Promise<void>,
  ): Promise<void> => {
    if (!isFree()) return;
    const own = bridge();
    const run = {};
    latest = run;
    isStopped = false;
    store.set({ ...CLEARED, busy, startedAt: Date.now() });
    const pace = createPace();
    const unsubscribe = own.shorts.onDownloadProgress((progress) => {
      const { receivedBytes: done, totalBytes: of } = progress;
      store.set({ progress, endsAt: done !== null && of ? pace({ done, of }) : null });
    });
    const endConversion = own.church?.onIntakeProgress((step) => {
      if (busy !== 'file' || 'done' in step) return store.set({ conversion: null });
      store.set({ conversion: step, endsAt: step.ratio === null ? null : pace({ done: step.ratio, of: 1 }) });
    });
    try {
      await work(own, () => latest === run);
    } finally {
      unsubscribe();
      endConversion?.();
      if (latest === run) store.set(AT_REST);
    }
  };

  const finish = async (
    { project }: IntakeBridge,
    file: IntakeFile,
    source: LinkFrom | 'file' = 'file',
    id = newId(),
  ) => {
    capture('video_imported', { source });
    const answer = await project.fingerprint({ path: file.path }).catch(() => null);
    const fingerprint = answer && 'fingerprint' in answer ? answer.fingerprint : '';
    onProject(projectFromSource({ ...file, sermon: takeSermon?.() }, fingerprint, id, createdAt()));
  };

  return {
    store,
    isFree,
    createdAt,
    during,
    finish,
    isStopped: () => isStopped,
    /** Ends the check of a link that the user has changed. */
    dropCheck() {
      if (store.get().busy !== 'link') return;
      latest = null;
      store.set(AT_REST);
    },
    stop() {
      isStopped = true;
    },
  };
}
