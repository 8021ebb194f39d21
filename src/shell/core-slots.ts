import type { AiCreateClient } from '#ai/create/ai-create-client.ts';
import type { AiMadeStore } from '#ai/made/made-store.ts';
import type { RecommendClient } from '#ai/recommend/recommend-client.ts';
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

/** These stay empty in editions and runs that don't use them. */
const createEmptySlots = () => ({
  /** Filled when the desktop is ready. */
  diagLog: null as DiagLog | null,
  /** Filled only in a run that sends events. Use `core.capture` to send them. */
  productEvents: null as ProductEvents | null,
  /** In the church edition, converts sermon recordings before they are added. */
  fileIntake: null as VideoIntake | null,
  editionPictures: null as EditionPictures | null,
  editionSpeech: null as EditionSpeech | null,
  /** In the church edition, holds new videos back until they can be announced. */
  watchScreen: null as WatchScreen | null,
  /** Returns the path of the video in the free tools for a token, because the page must not know the path. */
  toolVideoPath: null as ((token: string) => string | null) | null,
});

/** Each slot is filled by the concern that owns it. Concerns that are built or called later can then use it. */
interface FilledSlots {
  /**
   * `pushAppHello` sends the server's answer to the page again, for example when an upload ends for which a required
   * update was waiting.
   */
  appHello: AppHello & { pushAppHello(): void };
  heldStore: HeldStore;
  projectStore: ProjectStore;
  keepStore: KeepStore;
  /** Adds every video, and stores facts about the added ones. */
  sourceLibrary: SourceLibrary;
  library: Library;
  /** Downloads one item at a time for the whole application. */
  stockClient: StockClient;
  emojiPictures: EmojiPictures;
  music: MusicLibrary;
  narrationFiles: NarrationFiles;
  transcribeJobs: TranscribeJobs;
  recommendClient: RecommendClient;
  /** Transcribes the sound of a download before its picture has arrived. */
  earlyRuns: EarlyRuns;
  /** Provides facts about a video behind a link, and yt-dlp itself. */
  downloads: Downloads;
  newTextDetector: () => TextDetector;
  withPersonSegmenter: WithPersonSegmenter;
  faces: FaceFinders;
  plates: Plates;
  /** Makes the render plan, and the films and stills from it. */
  renderer: Renderer;
  /** Tells what a film will show before it is rendered. */
  stage: StageChannelServices;
  madeFiles: MadeFiles;
  /** Labels, registers and records a film after it was rendered. */
  finishFilm: FinishFilm;
  recordExport: FinishServices['recordExport'];
  filmPlaces: Pick<SavePlaces, 'askShortSavePath'> & { defaultExportDir(): string };
  aiCreateClient: AiCreateClient;
  /** Knows which files were made by an AI. */
  aiMade: AiMadeStore;
  /** Knows the files that the user gave for a video without footage, and cuts clips from the user's videos. */
  scratchIntake: ScratchIntake;
  labelAiExport: LabelAiExport;
  /** Makes the reel from a flow's scenes. */
  bakeScratchFlow: BakeScratchFlow;
  exportLibrary: ExportLibrary;
  exportFolderStore: ExportFolderStore;
  publishLedger: PublishLedger;
  readSeenMarks: ReadSeenMarks;
  channelWatch: ChannelWatch;
  autoDrafts: AutoDrafts;
}

type CoreSlots = ReturnType<typeof createEmptySlots> & FilledSlots;

/** Has one slot for each store, controller and client that others look up. A filled slot never changes. */
export function createCoreSlots(): CoreSlots {
  return new Proxy(createEmptySlots() as CoreSlots, {
    get(slots, name: keyof CoreSlots) {
      // A concern that depends on one that failed to build fails here with a clear message.
      if (!(name in slots)) throw new Error(`"${name}" is not built`);
      return slots[name];
    },
  });
}
