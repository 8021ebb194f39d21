/**
 * What each channel carries: types only, so that page and core are checked against one another.
 *
 * To add a channel, give it a row in `bridge-table.ts`. Then:
 * 1. In a types-only file of its concern (`src/projects/requests.ts`) declare it as the page calls it:
 *
 *        export interface ProjectRequests {
 *          'qx:shorts:project:load': (payload: { id: string }) => OkAnswer<{ project: Project }>;
 *        }
 *        export interface ProjectPushes {
 *          'qx:shorts:media:state': { projectId: string; phase: string; progress: number };
 *        }
 *
 * 2. If the interfaces are new, join them to `TypedRequests` and `TypedPushes` below with `&`. The compiler names a
 *    channel that is missing here or in `bridge-table.ts`.
 * 3. Register a request's handler in its concern (`shell/concerns.ts`). `npm run check` names a request without one.
 *
 * The page then calls `qxDesktop.project.load({ id })` and gets the answer as a promise. The core's handler
 * must give that answer, but receives the payload's fields as `unknown`: whatever comes from the page is
 * checked before it is used.
 */
import type { CopyRequests } from '#ai/copy/requests.ts';
import type { AiCreatePushes, AiCreateRequests } from '#ai/create/requests.ts';
import type { LongformRequests } from '#ai/longform/requests.ts';
import type { RecommendRequests } from '#ai/recommend/requests.ts';
import type { TranslateRequests } from '#ai/translate/requests.ts';
import type { NarrationRequests } from '#audio/narration/requests.ts';
import type { PlatePushes, PlateRequests } from '#audio/plates/requests.ts';
import type { AudioRequests } from '#audio/requests.ts';
import type { SpeakerPushes, SpeakerRequests } from '#audio/speakers/requests.ts';
import type { AlignPushes, AlignRequests } from '#captions/align/requests.ts';
import type { DiscoverRequests } from '#channel/discover/requests.ts';
import type { DraftPushes, DraftRequests } from '#channel/drafts/requests.ts';
import type { ChannelPushes, ChannelRequests } from '#channel/plans/requests.ts';
import type { SocialRequests } from '#channel/publish/requests.ts';
import type { SharePushes, ShareRequests } from '#channel/share/requests.ts';
import type { MyStatsRequests } from '#channel/stats/requests.ts';
import type { WatchPushes, WatchRequests } from '#channel/watch/requests.ts';
import type { ChurchPushes, ChurchRequests } from '#church/requests.ts';
import type { DiagnosticRequests } from '#diagnostics/requests.ts';
import type { SayRequests } from '#editing/say/requests.ts';
import type { BatchPushes, BatchRequests } from '#exports/batch/requests.ts';
import type { CapcutPushes, CapcutRequests } from '#exports/capcut/requests.ts';
import type { CaptionFileRequests } from '#exports/captions/requests.ts';
import type { CarouselPushes, CarouselRequests } from '#exports/carousel/requests.ts';
import type { EbookRequests } from '#exports/ebook/requests.ts';
import type { ExportLibraryRequests } from '#exports/library/requests.ts';
import type { ExportRequests } from '#exports/requests.ts';
import type { TimelineRequests } from '#exports/timelines/requests.ts';
import type { StickerRequests } from '#media/emoji/requests.ts';
import type { FontRequests } from '#media/fonts/requests.ts';
import type { LibraryPushes, LibraryRequests } from '#media/library/requests.ts';
import type { MusicPushes, MusicRequests } from '#media/music/requests.ts';
import type { Win } from '#platform/types.ts';
import type { DownloadRequests } from '#projects/download-requests.ts';
import type { SourceMediaPushes, SourceMediaRequests } from '#projects/media-requests.ts';
import type { KeepRequests, ProjectRequests, SourcePushes, SourceRequests } from '#projects/requests.ts';
import type { RenderPushes, RenderRequests } from '#render/requests.ts';
import type { ScratchPushes, ScratchRequests } from '#scratch/channels/requests.ts';
import type { ScratchReadRequests } from '#scratch/intake/requests.ts';
import type { ServerPushes, ServerRequests } from '#server/requests.ts';
import type { ShellPushes, ShellRequests } from '#shell/requests.ts';
import type { StageRequests } from '#subtitles/requests.ts';
import type { TemplateRequests } from '#templates/requests.ts';
import type { StockPushes, StockRequests } from '#templates/stock/requests.ts';
import type { ThumbRequests } from '#templates/thumbs/requests.ts';
import type { ToolPushes, ToolRequests } from '#templates/tools/requests.ts';
import type { TranscribePushes, TranscribeRequests } from '#transcribe/requests.ts';
import type { FinderRequests } from '#vision/finders/requests.ts';
import type { MaskPushes, MaskRequests } from '#vision/masks/mask-requests.ts';
import type { VisionPushes, VisionRequests } from '#vision/requests.ts';
import type { BRIDGE, PushChannel, PushRow, RequestChannel, RequestRow } from './bridge-table.ts';

type TypedRequests = ShellRequests &
  ServerRequests &
  ChurchRequests &
  DiagnosticRequests &
  TranscribeRequests &
  AlignRequests &
  AudioRequests &
  PlateRequests &
  SpeakerRequests &
  AiCreateRequests &
  EbookRequests &
  ScratchRequests &
  MusicRequests &
  NarrationRequests &
  ProjectRequests &
  KeepRequests &
  ShareRequests &
  MyStatsRequests &
  DiscoverRequests &
  ChannelRequests &
  RecommendRequests &
  LongformRequests &
  LibraryRequests &
  SourceRequests &
  DownloadRequests &
  SourceMediaRequests &
  RenderRequests &
  ScratchReadRequests &
  StickerRequests &
  TemplateRequests &
  StockRequests &
  ToolRequests &
  ThumbRequests &
  StageRequests &
  FontRequests &
  VisionRequests &
  FinderRequests &
  MaskRequests &
  SayRequests &
  WatchRequests &
  DraftRequests &
  CopyRequests &
  TranslateRequests &
  BatchRequests &
  CapcutRequests &
  CaptionFileRequests &
  CarouselRequests &
  TimelineRequests &
  SocialRequests &
  ExportLibraryRequests &
  ExportRequests;
export type TypedPushes = ShellPushes &
  ServerPushes &
  ChurchPushes &
  SourcePushes &
  MusicPushes &
  PlatePushes &
  SpeakerPushes &
  AiCreatePushes &
  ScratchPushes &
  LibraryPushes &
  StockPushes &
  SharePushes &
  ChannelPushes &
  ToolPushes &
  SourceMediaPushes &
  TranscribePushes &
  AlignPushes &
  VisionPushes &
  WatchPushes &
  DraftPushes &
  MaskPushes &
  BatchPushes &
  CapcutPushes &
  CarouselPushes &
  RenderPushes;

/** Fails to compile, and names the channels, if there are any. */
type None<Channels extends never> = Channels;
export type Untyped = None<Exclude<RequestChannel | PushChannel, keyof (TypedRequests & TypedPushes)>>;
export type OutsideTable = None<Exclude<keyof (TypedRequests & TypedPushes), RequestChannel | PushChannel>>;

// biome-ignore lint/suspicious/noExplicitAny: only `any` stands for every parameter list.
type Call = (...args: any[]) => unknown;
type Declared<Channel extends RequestChannel> = Extract<TypedRequests[Channel], Call>;

export type Answer<Channel extends RequestChannel> = Awaited<ReturnType<Declared<Channel>>>;
export type Push<Channel extends PushChannel> = TypedPushes[Channel];

/** A payload as the core receives it: field names are known, but values are unchecked. */
type Received<Payload> = [NonNullable<Payload>] extends [ArrayLike<unknown>]
  ? unknown
  : [NonNullable<Payload>] extends [object]
    ? { readonly [Field in FieldsOf<NonNullable<Payload>>]?: unknown } | null | undefined
    : unknown;
type FieldsOf<Payload> = Payload extends unknown ? keyof Payload : never;
type ReceivedAll<Args extends unknown[]> = { [Index in keyof Args]: Received<Args[Index]> };

/** The sender of a request. Core code that calls a handler itself passes its own sender. */
interface Asker {
  isDestroyed(): boolean;
  send(channel: string, value: unknown): void;
}

export interface AskerEvent {
  sender: Asker;
  /** Absent when the core itself made the request. */
  window?: Win;
  /** Whether the page that sent the request is still open. Also absent then. */
  isWaiting?(): boolean;
}

export type Handler<Channel extends RequestChannel> = (
  event: AskerEvent,
  ...args: ReceivedAll<Parameters<Declared<Channel>>>
) => Answer<Channel> | Promise<Answer<Channel>>;

export type RegisterHandle = <Channel extends RequestChannel>(
  channel: Channel,
  handler: NoInfer<Handler<Channel>>,
) => void;

type FieldValues<Names extends readonly string[], Payload> = {
  -readonly [Index in keyof Names]: Names[Index] extends keyof Payload ? Payload[Names[Index]] : unknown;
};

type Method<Row> = Row extends readonly [infer Channel extends PushChannel, PushRow[1]]
  ? (listener: (value: Push<Channel>) => void) => () => void
  : Row extends readonly [infer Channel extends RequestChannel, infer Sent, RequestRow[2]]
    ? (
        ...args: Sent extends 'nothing' | 'empty record'
          ? []
          : Sent extends readonly string[]
            ? FieldValues<Sent, Parameters<Declared<Channel>>[0]>
            : Parameters<Declared<Channel>>
      ) => Promise<Answer<Channel>>
    : never;

type Methods<Tree> = {
  readonly [Member in keyof Tree]: Tree[Member] extends readonly unknown[]
    ? Method<Tree[Member]>
    : Methods<Tree[Member]>;
};

type Bridge = Methods<typeof BRIDGE>;

/** The object through which the page reaches the core. */
export interface QxDesktop extends Omit<Bridge, 'church' | 'shorts'> {
  /** The operating system by Node's name for it. */
  readonly platform: string;
  /** Exists only in the church edition. */
  readonly church?: Bridge['church'];
  readonly shorts: Bridge['shorts'] & {
    /** The path of a file that the user dropped or selected. Empty for other files. */
    getPathForFile(file: File): Promise<string>;
  };
}

declare global {
  /** Undefined when the page runs outside the application. */
  var qxDesktop: QxDesktop | undefined;
}
