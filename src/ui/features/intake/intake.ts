// How a video comes into a new project: as a file, by a link, or as a sample. One thing at a time.
import type { QxDesktop } from '#bridge/contract.ts';
import { type IntakeFile, projectFromSample, projectFromSource } from '#editing/proposals/new-project.ts';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { dictionaryPrompt, readDictionary } from '#editing/script/dictionary-prompt.ts';
import type { PeekAnswer } from '#projects/download-requests.ts';
import { driveFileId } from '#projects/drive-link.ts';
import type { DownloadProgress } from '#projects/requests.ts';
import { cleanSection } from '#projects/sources/source-section.ts';
import { isYouTubeVideoLink } from '#projects/youtube-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { extensionOf, VIDEO_EXTENSIONS } from '#shared/limits.ts';
import { newId, type Project } from '#shared/project/project-types.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { capture } from '#ui/kit/capture.ts';
import { errorText } from '#ui/kit/ko-reasons.ts';
import { createPace } from '#ui/kit/pace.ts';
import { createStore } from '#ui/kit/store.ts';
import { LINK_HINTS } from './ko-intake.ts';
import type { LinkFrom } from './source-links.ts';
import { wholeInstead } from './whole-instead.ts';

/** A download of these can't succeed, so that none is begun. The others are judged by the download itself. */
const HOPELESS: readonly FailCode[] = ['live', 'private', 'members', 'age', 'region'];

/** Speech of this length takes a while to hear, so that it pays to take only a part. */
const LONG_SECONDS = 20 * 60;

/** A video behind a link, shown before it is downloaded. */
export interface PeekCard {
  url: string;
  title: string;
  channel: string;
  durationSeconds: number | null;
  thumbnail: string | null;
}

export interface IntakeState {
  /** "link": it is looked at. "download": it comes. */
  busy: false | 'sample' | 'file' | 'link' | 'download';
  /** What is coming in, as the user knows it: a file's name or a sample's id. */
  coming: string | null;
  link: string;
  failure: { from: LinkFrom; code: FailCode } | null;
  /** Why the last file could not be opened, in one sentence. */
  fileFault: string | null;
  sampleFailed: boolean;
  stopped: boolean;
  card: PeekCard | null;
  /** A long file, before it is known how much of it is wanted. */
  file: IntakeFile | null;
  /** The part of the card's video or of the file that is wanted; null for all of it. */
  section: TranscribeSection | null;
  progress: DownloadProgress | null;
  startedAt: number | null;
  /** When it will be here at the pace so far, in milliseconds of the clock. */
  endsAt: number | null;
}

type IntakeBridge = Pick<QxDesktop, 'sample' | 'project' | 'shorts'>;

export interface IntakeOptions {
  bridge: () => IntakeBridge | undefined;
  onProject: (project: Project) => void;
  /** Asks for a sign-in where one is wanted, then runs the action. */
  gate?: (action: () => void, kind: 'local') => void;
  /** Whether another part of the application keeps the user waiting. */
  isAppBusy?: () => boolean;
  /** Whether Google Drive links are taken. */
  drive?: boolean;
  language?: () => string | undefined;
  now?: () => number;
}

export type Intake = ReturnType<typeof createIntake>;

const CLEARED = { failure: null, fileFault: null, sampleFailed: false, stopped: false } as const;
const AT_REST = { busy: false, coming: null, progress: null, startedAt: null, endsAt: null } as const;

/** The core's own sentence when it wrote one for the user; whatever else it says is not for people. */
const SENTENCE = /^[가-힣].*요\.$/;
function sentenceOf(error: unknown): string {
  const text = error instanceof Error ? error.message : '';
  return SENTENCE.test(text) ? text.replace(/\.$/, '') : (errorText(error) ?? LINK_HINTS['file-open']);
}

/** Of several files the first that is a video; else the first, so that the core can say what is wrong with it. */
export function videoAmong(files: readonly File[]): File | undefined {
  return files.find(({ name }) => VIDEO_EXTENSIONS.includes(extensionOf(name))) ?? files[0];
}

export function createIntake(options: IntakeOptions) {
  const { bridge, onProject, gate = (action) => action(), isAppBusy = () => false } = options;
  const { drive = true, language, now = Date.now } = options;
  const store = createStore<IntakeState>({
    ...CLEARED,
    ...AT_REST,
    link: '',
    card: null,
    file: null,
    section: null,
  });
  /** The section of a download that failed, offered again with the same link. */
  let remembered: { url: string; section: TranscribeSection } | null = null;
  let isStopped = false;

  const isFree = () => bridge() !== undefined && !store.get().busy && !isAppBusy();
  const createdAt = () => new Date(now()).toISOString();

  /** Runs one thing at a time, with its progress in the store. */
  const during = async (
    busy: Exclude<IntakeState['busy'], false>,
    work: (own: IntakeBridge) => Promise<void>,
  ): Promise<void> => {
    const own = bridge();
    if (!own || !isFree()) return;
    isStopped = false;
    store.set({ ...CLEARED, busy, startedAt: now() });
    const pace = createPace(now);
    const unsubscribe = own.shorts.onDownloadProgress((progress) => {
      const { receivedBytes: done, totalBytes: of } = progress;
      store.set({ progress, endsAt: done !== null && of ? pace({ done, of }) : null });
    });
    try {
      await work(own);
    } finally {
      unsubscribe();
      store.set(AT_REST);
    }
  };

  const showFailure = (from: LinkFrom, code: FailCode) => {
    store.set({ failure: { from, code } });
    capture('error_shown', { where: from, code });
  };

  const finish = async ({ project }: IntakeBridge, file: IntakeFile, source: LinkFrom | 'file' = 'file') => {
    capture('video_imported', { source });
    const answer = await project.fingerprint({ path: file.path }).catch(() => null);
    const fingerprint = answer && 'fingerprint' in answer ? answer.fingerprint : '';
    const id = newId();
    onProject(projectFromSource(file, fingerprint, id, createdAt()));
    return id;
  };

  const openFile = (open: (own: IntakeBridge) => Promise<IntakeFile | null>) =>
    during('file', async (own) => {
      store.set({ file: null });
      try {
        const file = await open(own);
        const isLong = (file?.mediaInfo?.durationSeconds ?? 0) >= LONG_SECONDS;
        if (isLong) store.set({ file, section: null });
        else if (file) await finish(own, file);
      } catch (error) {
        store.set(isStopped ? { stopped: true } : { fileFault: sentenceOf(error) });
      }
    });

  const download = (
    from: LinkFrom,
    url: string,
    fetchFile: (own: IntakeBridge) => ReturnType<IntakeBridge['shorts']['downloadDriveVideo']>,
    section: TranscribeSection | null = null,
  ) =>
    during('download', async (own) => {
      store.set({ card: null, section: null });
      const answer = await fetchFile(own).catch(() => null);
      const isCancelled = isStopped || (answer && 'reason' in answer && answer.reason === 'cancelled');
      const failed = !answer || !('file' in answer);
      remembered = failed && !isCancelled && section ? { url, section } : null;
      if (!failed) {
        const { file } = answer;
        store.set({ link: '' });
        const projectId = await finish(own, file, from);
        const isPartMissed = !file.section && cleanSection(section, file.mediaInfo?.durationSeconds);
        if (isPartMissed) wholeInstead.set({ projectId });
      } else if (isCancelled) store.set({ stopped: true });
      else showFailure(from, answer?.code ?? 'failed');
    });

  const startYouTubeDownload = (url: string, section: TranscribeSection | null = null) => {
    const { card } = store.get();
    const title = card?.url === url ? card.title.trim() : '';
    const fetchFile = async ({ shorts }: IntakeBridge) => {
      const prompt = dictionaryPrompt(readDictionary(await shorts.dictionary.list().catch(() => null)));
      // The core's stop reaches only what has begun.
      if (isStopped) return { ok: false as const, reason: 'cancelled' };
      return shorts.downloadYouTubeVideo({
        url,
        prompt,
        language: language?.(),
        ...(title && { title }),
        ...(section && { section }),
      });
    };
    return download('youtube', url, fetchFile, section);
  };

  const showCard = (url: string, peek: Extract<PeekAnswer, { cached: false }>) => {
    const { title, channel, durationSeconds, thumbnail } = peek;
    const known = remembered?.url === url ? remembered.section : null;
    if (!known) remembered = null;
    store.set({
      card: { url, title, channel, durationSeconds, thumbnail },
      section: known && known.to <= (durationSeconds ?? 0) ? known : null,
    });
  };

  return {
    get: store.get,
    subscribe: store.subscribe,

    /** Whether links can be taken at all: a core without downloads doesn't even look at them. */
    async takesLinks(): Promise<boolean> {
      const answer = await bridge()
        ?.shorts.peekYouTube({ url: '' })
        .catch(() => null);
      return answer?.ok === false && answer.reason === 'invalid-url';
    },

    setLink: (link: string) => store.set({ link, ...CLEARED }),
    setSection: (section: TranscribeSection | null) => store.set({ section }),
    closeCard: () => store.set({ card: null, file: null, section: null }),

    /** Goes on with the long file, or with the chosen part of it. */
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

    /** Opens the system's dialog. */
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
      if (!file || !isFree()) return;
      const path = await bridge()!.shorts.getPathForFile(file);
      if (!path) return;
      const open = ({ shorts }: IntakeBridge) => {
        store.set({ coming: file.name });
        return shorts.inspectVideo({ videoPath: path });
      };
      gate(() => void openFile(open), 'local');
    },

    async submitLink(text = store.get().link): Promise<void> {
      const url = text.trim();
      store.set(CLEARED);
      if (drive && driveFileId(url))
        return download('drive', url, ({ shorts }) => shorts.downloadDriveVideo({ url }));
      if (!isYouTubeVideoLink(url)) return;
      let goesOn = false;
      await during('link', async ({ shorts }) => {
        const peek = await shorts.peekYouTube({ url }).catch(() => null);
        if (peek?.ok && !peek.cached && peek.title) showCard(url, peek);
        else if (peek && !peek.ok && peek.code && HOPELESS.includes(peek.code))
          showFailure('youtube', peek.code);
        else goesOn = true;
      });
      if (goesOn) await startYouTubeDownload(url);
    },

    startYouTubeDownload,

    /** Ends whatever is coming in. */
    async stop(): Promise<void> {
      isStopped = true;
      await bridge()
        ?.shorts.stopDownload()
        .catch(() => null);
    },
  };
}
