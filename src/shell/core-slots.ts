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

/** Empty in an edition that has nothing for them, or in a run that wants none. */
const createEmptySlots = () => ({
  /** Opened when the desktop is ready. */
  diagLog: null as DiagLog | null,
  /** Only in a run that sends them; `core.capture` is the way to it. */
  productEvents: null as ProductEvents | null,
  /** The church edition converts sermon recordings here before they are taken in. */
  fileIntake: null as VideoIntake | null,
  editionPictures: null as EditionPictures | null,
  editionSpeech: null as EditionSpeech | null,
  /** The church edition holds new videos back here until they are ready to be announced. */
  watchScreen: null as WatchScreen | null,
  /** Where the video of the free tools lies, by its token: the page has no path of it to ask for its picture. */
  toolVideoPath: null as ((token: string) => string | null) | null,
});

/** Each is filled by the concern that owns it, and then there for everybody who is built or asked later. */
interface FilledSlots {
  /** `pushAppHello` tells the page anew, as when an upload ends that a demanded update waits for. */
  appHello: AppHello & { pushAppHello(): void };
  heldStore: HeldStore;
  projectStore: ProjectStore;
  keepStore: KeepStore;
  /** The way in for every video, and what is known of those that are in. */
  sourceLibrary: SourceLibrary;
  library: Library;
  /** One download at a time for the whole application. */
  stockClient: StockClient;
  emojiPictures: EmojiPictures;
  music: MusicLibrary;
  narrationFiles: NarrationFiles;
  transcribeJobs: TranscribeJobs;
  recommendClient: RecommendClient;
  /** Hears the sound of a download before its picture is there. */
  earlyRuns: EarlyRuns;
  /** What is known of a video behind a link, and yt-dlp itself. */
  downloads: Downloads;
  newTextDetector: () => TextDetector;
  withPersonSegmenter: WithPersonSegmenter;
  faces: FaceFinders;
  plates: Plates;
  /** The one plan, and the films and stills that are made of it. */
  renderer: Renderer;
  /** What a film will show, told before it is rendered. */
  stage: StageChannelServices;
  madeFiles: MadeFiles;
  /** Labels, registers and records a film that was just rendered. */
  finishFilm: FinishFilm;
  recordExport: FinishServices['recordExport'];
  filmPlaces: Pick<SavePlaces, 'askShortSavePath'> & { defaultExportDir(): string };
  aiCreateClient: AiCreateClient;
  /** Which files an AI has made. */
  aiMade: AiMadeStore;
  /** The files that the user gave for a video without footage, and the cut of their own videos. */
  scratchIntake: ScratchIntake;
  labelAiExport: LabelAiExport;
  /** Turns a flow's scenes into its reel. */
  bakeScratchFlow: BakeScratchFlow;
  exportLibrary: ExportLibrary;
  exportFolderStore: ExportFolderStore;
  publishLedger: PublishLedger;
  readSeenMarks: ReadSeenMarks;
  channelWatch: ChannelWatch;
  autoDrafts: AutoDrafts;
}

type CoreSlots = ReturnType<typeof createEmptySlots> & FilledSlots;

/** One slot for each store, controller and client that others look up. It stays as it is until the process ends. */
export function createCoreSlots(): CoreSlots {
  return new Proxy(createEmptySlots() as CoreSlots, {
    get(slots, name: keyof CoreSlots) {
      // Whatever stands on a concern that failed to build fails with this line, and not somewhere later.
      if (!(name in slots)) throw new Error(`"${name}" is not built`);
      return slots[name];
    },
  });
}
