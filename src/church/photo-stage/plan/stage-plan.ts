/** The record that describes one photo video. The screen makes it, the core checks it, the stage draws it. */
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

/** In shares of the board's width and height. */
export type Rect = Box;

/** One end of a slow pan and zoom. */
export interface View {
  /** Over the size that just covers the cell. */
  scale: number;
  /** The point of the picture at the cell's centre, in shares of the picture. */
  x: number;
  y: number;
}

/** A stretch of a clip, in the clip's own seconds. */
export interface ClipSpan {
  start: number;
  seconds: number;
}

export interface StageMedia {
  /** The picked path, and the key of the cell's asset. */
  id: string;
  kind: MediaKind;
  rect: Rect;
  fit?: 'cover' | 'contain';
  /** At the scene's start. */
  from?: View;
  /** When the scene has left the board. */
  to?: View;
  /** The picture's width over its height. */
  ratio?: number;
  clip?: ClipSpan;
}

export interface StageText {
  /** Becomes the attribute `data-k` of the drawn block. */
  key: string;
  role: TextRole;
  text: string;
  unit: TextUnit;
}

export interface StageScene {
  /** Breaks ties of `start`. */
  index: number;
  part: PartId;
  start: number;
  /** A name plate without seconds stays until the close. */
  seconds: number;
  /** Not read for the first scene. */
  enter: TransitionId;
  enterSeconds: number;
  media: StageMedia[];
  texts: StageText[];
  /** The caption stands at the top, since a face lies in its usual place. */
  capTop?: true;
}

/** A stretch of a clip's sound, heard from the film's second `at`. */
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
  /** In board pixels. */
  sizes: Record<TextRole, number>;
  /** The vertical centres of the opening title and the chapter card, in shares of the board's height. */
  anchors?: Partial<Record<StageAspect, { title?: number; card?: number }>>;
  decor: ThemeDecor;
  feel: 'calm' | 'lively' | 'snappy';
  /** The photo window. */
  frameRect: Record<StageAspect, Rect>;
  /** The scale from which a picture settles after a beat cut. */
  punch?: number;
  /** The rest is the planner's: the largest scale of a view, and which transition leads where. */
  zoom: number;
  transitions: { flow: TransitionId; chapter?: TransitionId; evening?: TransitionId };
  captionEvery?: number;
}

export interface StagePlan {
  v: 1;
  aspect: StageAspect;
  /** Of the film, in pixels. */
  width: number;
  height: number;
  seed: number;
  theme: ThemeTokens;
  /** The theme's first when absent. */
  palette?: Palette;
  total: number;
  scenes: StageScene[];
  /** The header's texts, left and right. */
  fixed: StageText[];
  sound?: StageSound[];
}

export interface StageAsset {
  photo?: string;
  /** Thirty stills a second. `%04d` in the pattern stands for the number, counted from 1. */
  frames?: { pattern: string; count: number };
  /** A clip's small copy, which the preview plays over `photo`. */
  proxy?: string;
  ratio?: number;
}

/** By media id. */
export type StageAssets = Record<string, StageAsset>;

export const STAGE_FPS = 30;
export const PLAN_MAX_SIDE = 4096;
export const PLAN_MAX_SECONDS = 1200;
export const PLAN_MAX_SCENES = 600;
