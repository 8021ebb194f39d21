/** Defines the record that describes one photo video. The page makes it, the core checks it, and the stage draws it. */
import type { Box } from '#geometry/crop-framing.ts';

export type StageAspect = '9:16' | '16:9';
export type MediaKind = 'photo' | 'video';
export type TextRole = 'big' | 'mid' | 'small' | 'micro';
export type TextUnit = 'line' | 'word' | 'char';
export type TransitionId = 'dissolve' | 'soft-zoom' | 'beat-cut' | 'card-rise' | 'light-pass';
export type PartId =
  | 'open-title'
  | 'open-photo'
  | 'chapter'
  | 'single'
  | 'pair'
  | 'trio'
  | 'bleed'
  | 'quote'
  | 'name-plate'
  | 'close';

/** Shares of the board's width and height. */
export type Rect = Box;

/** Start or end of a slow pan and zoom. */
export interface View {
  /** Relative to the size that just covers the cell. */
  scale: number;
  /** The point of the picture at the cell's centre, in shares of the picture. */
  x: number;
  y: number;
}

/** A part of a clip, in seconds of the clip. */
export interface ClipSpan {
  start: number;
  seconds: number;
}

export interface StageMedia {
  /** Path of the picked file, also used as the key of the cell's asset. */
  id: string;
  kind: MediaKind;
  rect: Rect;
  fit?: 'cover' | 'contain';
  /** View at the scene's start. */
  from?: View;
  /** View at the time when the scene has left the board. */
  to?: View;
  /** Width of the picture divided by its height. */
  ratio?: number;
  clip?: ClipSpan;
}

export interface StageText {
  /** Used as the attribute `data-k` of the drawn block. */
  key: string;
  role: TextRole;
  text: string;
  unit: TextUnit;
}

export interface StageScene {
  /** Decides the order of scenes with equal `start`. */
  index: number;
  part: PartId;
  start: number;
  /** A name plate without seconds stays until the close. */
  seconds: number;
  /** Ignored for the first scene. */
  enter: TransitionId;
  enterSeconds: number;
  media: StageMedia[];
  texts: StageText[];
  /** Puts the caption at the top, because a face is at its usual place. */
  capTop?: true;
}

/** A part of a clip's sound that starts at second `at` of the film. */
export interface StageSound extends ClipSpan {
  id: string;
  at: number;
}

export interface Palette {
  label: string;
  paper: string;
  ink: string;
  accent: string;
  deep: string;
  photo: 'none' | 'sepia' | 'warm' | 'mono';
}

export type TapeColour = 'cream' | 'sage' | 'kraft';

export interface ThemeDecor {
  grain: 'paper-cream' | 'paper-dark' | null;
  frame: 'none' | 'thin-white' | 'ivory';
  light: 'none' | 'candle' | 'bokeh';
  vignette: number;
  ornaments?: {
    tapes?: TapeColour[];
    leaf?: boolean;
    sparkle?: boolean;
    ribbon?: boolean;
    corners?: boolean;
    leak?: boolean;
  };
  tilt?: boolean;
  ownFrame?: boolean;
}

export interface ThemeTokens {
  palettes: Palette[];
  fonts: { big: string; small?: string; num?: string; verse?: string };
  /** Pixels of the board. */
  sizes: Record<TextRole, number>;
  /** Vertical centres of the opening title and the chapter card, in shares of the board's height. */
  anchors?: Partial<Record<StageAspect, { title?: number; card?: number }>>;
  decor: ThemeDecor;
  feel: 'calm' | 'lively' | 'snappy';
  /** The area in which photos are shown. */
  frameRect: Record<StageAspect, Rect>;
  /** Scale from which a picture shrinks to its normal size after a cut on the beat. */
  punch?: number;
  /** The remaining fields are for the planner: the largest scale of a view, and which transition leads where. */
  zoom: number;
  transitions: { flow: TransitionId; chapter?: TransitionId; evening?: TransitionId };
}

export interface StagePlan {
  v: 1;
  aspect: StageAspect;
  /** Width of the film in pixels. */
  width: number;
  height: number;
  seed: number;
  theme: ThemeTokens;
  /** When absent, the theme's first palette is used. */
  palette?: Palette;
  total: number;
  scenes: StageScene[];
  /** Texts of the header, left and right. */
  fixed: StageText[];
  sound?: StageSound[];
}

export interface StageAsset {
  photo?: string;
  /** Thirty stills per second. `%04d` in the pattern stands for the number, which starts at 1. */
  frames?: { pattern: string; count: number };
  /** A small copy of the clip, which the preview plays instead of showing `photo`. */
  proxy?: string;
  ratio?: number;
}

/** Keyed by the media id. */
export type StageAssets = Record<string, StageAsset>;

export const STAGE_FPS = 30;
export const PLAN_MAX_SIDE = 4096;
export const PLAN_MAX_SECONDS = 1200;
export const PLAN_MAX_SCENES = 600;
