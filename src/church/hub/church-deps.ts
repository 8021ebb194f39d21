import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { AiMadeStore } from '#ai/made/made-store.ts';
import type { estimateOffset } from '#audio/multicam-offset.ts';
import type { RegisterHandle } from '#bridge/contract.ts';
import type { HeavyLock } from '#kit/heavy-lock.ts';
import type { ProcessResult, RunOptions } from '#kit/process/run-process.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { AddLibraryFiles } from '#media/library/types.ts';
import type { MusicLibrary } from '#media/music/music-library.ts';
import type { Os, Shell } from '#platform/types.ts';
import type { PeekCache } from '#projects/downloads/peek-cache.ts';
import type { YtDlp } from '#projects/downloads/yt-dlp.ts';
import type { RemovedProject } from '#projects/project-removal.ts';
import type { VideoIntake } from '#projects/sources/source-channels.ts';
import type { SourceUsers } from '#projects/sources/source-store.ts';
import type { TakeOptions } from '#projects/sources/source-take.ts';
import type { QxVideoFile, StoredVideo, VideoFiles } from '#projects/sources/video-file.ts';
import type { CardGraph } from '#render/encode/cards.ts';
import type { Ledger } from '#server/orders/ledger.ts';
import type { OwnServer } from '#server/own-server.ts';
import type { Size } from '#shared/render/render-types.ts';
import type { Core } from '#shell/core.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { BusyTests } from '#shell/stores/quit-losses.ts';
import type { FaceDetector } from '#vision/detect/face-sample.ts';

export interface TailCard extends Size {
  tempDir: string;
  /** Unchecked, as sent by the page. */
  ending: unknown;
  aspect: unknown;
  frameRate: number;
  seconds: number;
}

/**
 * Everything that the church edition uses from the core. `shell/concerns/church/deps` provides it. Each part of the
 * edition picks what it needs with `Pick`.
 */
export interface ChurchDeps {
  registerHandle: RegisterHandle;
  /** Writes a line to the diagnostic log. It must not contain paths, addresses or texts of the user. */
  log(kind: string, message: string): void;
  jobBoard: Pick<JobBoard, 'track' | 'progress'>;
  /** No update restarts the application while one of these tests returns true. */
  busyTests: BusyTests;

  // Folders.
  userDataDir: string;
  isPackaged: boolean;
  /** Pictures that ship with the edition, with a folder for each kind. */
  shippedAssetsDir: string;
  /** Folder of the built-in fonts. */
  fontsDir: string;
  /** Folder of the built page that draws photo videos. */
  photoStageDir: string;
  /** The application's temporary folder. */
  intakeTempDir: string;
  makeTempDir(): Promise<string>;
  /** Removes the work folder that contains the file. Never rejects. */
  removeTempFor(filePath: string): Promise<void>;
  mediaUrl(filePath: string): string;
  /** Path of the bold font. */
  fontPath(): string;

  // Programs.
  ffmpegPath(): string;
  ffprobePath(): string;
  runFfmpeg(args: readonly string[], options?: RunOptions): Promise<ProcessResult>;
  /** Returns the path of a worker listed in the build's `CORE_ENTRIES`, for use with `forkNode`. */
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
  /** The id of the user who is signed in. */
  account(): string | null;
  server: Pick<OwnServer, 'call' | 'accessToken' | 'isConfigured'>;
  /** Address of the sign-in service. Its public storage contains the churches' marks. */
  supabaseUrl: string;
  /** Returns null while there is no AI client. */
  aiParts(): {
    client: AiCreateClient;
    ledger: Pick<Ledger, 'openOfAll' | 'end' | 'noteFetched'>;
    made: AiMadeStore;
    addLibraryFiles: AddLibraryFiles;
  } | null;

  // Sources.
  videoExtensions: readonly string[];
  persistVideo(filePath: string, options?: TakeOptions): Promise<StoredVideo>;
  /** Moves a file that the edition made itself and no longer needs. */
  persistMoved(filePath: string, options?: TakeOptions): Promise<StoredVideo>;
  probeVideo: MediaProbe['probeMediaPath'];
  fileMarks: MediaProbe['fileMarks'];
  videoPayload(video: Pick<StoredVideo, 'filePath' | 'originalName'>): Promise<QxVideoFile>;
  /** Returns the beginning of a file's sound in the format that `estimateOffset` expects. */
  pcm(filePath: string): Promise<Buffer>;
  estimateOffset: typeof estimateOffset;
  sourceColours: MediaProbe['sourceColours'];
  sourceUsers: SourceUsers;
  onProjectRemoved(follow: (removed: RemovedProject) => unknown): void;
  sourceAllowed: VideoFiles['isTimelineSourceAllowed'];
  /** Sets the function that receives all picked and dropped videos from now on. */
  onFileIntake(intake: VideoIntake): void;
  /** Returns null while there is no project store. */
  projectIds(): Promise<string[] | null>;

  // Pictures and sound.
  isAllowedImagePath(filePath: string): boolean;
  /** Also accepts a church's own mark. */
  isAllowedMarkPath(filePath: string): boolean;
  /**
   * Returns null when face detection isn't available. Rejects with the code "aborted" when the signal fires before its
   * turn.
   */
  findFaces(jpegs: Uint8Array[], options?: { signal?: AbortSignal }): ReturnType<FaceDetector['detect']>;
  findPerson(rgba: Uint8Array, width: number, height: number): Promise<Uint8Array | null>;
  bgmReady: MusicLibrary['resolveBgmTrackReady'];
  /** Returns null when the card has nothing to show. */
  cardGraph(card: TailCard): Promise<CardGraph | null>;

  // Finished files.
  /** The folder may not exist yet. */
  exportDir(): Promise<string>;
  uniquePath(dir: string, fileName: string): Promise<string>;
  /** Adds a film to the list of exports. Never rejects. */
  recordMade(filePath: string, seconds: number): Promise<void>;
  /** Returns the real path of a file that this run has made or the library allows, or null for any other. */
  resolveOutput(filePath: unknown): Promise<string | null>;
  reveal(filePath: string): void;

  // Windows.
  pickVideos: Os['openDialog'];
  createWindow: Shell['createWindow'];
  /** Saves the main window's position and zoom immediately. */
  saveWindow(): boolean;
  /** Whether the user works in the application. */
  windowSeen(): boolean;
  notifyIfAway(text: string): boolean;
}
