import type { CopyClient } from '#ai/copy/copy-client.ts';
import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { AiMadeStore } from '#ai/made/made-store.ts';
import type { RecommendClient } from '#ai/recommend/recommend-client.ts';
import type { Speech } from '#audio/narration/narration-channels.ts';
import type { NarrationFiles } from '#audio/narration/narration-files.ts';
import type { EmojiPictures } from '#bridge/media-scheme.ts';
import type { PublishLedger } from '#channel/publish/publish-ledger.ts';
import type { WatchScreen } from '#channel/watch/requests.ts';
import type { DiagLog } from '#diagnostics/diagnostic-log.ts';
import type { ProductEvents } from '#diagnostics/telemetry/product-events.ts';
import type { ExportFolderStore } from '#exports/batch/export-folder-store.ts';
import type { FinishFilm, FinishServices, LabelAiExport } from '#exports/finish-film.ts';
import type { ExportLibrary } from '#exports/library/export-library-store.ts';
import type { ReadSeenMarks } from '#exports/library/library-channels.ts';
import type { MadeFiles } from '#exports/made-files.ts';
import type { SavePlaces } from '#exports/save-places.ts';
import type { EditionPictures } from '#media/library-paths.ts';
import type { MusicLibrary } from '#media/music/music-library.ts';
import type { EarlyRuns } from '#projects/downloads/early-hearing.ts';
import type { KeepStore } from '#projects/keep-store.ts';
import type { ProjectStore } from '#projects/project-store.ts';
import type { VideoIntake } from '#projects/sources/source-channels.ts';
import type { SourceLibrary } from '#projects/sources/source-library.ts';
import type { ScratchIntake } from '#scratch/intake/intake.ts';
import type { BakeScratchFlow } from '#scratch/reel/bake/types.ts';
import type { AppHello } from '#server/hello/app-hello.ts';
import type { StageChannelServices } from '#subtitles/stage/stage-channels.ts';
import type { StockClient } from '#templates/stock/stock-client.ts';
import type { StockCredits } from '#templates/stock/stock-credits.ts';
import type { TranscribeJobs } from '#transcribe/transcribe-jobs.ts';
import type { TextDetector } from '#vision/finders/text-detector.ts';
import type { WithPersonSegmenter } from '#vision/masks/mask-channels.ts';
import type { AutoDrafts } from './concerns/channel/drafts.ts';
import type { ChannelWatch } from './concerns/channel/watch.ts';
import type { Downloads } from './concerns/downloads.ts';
import type { FaceFinders } from './concerns/faces.ts';
import type { Library } from './concerns/library.ts';
import type { Plates } from './concerns/plates.ts';
import type { Renderer } from './concerns/render.ts';
import type { EditionSpeech } from './concerns/transcribe.ts';
import type { HeldStore } from './stores/held-results.ts';
import type { OnboardingStore } from './stores/onboarding-store.ts';

/**
 * One slot for each store, controller and client that others look up. It is filled once, by the concern that owns
 * it, and stays so until the process ends. Null means that the feature is off, not built yet or failed to start:
 * whoever looks it up answers so, and never pretends success.
 */
export const createCoreSlots = () => ({
  diagLog: null as DiagLog | null,
  /** `pushAppHello` tells the page anew, as when an upload ends that a demanded update waits for. */
  appHello: null as (AppHello & { pushAppHello(): void }) | null,
  /** Only in a run that sends them; `core.capture` is the way to it. */
  productEvents: null as ProductEvents | null,
  heldStore: null as HeldStore | null,
  onboardingStore: null as OnboardingStore | null,
  projectStore: null as ProjectStore | null,
  keepStore: null as KeepStore | null,
  /** The way in for every video, and what is known of those that are in. */
  sourceLibrary: null as SourceLibrary | null,
  /** The church edition converts sermon recordings here before they are taken in. */
  fileIntake: null as VideoIntake | null,
  library: null as Library | null,
  editionPictures: null as EditionPictures | null,
  /** One download at a time for the whole application. */
  stockClient: null as StockClient | null,
  stockCredits: null as StockCredits | null,
  emojiPictures: null as EmojiPictures | null,
  music: null as MusicLibrary | null,
  /** Speaks sentences, and counts the use. Whoever calls it outside the panel asks the consent gate first. */
  speech: null as Speech | null,
  narrationFiles: null as NarrationFiles | null,
  transcribeJobs: null as TranscribeJobs | null,
  copyClient: null as CopyClient | null,
  recommendClient: null as RecommendClient | null,
  /** Hears the sound of a download before its picture is there. */
  editionSpeech: null as EditionSpeech | null,
  earlyRuns: null as EarlyRuns | null,
  /** What is known of a video behind a link, and yt-dlp itself. */
  downloads: null as Downloads | null,
  newTextDetector: null as (() => TextDetector) | null,
  withPersonSegmenter: null as WithPersonSegmenter | null,
  faces: null as FaceFinders | null,
  plates: null as Plates | null,
  /** The one plan, and the films and stills that are made of it. */
  renderer: null as Renderer | null,
  /** What a film will show, told before it is rendered. */
  stage: null as StageChannelServices | null,
  madeFiles: null as MadeFiles | null,
  /** Labels, registers and records a film that was just rendered. */
  finishFilm: null as FinishFilm | null,
  recordExport: null as FinishServices['recordExport'] | null,
  filmPlaces: null as (Pick<SavePlaces, 'askShortSavePath'> & { defaultExportDir(): string }) | null,
  aiCreateClient: null as AiCreateClient | null,
  /** Which files an AI has made. */
  aiMade: null as AiMadeStore | null,
  /** The files that the user gave for a video without footage, and the cut of their own videos. */
  scratchIntake: null as ScratchIntake | null,
  labelAiExport: null as LabelAiExport | null,
  /** Turns a flow's scenes into its reel. */
  bakeScratchFlow: null as BakeScratchFlow | null,
  exportLibrary: null as ExportLibrary | null,
  exportFolderStore: null as ExportFolderStore | null,
  publishLedger: null as PublishLedger | null,
  readSeenMarks: null as ReadSeenMarks | null,
  channelWatch: null as ChannelWatch | null,
  /** The church edition holds new videos back here until they are ready to be announced. */
  watchScreen: null as WatchScreen | null,
  autoDrafts: null as AutoDrafts | null,
});

export type CoreSlots = ReturnType<typeof createCoreSlots>;
