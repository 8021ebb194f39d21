// Ready-made looks for captions. Choosing one replaces the captions' whole look and nothing else.
import {
  BOX_ANIMATIONS,
  type CaptionAnimation,
  traitsOf,
} from '#shared/project/captions/caption-animations.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import type {
  CAPTION_BACKGROUNDS,
  CaptionShadow,
  CaptionStyle,
  Color,
  Design,
  Stroke,
} from '#shared/project/project-types.ts';

type CaptionBackground = (typeof CAPTION_BACKGROUNDS)[number];

export interface CaptionPreset {
  id: CaptionPresetId;
  style: CaptionStyle;
  animation?: CaptionAnimation;
  /** The colour of highlighted words or of their boxes. */
  color?: Color;
  background?: CaptionBackground;
  font?: string;
  text?: Color;
  outlines?: readonly Stroke[];
  shadow?: CaptionShadow;
  tint?: true;
}

const DEFAULT_FONT = 'pretendard-bold';
const SOFT_SHADOW: CaptionShadow = { color: 'ink', depth: 6, blur: 10, angle: 90 };

/** The keys are also the names of the preview clips. */
const PRESETS = {
  'preset-plain': { style: 'outline' },
  'preset-karaoke': { style: 'outline', animation: 'karaoke', color: 'green', font: 'pretendard-black' },
  'preset-boxed': { style: 'box', background: 'box' },
  'preset-highlight-stream': {
    style: 'outline',
    animation: 'highlight-stream',
    color: 'yellow',
    font: 'gothic-a1',
  },
  'preset-big': { style: 'large-bottom', font: 'black-han', text: 'yellow' },
  'preset-fade-group': { style: 'outline', animation: 'fade-in-group', color: 'yellow' },
  'preset-pop': { style: 'outline', animation: 'pop', color: 'yellow', font: 'jua', tint: true },
  'preset-typing': { style: 'outline', animation: 'typing', color: 'white', font: 'do-hyeon' },
  'preset-neon': { style: 'outline', animation: 'neon', color: 'cyan', font: 'do-hyeon' },
  'preset-card': { style: 'square-card', background: 'card', font: 'do-hyeon', text: 'yellow' },
  'preset-bounce': {
    style: 'outline',
    animation: 'bounce',
    color: 'orange',
    font: 'black-han',
    outlines: [{ color: 'ink', width: 8 }],
    tint: true,
  },
  'preset-box-line': { style: 'outline', animation: 'box-line', color: 'yellow', text: 'ink' },
  'preset-karaoke-bounce': {
    style: 'outline',
    animation: 'karaoke-bounce',
    color: 'yellow',
    font: 'do-hyeon',
    outlines: [
      { color: 'ink', width: 6 },
      { color: 'white', width: 5 },
    ],
  },
  'preset-slide': { style: 'outline', animation: 'slide-up', color: 'white', font: 'gothic-a1' },
  'preset-elevate': {
    style: 'outline',
    animation: 'elevate',
    color: 'white',
    font: 'nanum-myeongjo',
    shadow: SOFT_SHADOW,
  },
  'preset-pop-group': {
    style: 'large-bottom',
    animation: 'pop-group',
    color: 'white',
    font: 'jua',
    text: '#ffb3c7',
  },
  'preset-stretch-group': { style: 'outline', animation: 'stretch-group', color: 'white', font: 'black-han' },
  'preset-fade': { style: 'outline', animation: 'fade-in', color: 'white', font: 'gowun-batang' },
  'preset-bounce-group': {
    style: 'outline',
    animation: 'bounce-group',
    color: 'white',
    font: 'do-hyeon',
    text: 'cyan',
  },
  'preset-slide-group': {
    style: 'outline',
    animation: 'slide-up-group',
    color: 'white',
    background: 'bar',
    font: 'gothic-a1',
  },
  'preset-elevate-group': {
    style: 'outline',
    animation: 'elevate-group',
    color: 'white',
    font: 'nanum-pen',
    shadow: SOFT_SHADOW,
  },
} as const satisfies Record<string, Omit<CaptionPreset, 'id'>>;

export type CaptionPresetId = keyof typeof PRESETS;

export const CAPTION_PRESETS: readonly CaptionPreset[] = Object.entries(PRESETS).map(([id, preset]) => ({
  id: id as CaptionPresetId,
  ...preset,
}));

/** Fields that the preset doesn't set are removed, including the user's own caption font. */
export function captionPresetPatch(preset: CaptionPreset) {
  const { style, animation, color, background, font = DEFAULT_FONT, text, outlines, shadow } = preset;
  return {
    captionStyle: style,
    captionAnimation: animation,
    captionAnimationColor: animation && color,
    captionBackground: background,
    captionFontPreset: font,
    captionFontFamily: undefined,
    captionColor: text,
    captionBoxColor: undefined,
    captionOutlines: outlines?.map((outline) => ({ ...outline })),
    captionShadow: shadow && { ...shadow },
    captionWordTint: preset.tint,
    captionItalic: undefined,
  } satisfies Patch<Design>;
}

/** Returns the preset that matches the captions' look; null after any change to it. */
export function captionPresetOf(design: Design): CaptionPresetId | null {
  const found = CAPTION_PRESETS.find((preset) =>
    Object.entries(captionPresetPatch(preset)).every(([key, value]) =>
      same(design[key as keyof Design], value),
    ),
  );
  return found?.id ?? null;
}

// ── Single choices ──────────────────────────────────────────────────────────────────────────────────────

export function hasLitColor({ captionAnimation = 'none' }: Design): boolean {
  return traitsOf(captionAnimation).litColor !== undefined;
}

export function litColorPatch({ captionAnimation = 'none' }: Design, color: Color): Patch<Design> {
  return {
    captionAnimationColor: color,
    ...(traitsOf(captionAnimation).litColor === 'on-request' && { captionWordTint: true }),
  };
}

const isBoxMotion = (motion: CaptionAnimation = 'none') => BOX_ANIMATIONS.has(motion);

export function captionBackgroundOf({ captionStyle, captionBackground = 'none' }: Design): CaptionBackground {
  if (captionBackground !== 'none') return captionBackground;
  return captionStyle === 'square-card' ? 'card' : captionStyle === 'box' ? 'box' : 'none';
}

/** A caption has either a box around it or boxes behind its words. The latest choice replaces the other. */
export function backgroundPatch(design: Design, background: CaptionBackground): Patch<Design> {
  const isBoxed = background === 'box' || background === 'card';
  const wasBoxed = design.captionStyle === 'box' || design.captionStyle === 'square-card';
  return {
    captionBackground: background === 'none' ? null : background,
    ...(isBoxed && { captionStyle: background === 'box' ? 'box' : 'square-card' }),
    ...(!isBoxed && wasBoxed && { captionStyle: 'outline' }),
    ...(isBoxed && isBoxMotion(design.captionAnimation) && { captionAnimation: null }),
  };
}

export function motionPatch(design: Design, motion: CaptionAnimation): Patch<Design> {
  const background = captionBackgroundOf(design);
  const isBoxed = background === 'box' || background === 'card';
  return {
    ...(isBoxed && isBoxMotion(motion) && backgroundPatch(design, 'none')),
    captionAnimation: motion === 'none' ? null : motion,
  };
}

// ── The drawn sample ────────────────────────────────────────────────────────────────────────────────────

/** Outline and shadow at the size of a sample; undefined when the look has none. */
interface SampleLook {
  stroke?: { width: number; color: Color };
  shadow?: { x: number; y: number; blur: number; color: Color };
}

export function captionSampleLook({ captionOutlines, captionShadow }: Design): SampleLook {
  const [outline] = captionOutlines ?? [];
  const radians = ((captionShadow?.angle ?? 0) * Math.PI) / 180;
  const depth = Math.max(1, Math.round((captionShadow?.depth ?? 0) / 2));
  return {
    ...(outline && { stroke: { width: Math.max(1, Math.round(outline.width / 2)), color: outline.color } }),
    ...(captionShadow && {
      shadow: {
        x: Math.round(Math.cos(radians) * depth),
        y: Math.round(Math.sin(radians) * depth),
        blur: Math.round(captionShadow.blur / 2),
        color: captionShadow.color,
      },
    }),
  };
}
