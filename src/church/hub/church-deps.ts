import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { AiMadeStore } from '#ai/made/made-store.ts';
import type { estimateOffset } from '#audio/multicam-offset.ts';
import type { AskerEvent, RegisterHandle } from '#bridge/contract.ts';
import type { HeavyLock } from '#kit/heavy-lock.ts';
import type { ProcessResult, RunOptions } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { AddLibraryFiles } from '#media/library/types.ts';
import type { MusicLibrary } from '#media/music/music-library.ts';
import type { OpenDialogOptions, Os, Requests, Shell } from '#platform/types.ts';
import type { PeekCache } from '#projects/downloads/peek-cache.ts';
import type { YtDlp } from '#projects/downloads/yt-dlp.ts';
import type { VideoIntake } from '#projects/sources/source-channels.ts';
import type { SourceUsers } from '#projects/sources/source-store.ts';
import type { TakeOptions } from '#projects/sources/source-take.ts';
import type { QxVideoFile, StoredVideo, VideoFiles } from '#projects/sources/video-file.ts';
import type { CardGraph } from '#render/encode/cards.ts';
import type { OwnServer } from '#server/own-server.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Core } from '#shell/core.ts';
import type { BusyTests } from '#shell/stores/quit-losses.ts';
import type { FaceDetector } from '#vision/detect/face-sample.ts';

export interface TailCard extends Size {
  tempDir: string;
  /** As the page sent it. */
  ending: unknown;
  aspect: unknown;
  frameRate: number;
  seconds: number;
}

/** All that the church edition has of the core; `shell/concerns/church/deps` binds it. A room takes what it uses by `Pick`. */
export interface ChurchDeps {
  registerHandle: RegisterHandle;
  /** A line of the diagnostic log: no paths, addresses or texts of the user's. */
  log(kind: string, message: string): void;
  /** No update restarts the application while one of these is true. */
  busyTests: BusyTests;

  // Places.
  userDataDir: string;
  isPackaged: boolean;
  /** The pictures that ship with the edition, a folder for each kind. */
  shippedAssetsDir: string;
  /** Of the built-in fonts. */
  fontsDir: string;
  /** The built page that draws photo videos. */
  photoStageDir: string;
  /** The application's temporary root. */
  intakeTempDir: string;
  makeTempDir(): Promise<string>;
  /** Removes the work folder that holds the file. Never fails. */
  removeTempFor(filePath: string): Promise<void>;
  mediaUrl(filePath: string): string;
  /** Of the bold font. */
  fontPath(): string;

  // Programs.
  ffmpegPath(): string;
  ffprobePath(): string;
  runFfmpeg(args: readonly string[], options?: RunOptions): Promise<ProcessResult>;
  /** Of an entry of the build's `CORE_ENTRIES`, for `forkNode`. */
  workerPath(name: string): string;
  resolveManifest: Core['resolveManifest'];
  keepAwake: Pick<Core['keepAwake'], 'during'>;
  heavyLock: HeavyLock['withHeavyLock'];

  // Links.
  normalizeUrl(value: unknown): string | null;
  peekMetadata: PeekCache['peekMetadata'];
  readMetadata: YtDlp['readYouTubeMetadata'];
  runYtDlp: YtDlp['runYtDlp'];

  // Servers.
  server: Pick<OwnServer, 'call' | 'accessToken' | 'isConfigured'>;
  /** The sign-in service, whose public storage holds the churches' marks. */
  supabaseUrl: string;
  /** Null while there is no AI client. */
  aiParts(): { client: AiCreateClient; made: AiMadeStore; addLibraryFiles: AddLibraryFiles } | null;

  // Sources.
  videoExtensions: readonly string[];
  persistVideo(filePath: string, options?: TakeOptions): Promise<StoredVideo>;
  /** For a file that the edition made itself and needs no more. */
  persistMoved(filePath: string, options?: TakeOptions): Promise<StoredVideo>;
  probeVideo: MediaProbe['probeMediaPath'];
  videoPayload(video: Pick<StoredVideo, 'filePath' | 'originalName'>): Promise<QxVideoFile>;
  /** The size as players show it, turned where the video says so. */
  shownSize(width: number, height: number, filePath: string): Promise<Size>;
  /** The beginning of a file's sound, as `estimateOffset` takes it. */
  pcm(filePath: string): Promise<Buffer>;
  estimateOffset: typeof estimateOffset;
  sourceColours: MediaProbe['sourceColours'];
  sourceUsers: SourceUsers;
  sourceAllowed: VideoFiles['isTimelineSourceAllowed'];
  /** From now on picked and dropped videos pass this intake. */
  onFileIntake(intake: VideoIntake): void;
  /** Null while there is no project store. */
  projectIds(): Promise<string[] | null>;

  // Pictures and sound.
  isAllowedImagePath(filePath: string): boolean;
  /** Also a church's own mark. */
  isAllowedMarkPath(filePath: string): boolean;
  /** Null where no detector works. Rejects with the code "aborted" when the signal fires before its turn. */
  findFaces(jpegs: Uint8Array[], options?: { signal?: AbortSignal }): ReturnType<FaceDetector['detect']>;
  findPerson(rgba: Uint8Array, width: number, height: number): Promise<Uint8Array | null>;
  bgmReady: MusicLibrary['resolveBgmTrackReady'];
  /** Null for an ending that has nothing to show. */
  cardGraph(card: TailCard): Promise<CardGraph | null>;

  // Finished files.
  /** It may not exist yet. */
  exportDir(): Promise<string>;
  uniquePath(dir: string, fileName: string): Promise<string>;
  /** Puts a film into the export library. Never fails. */
  recordMade(filePath: string, seconds: number): Promise<void>;
  /** The real path of a file that this run made or the library granted; null for any other. */
  resolveOutput(filePath: unknown): Promise<string | null>;
  reveal(filePath: string): void;

  // Windows. The asking one is its request's `window`.
  pickVideos(request: Pick<AskerEvent, 'window'>, options: OpenDialogOptions): ReturnType<Os['openDialog']>;
  hiddenWindowKit: {
    createWindow: Shell['createWindow'];
    requests: Requests;
    /** Of a page that the build has made, by its file's name. */
    pageFile(name: string): string;
  };
  /** Writes the main window's place and zoom now. */
  saveWindow(): void;
  windowSeen(): boolean;
  notifyIfAway(text: string): boolean;
}
