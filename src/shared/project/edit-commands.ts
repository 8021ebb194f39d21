// Every edit of the open project is one of these records, applied by `applyCommand`. Times are source seconds unless a
// field says otherwise. In a partial record (a `Patch`) undefined or null removes the named key from the stored record;
// keys that aren't named stay as they are.
import type { SourceSeconds } from '../clocks.ts';
import type { Template } from './looks/templates.ts';
import type {
  Background,
  Brand,
  CameraAngle,
  CaptionTranslation,
  ClipPick,
  ClipPlan,
  Color,
  Cue,
  CutFrame,
  CutTransition,
  Design,
  EmphasisKeyword,
  FaceSummary,
  FramePart,
  Layer,
  LayerSpot,
  Layout,
  Lyrics,
  Narration,
  Outro,
  PauseAuto,
  PersonBlur,
  PersonSeed,
  PicturePlace,
  ProjectSource,
  RecommendSession,
  Rotation,
  SegmentTracks,
  SpeakerRow,
  TitleBlock,
  TitleSpot,
  Transcript,
  TransitionLength,
  WordRange,
} from './project-types.ts';

/** Makes every field optional in each kind of a union, so that a patch for a layer may name the fields of any kind. */
export type Patch<Fields> = Fields extends unknown ? { [Key in keyof Fields]?: Fields[Key] | null } : never;

/** The measured time of one transcript word. */
export interface WordTiming {
  index: number;
  start: SourceSeconds;
  end: SourceSeconds;
  text?: string;
}

/** The aligner's result for one transcript word. */
export interface AlignedWord {
  index: number;
  text: string;
  start: SourceSeconds | null;
  end: SourceSeconds | null;
  confidence: number | null;
  /** Characters that the aligner does not know; empty when it knew them all. */
  unknownChars: string;
  /** The aligned characters as "matched/all". */
  alignedChars?: string;
}

interface OfClip {
  clipId: string;
}
interface OfSegment extends OfClip {
  segmentId: string;
}
interface OfCaption extends OfClip {
  captionId: string;
}
interface SourceRange {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
}

/** The fields of each command, by its type. */
interface Commands {
  // Commands for the project
  /** With `base`, only the source with this fingerprint is replaced. */
  'set-source': { source: ProjectSource; base?: string };
  /** Ignored when the project has another source by then. */
  'set-source-upright': { sourcePath: string; upright: NonNullable<ProjectSource['upright']> };
  /** `entries` are corrections that are applied to the new words. */
  'set-transcript': { transcript: Transcript; entries?: { from: string; to: string }[] };
  /**
   * Replaces the transcript `first` by a better one of the same speech. Ignored once a clip was made or `first` was
   * changed.
   */
  'improve-transcript': {
    first: Transcript;
    transcript: Transcript;
    entries: { from: string; to: string }[];
  };
  'set-recommendations': { session: RecommendSession };
  /**
   * Notes which clips were made of proposed scenes, by the scenes' ids. `session` is the one from which they were chosen.
   * It counts only while the project has no other.
   */
  'set-scene-clips': { session: RecommendSession; clipIds: Record<string, string> };
  'set-word-text': { index: number; text: string };
  /** Corrects a sentence in more or fewer words than were heard. Its words stay as they are. */
  'set-sentence-text': { index: number; text: string };
  'add-dictionary-entry': { from: string; to: string; addedAt: string };
  'set-precise-speakers': {
    sourcePath: string;
    ranges: [SourceSeconds, SourceSeconds][];
    speakers: SpeakerRow[];
  };
  /** Takes over measured word times. Ignored unless the transcript still has `wordCount` words. */
  'precision-transcript': { words: AlignedWord[]; ranges: WordRange[]; wordCount: number; rest?: boolean };
  /**
   * Takes over the word times of a second transcription; null when it gave up. With `ahead`, only these words have
   * times so far, and better ones will follow. With `widenOnly`, no cut gets shorter.
   */
  'retime-transcript': {
    timings: WordTiming[] | null;
    wordCount: number;
    ahead?: WordRange[];
    widenOnly?: boolean;
  };
  /** Replaces the list of camera angles. Cuts that showed a removed angle show the source again. */
  'set-camera-angles': { angles: CameraAngle[] };

  // Commands for clips
  'add-clip': OfClip & {
    title: string;
    hook?: string;
    segments?: ({ id: string } & SourceRange)[];
    pick?: ClipPick;
    plan?: ClipPlan;
  };
  'duplicate-clip': OfClip & { newClipId: string; title: string };
  /** `follows` marks a name that was only corrected along with a line. It goes on following the title. */
  'rename-clip': OfClip & { title: string; follows?: true };
  'remove-clip': OfClip;
  'set-clip-exported': OfClip & { exportedAt: string; exportedDigest?: string };
  'set-clip-bgm-pick': OfClip & { pick: { by: string; id: string } | null };
  'set-review-skip': OfClip & { skip: string[] };
  'set-old-figures': OfClip & { figures: string[] };
  'name-chapters': OfClip & { titles: string[] };
  'set-pause-pick': OfClip & { key: string; cut: boolean };
  /** Notes that the clip's pause rule has run and cut so many pauses. Ignored when the clip has another rule by now. */
  'set-pause-rule-ran': OfClip & { rule: PauseAuto; cut: number };

  // Commands for the look and sound of a clip
  'set-design': OfClip & { design: Patch<Design> };
  /** `keepsName` leaves the clip's name in lists unchanged. */
  'set-title': OfClip & { title: Patch<TitleBlock>; keepsName?: true };
  /** Moves the title to the place that the application found. Ignored once the user has placed the title. */
  'set-auto-title': OfClip & { spot: TitleSpot };
  'set-brand': OfClip & { brand: Patch<Brand> };
  'set-background': OfClip & { background: Background | null };
  'set-thumbnail': OfClip & { enabled: boolean; imagePath?: string | null };
  'set-intro': OfClip & { videoPath: string | null };
  'set-outro': OfClip & { outro: Patch<Outro> };
  /** `brandColor` is used when the clip's brand has no colour yet. */
  'apply-template': OfClip & { template: Template; brandColor?: string };
  'set-mirror': OfClip & { segmentId?: string; mirror: boolean };
  'set-rotate': OfClip & { rotate: Rotation };
  /** Adds the keyword, or removes the one with the same text. */
  'toggle-emphasis': OfClip & { keywordId: string; text: string; color: Color };
  /** Colours a keyword in the title, but not in the captions. */
  'color-title-text': OfClip & { keywordId: string; text: string; color: Color };
  'set-emphasis': OfClip & { keywordId: string; text?: string } & Patch<Omit<EmphasisKeyword, 'id' | 'text'>>;
  'add-layer': OfClip & { layer: Layer };
  'update-layer': OfClip & { layerId: string; patch: Patch<Layer> };
  /** Replaces a narration by the same one, joined anew for the clip's length. Ignored once the user has changed it. */
  'settle-narration': OfClip & { before: Narration; narration: Narration };
  /**
   * Moves an element to a better place. Ignored once its place or size differs from what was inserted, and in another
   * `arrangementOf` than `foundIn`.
   */
  'settle-layer': OfClip & {
    layerId: string;
    inserted: Layer;
    patch: LayerSpot & Pick<Layer, 'found'> & { hides?: PicturePlace[] };
    foundIn?: string;
  };
  'move-layer': OfClip & { layerId: string; toIndex: number };
  'remove-layer': OfClip & { layerId: string };

  // Commands for cuts
  /** `like` is the id of the cut whose look the new one gets. */
  'add-segment': OfSegment & SourceRange & { like?: string; repeat?: boolean };
  'split-segment': OfSegment & { atSourceSeconds: SourceSeconds; newSegmentId: string };
  'move-segment': OfSegment & { toIndex: number };
  'trim-segment': OfSegment & SourceRange & { repeat?: boolean };
  'remove-segment': OfSegment;
  'delete-word-range': OfSegment & {
    fromSourceSeconds: SourceSeconds;
    toSourceSeconds: SourceSeconds;
    newSegmentId: string;
  };
  'set-cold-open': OfSegment & { teaser?: boolean };
  'set-segment-speed': OfSegment & { speed?: number | null };
  'set-segment-layout': OfSegment & { layout: Layout | null };
  'set-segment-frame': OfSegment & { frame: FramePart | null };
  /** Sets the framings that the application found, by the cut's id. */
  'set-segment-auto-frames': OfClip & { frames: Record<string, CutFrame | null> };
  'set-segment-dual-top': OfSegment & { top: FramePart | null };
  'set-segment-focus': OfSegment & { focus: 'top' | 'bottom' | null; auto?: boolean };
  /** False switches the person blur off in this cut; null follows the clip. */
  'set-segment-person-blur': OfSegment & { personBlur: PersonBlur | false | null };
  /** Camera angle ids by cut id; null shows the source again. */
  'set-segment-angles': OfClip & { angles: Record<string, string | null> };
  /** Faces by cut id; null when the cut has none. */
  'set-segment-faces': OfClip & { faces: Record<string, FaceSummary | null> };
  'set-segment-track': OfSegment &
    SegmentTracks & {
      /** The source range that was searched for faces. Absent when it is the cut's own range. */
      range?: [SourceSeconds, SourceSeconds];
      followPick?: PersonSeed | null;
      faceZoom?: number | null;
      faceAngle?: string | null;
    };
  'set-follow-person': OfClip & { seed: PersonSeed | null };
  'set-segment-transition': OfSegment & { transition: CutTransition | null };
  'set-segment-transition-style': OfSegment & { length: TransitionLength | null };
  'set-segment-transition-sound': OfSegment & { sound: string | null };

  // Commands for caption lines
  /** Adds a line that the user wrote, at hand-set times. */
  'add-caption': OfSegment & { captionId: string; text: string; from: SourceSeconds; to: SourceSeconds };
  'edit-caption-text': OfCaption & { text: string };
  'set-caption-hidden': OfCaption & { hidden: boolean };
  /** Null removes the hand-set times, so that the line follows its words again. */
  'set-caption-times': OfCaption & { times: { from: SourceSeconds; to: SourceSeconds } | null };
  /** The pieces in which the line is shown one after another. Null leaves the division to the layout. */
  'set-caption-cues': OfCaption & { cues: Cue[] | null };
  /** Replaces the lyric sheet and the captions of its changed lines. `anew` replaces the captions of all lines. */
  'set-caption-lyrics': OfClip & { lyrics: Lyrics; anew?: boolean };
  /** `of` is the text that was translated. A caption that reads differently stays as it is. */
  'set-caption-translations': OfClip & {
    entries: (CaptionTranslation & { captionId: string; of?: string })[];
  };
}

export type CommandType = keyof Commands;
export type CommandOf<Type extends CommandType> = { type: Type } & Commands[Type];
export type EditCommand = { [Type in CommandType]: CommandOf<Type> }[CommandType];

/**
 * All that may change a project without being a step of undo: what the application does by itself, while the user works
 * or after he has left, and what is noted beside his edits. Each of these fills in only what he hasn't set: its reducer
 * asks the project's record for that.
 */
export const AUTOMATIC_STEPS = [
  'improve-transcript',
  'precision-transcript',
  'retime-transcript',
  'set-auto-title',
  'set-caption-translations',
  'set-clip-exported',
  'set-pause-pick',
  'set-pause-rule-ran',
  'set-precise-speakers',
  'set-recommendations',
  'set-segment-auto-frames',
  'set-source',
  'set-source-upright',
  'settle-layer',
  'settle-narration',
] as const satisfies readonly CommandType[];
type AutomaticType = (typeof AUTOMATIC_STEPS)[number];
export type AutomaticCommand = { [Type in AutomaticType]: CommandOf<Type> }[AutomaticType];
