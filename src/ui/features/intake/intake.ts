// Imports a video into a new project from a file, a link or a sample. Only one import runs at a time.
import type { QxDesktop } from '#bridge/contract.ts';
import { INTAKE_TEXT, intakeKind } from '#church/sermon/intake/intake-kinds.ts';
import type { ConversionStep, SermonRangeAnswer } from '#church/sermon/requests.ts';
import { type IntakeFile, projectFromSample, projectFromSource } from '#editing/proposals/new-project.ts';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { dictionaryPrompt, readDictionary } from '#editing/script/dictionary-prompt.ts';
import type { PeekAnswer } from '#projects/download-requests.ts';
import type { Quality } from '#projects/downloads/formats.ts';
import { driveFileId } from '#projects/drive-link.ts';
import type { DownloadProgress } from '#projects/requests.ts';
import { cleanSection } from '#projects/sources/source-section.ts';
import { isYouTubeVideoLink } from '#projects/youtube-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { extensionOf, UNSUPPORTED_VIDEO, VIDEO_EXTENSIONS } from '#shared/limits.ts';
import { newId, type Project, type SourceSermon } from '#shared/project/project-types.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { capture } from '#ui/kit/state/capture.ts';
import { createPace } from '#ui/kit/state/pace.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';
import { CONVERSION, INTAKE, LINK_HINTS } from './ko-intake.ts';
import { isOtherSource, type OtherSource } from './other-source.ts';
import { isPageLink, type LinkFrom, wholeLink } from './source-links.ts';
import { wholeInstead } from './whole-instead.ts';

/** Downloads with these errors can't succeed, so they aren't started. Other errors are left to the download. */
const HOPELESS: readonly FailCode[] = ['live', 'private', 'members', 'age', 'region'];

/** Seconds from which on transcription takes long, so that the user is asked to choose a part. */
const LONG_SECONDS = 20 * 60;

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

type IntakeBridge = Pick<QxDesktop, 'sample' | 'project' | 'shorts' | 'church'>;

interface IntakeOptions {
  bridge: () => IntakeBridge;
  onProject: (project: Project) => void;
  /** Asks the user to sign in if needed, then runs the action. */
  gate?: (action: () => void, kind: 'local') => void;
  isAppBusy?: () => boolean;
  drive?: boolean;
  language?: () => string | undefined;
  /** Returns the sermon that the user has chosen for the imported video. */
  takeSermon?: () => SourceSermon | null;
  /** Receives sources that aren't videos. */
  handOver?: (source: OtherSource) => void;
  now?: () => number;
}

export type Intake = ReturnType<typeof createIntake>;

const CLEARED = { failure: null, fileFault: null, sampleFailed: false, stopped: false } as const;
const AT_REST = {
  busy: false,
  coming: null,
  progress: null,
  conversion: null,
  startedAt: null,
  endsAt: null,
} as const;

const withoutStop = (sentence: string) => sentence.replace(/\.$/, '');

function sentenceOf(error: unknown): string {
  const text = error instanceof Error ? error.message : '';
  if (text === 'intake-busy') return CONVERSION.busy;
  return withoutStop(rejectionText(error, LINK_HINTS['file-open']));
}

const needsConversion = (name: string) => ['audio', 'broadcast'].includes(intakeKind(name));

const isTaken = (name: string, takesRecordings: boolean) =>
  VIDEO_EXTENSIONS.includes(extensionOf(name)) || (takesRecordings && needsConversion(name));

/**
 * Returns the first video, else the first recording, else the first file, for which the core then reports the problem.
 */
export function videoAmong(files: readonly File[]): File | undefined {
  const video = files.find(({ name }) => VIDEO_EXTENSIONS.includes(extensionOf(name)));
  return video ?? files.find(({ name }) => needsConversion(name)) ?? files[0];
}

export function createIntake(options: IntakeOptions) {
  const { bridge, onProject, gate = (action) => action(), isAppBusy = () => false } = options;
  const { drive = true, language, takeSermon, handOver, now = Date.now } = options;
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
  /** The chosen part of a failed download, offered again for the same link. */
  let remembered: { url: string; section: TranscribeSection } | null = null;
  let isStopped = false;

  const isFree = () => !store.get().busy && !isAppBusy();
  const createdAt = () => new Date(now()).toISOString();

  const during = async (
    busy: Exclude<IntakeState['busy'], false>,
    work: (own: IntakeBridge) => Promise<void>,
  ): Promise<void> => {
    if (!isFree()) return;
    const own = bridge();
    isStopped = false;
    store.set({ ...CLEARED, busy, startedAt: now() });
    const pace = createPace(now);
    const unsubscribe = own.shorts.onDownloadProgress((progress) => {
      const { receivedBytes: done, totalBytes: of } = progress;
      store.set({ progress, endsAt: done !== null && of ? pace({ done, of }) : null });
    });
    const endConversion = own.church?.onIntakeProgress((step) => {
      if (busy !== 'file' || 'done' in step) return store.set({ conversion: null });
      store.set({ conversion: step, endsAt: step.ratio === null ? null : pace({ done: step.ratio, of: 1 }) });
    });
    try {
      await work(own);
    } finally {
      unsubscribe();
      endConversion?.();
      store.set(AT_REST);
    }
  };

  const showFailure = (from: LinkFrom, code: FailCode) => {
    store.set({ failure: { from, code } });
    capture('error_shown', { where: from, code });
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

  const openFile = (open: (own: IntakeBridge) => Promise<IntakeFile | null>) =>
    during('file', async (own) => {
      // Removes the card of another video, which would hide this one and its errors.
      store.set({ file: null, card: null, section: null });
      try {
        const file = await open(own);
        const isLong = (file?.mediaInfo?.durationSeconds ?? 0) >= LONG_SECONDS;
        if (isLong) store.set({ file });
        else if (file) await finish(own, file);
      } catch (error) {
        store.set(isStopped ? { stopped: true } : { fileFault: sentenceOf(error) });
      }
    });

  const download = (
    from: LinkFrom,
    url: string,
    fetchFile: (
      own: IntakeBridge,
      projectId: string,
    ) => ReturnType<IntakeBridge['shorts']['downloadDriveVideo']>,
    section: TranscribeSection | null = null,
  ) =>
    during('download', async (own) => {
      store.set({ card: null, section: null });
      const projectId = newId();
      const answer = await fetchFile(own, projectId).catch(() => null);
      const isCancelled = isStopped || (answer && 'reason' in answer && answer.reason === 'cancelled');
      const failed = !answer || !('file' in answer);
      remembered = failed && !isCancelled && section ? { url, section } : null;
      if (!failed) {
        const { file } = answer;
        store.set({ link: '' });
        const inFile = !file.section && cleanSection(section, file.mediaInfo?.durationSeconds);
        // The church edition downloads the whole service but transcribes only the sermon.
        await finish(
          own,
          own.church && inFile ? { ...file, section: inFile, sectionInFile: true } : file,
          from,
          projectId,
        );
        if (inFile && !own.church) wholeInstead.set({ projectId });
      } else if (isCancelled) store.set({ stopped: true });
      else showFailure(from, answer?.code ?? 'failed');
    });

  /** `suspected` is why checking the link failed. A download's own error says less about a missing connection. */
  const startYouTubeDownload = (
    url: string,
    section: TranscribeSection | null = null,
    suspected?: FailCode,
  ) => {
    const { card, quality } = store.get();
    const title = card?.url === url ? card.title.trim() : '';
    const fetchFile = async ({ shorts, church }: IntakeBridge, projectId: string) => {
      const entries = readDictionary(await shorts.dictionary.list().catch(() => null));
      // The core can stop only what has already begun.
      if (isStopped) return { ok: false as const, reason: 'cancelled' };
      const answer = await shorts.downloadYouTubeVideo({
        url,
        prompt: dictionaryPrompt(entries),
        language: language?.(),
        ...(title && { title }),
        ...(church
          ? { quality, church: { projectId, transcribeSection: section ?? undefined, entries } }
          : section && { section }),
      });
      const isUntold = suspected && 'code' in answer && answer.code === 'failed';
      return isUntold ? { ...answer, code: suspected } : answer;
    };
    return download('youtube', url, fetchFile, section);
  };

  /** Selects the sermon as the card's section, unless the user has chosen another one meanwhile. */
  const findSermon = async (church: NonNullable<IntakeBridge['church']>, shown: PeekCard) => {
    const { url, durationSeconds: known } = shown;
    const looking: PeekCard = { ...shown, sermon: 'looking' };
    store.set({ card: looking });
    const answer = await church.sermonRange({ url, durationSeconds: known }).catch(() => null);
    const { card, section } = store.get();
    if (card !== looking) return;
    if (!answer?.ok) return store.set({ card: shown });
    store.set({
      card: { ...shown, durationSeconds: answer.durationSeconds, sermon: answer },
      section: section ?? answer.section,
    });
  };

  const showCard = (url: string, peek: Extract<PeekAnswer, { ok: true }>) => {
    const { title, channel } = peek;
    const { durationSeconds = null, thumbnail = null } = peek.cached ? {} : peek;
    const known = remembered?.url === url ? remembered.section : null;
    if (!known) remembered = null;
    const card = { url, title, channel, durationSeconds, thumbnail };
    store.set({ card, section: known && known.to <= (durationSeconds ?? 0) ? known : null });
    const { church } = bridge();
    if (church) void findSermon(church, card);
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    /** When the core can't download, links aren't even checked. */
    async readLinks(): Promise<void> {
      const answer = await bridge()
        .shorts.peekYouTube({ url: '' })
        .catch(() => null);
      store.set({ takesLinks: answer?.ok === false && answer.reason === 'invalid-url' });
    },

    setLink: (link: string) => store.set({ link, ...CLEARED }),
    setSection: (section: TranscribeSection | null) => store.set({ section }),
    setQuality: (quality: Quality) => store.set({ quality }),
    hushOthers: () => store.set({ others: 0 }),
    closeCard: () => store.set({ card: null, file: null, section: null }),

    async takeFile(): Promise<void> {
      const { file, section: asked } = store.get();
      const section = cleanSection(asked, file?.mediaInfo?.durationSeconds);
      if (!file) return;
      await during('file', async (own) => {
        await finish(own, section ? { ...file, section, sectionInFile: true } : file);
        store.set({ file: null, section: null });
      });
    },

    async trySample(id: string): Promise<void> {
      const sample = SAMPLES.find((each) => each.id === id);
      if (!sample) return;
      await during('sample', async (own) => {
        store.set({ coming: id });
        try {
          const answer = await own.sample.open({ id: sample.id });
          if (!answer.ok || answer.id !== id) return store.set({ sampleFailed: true });
          const { file, transcript, session } = answer;
          const known = await own.project.fingerprint({ path: file.path });
          const fingerprint = 'fingerprint' in known ? known.fingerprint : '';
          const contents = { transcript, session, fingerprint };
          const project = projectFromSample(sample, file, contents, newId, createdAt());
          if (project.transcript) onProject(project);
          else store.set({ sampleFailed: true });
        } catch {
          store.set({ sampleFailed: true });
        }
      });
    },

    pickFile(): void {
      gate(
        () =>
          void openFile(async ({ shorts }) => {
            const answer = await shorts.selectVideo();
            return answer.canceled ? null : answer.file;
          }),
        'local',
      );
    },

    async dropFile(files: readonly File[]): Promise<void> {
      const file = videoAmong(files);
      if (!isFree()) return;
      const showFault = (fileFault: string) => store.set({ ...CLEARED, card: null, file: null, fileFault });
      if (!file) return showFault(INTAKE.unreceived);
      const others = files.length - 1;
      const isVideo = !extensionOf(file.name) || isTaken(file.name, Boolean(bridge().church));
      if (!isVideo) {
        const known = files.filter(isOtherSource);
        if (handOver && known.length > 0) return handOver({ files: known });
        return showFault(bridge().church ? INTAKE_TEXT.unsupported : withoutStop(UNSUPPORTED_VIDEO));
      }
      const path = await bridge().shorts.getPathForFile(file);
      if (!path) return showFault(INTAKE.unreceived);
      const open = ({ shorts }: IntakeBridge) => {
        store.set({ coming: file.name, others });
        return shorts.inspectVideo({ videoPath: path });
      };
      gate(() => void openFile(open), 'local');
    },

    async submitLink(text = store.get().link): Promise<void> {
      const url = wholeLink(text);
      store.set(CLEARED);
      if (drive && driveFileId(url))
        return download('drive', url, ({ shorts }) => shorts.downloadDriveVideo({ url }));
      if (handOver && isPageLink(url)) {
        store.set({ link: '' });
        return handOver({ link: url });
      }
      if (!isYouTubeVideoLink(url)) return;
      let goesOn = false;
      let suspected: FailCode | undefined;
      await during('link', async ({ shorts, church }) => {
        const peek = await shorts.peekYouTube({ url }).catch(() => null);
        // A church service that was already downloaded still needs its sermon found.
        if (peek?.ok && (!peek.cached || church) && peek.title) showCard(url, peek);
        else if (peek && !peek.ok && peek.code && HOPELESS.includes(peek.code))
          showFailure('youtube', peek.code);
        else {
          goesOn = true;
          suspected = peek?.ok === false ? peek.code : undefined;
        }
      });
      if (goesOn) await startYouTubeDownload(url, null, suspected);
    },

    startYouTubeDownload,

    async stop(): Promise<void> {
      isStopped = true;
      const { conversion, coming } = store.get();
      if (conversion || needsConversion(coming ?? ''))
        void bridge()
          .church?.intakeCancel()
          .catch(() => null);
      await bridge()
        .shorts.stopDownload()
        .catch(() => null);
    },
  };
}
