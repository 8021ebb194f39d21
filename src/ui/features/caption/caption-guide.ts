// Rates how easily a clip's captions can be read on a phone, and suggests improvements.

import { isLightCanvasBackground } from '#ass/ass-colour.ts';
import { contrastRatio } from '#ass/light-ink.ts';
import { isPadLayout } from '#geometry/aspects.ts';
import { type Clip, clipSpeed, type Design } from '#shared/project/project-types.ts';
import { isBoxedCaption } from '#subtitles/style/text-style.ts';
import { GUIDE_FIXES, GUIDE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';

export const QUALITY_AXES = ['size', 'color', 'font', 'pace'] as const;
export type GuideAxis = (typeof QUALITY_AXES)[number];
export type GuideGrade = 'good' | 'fair' | 'poor';
export type QualityGuide = Record<GuideAxis, { grade: GuideGrade }>;

/** Fonts that are readable at caption size. */
const CAPTION_FONTS_CLEAR = [
  'pretendard-bold',
  'gothic-a1',
  'pretendard-black',
  'black-han',
  'jua',
  'do-hyeon',
  'nanum-myeongjo',
  'nanum-pen',
];
/** Fonts that are too thin even for a title. */
const TITLE_FONTS_FLAGGED = ['pretendard-light'];

const isClear = ({ captionFontFamily, captionFontPreset = 'pretendard-bold' }: Design) =>
  Boolean(captionFontFamily) || CAPTION_FONTS_CLEAR.includes(captionFontPreset);

export function designHasFlaggedFont(design: Design): boolean {
  if (!isClear(design)) return true;
  const { title, captionFontPreset } = design;
  if (!title || title.mode === 'none') return false;
  const base = title.fontFamily ? undefined : (title.fontPreset ?? captionFontPreset);
  const { line1FontPreset = base, line2FontPreset = base, line3FontPreset = line2FontPreset, line3 } = title;
  const used = [line1FontPreset, line2FontPreset, line3?.trim() ? line3FontPreset : undefined];
  return used.some((font) => font !== undefined && TITLE_FONTS_FLAGGED.includes(font));
}

/** Returns the best grade whose limit the value reaches. */
function gradeOf(value: number, good: number, fair: number): GuideGrade {
  return value >= good ? 'good' : value >= fair ? 'fair' : 'poor';
}

function colorGrade(design: Design): GuideGrade {
  const { layout, background, captionBoxColor, captionOutlines, captionAnimation } = design;
  const boxed = isBoxedCaption(design);
  const canvas = background?.kind === 'color' && isPadLayout(layout) ? background.color : 'black';
  // In these cases the export itself chooses a readable colour.
  if (!boxed && (isLightCanvasBackground(canvas) || captionAnimation === 'box-line')) return 'good';
  const behind = (boxed ? captionBoxColor : captionOutlines?.[0]?.color) ?? '#000000';
  return gradeOf(contrastRatio(faceOf(design.captionColor ?? 'white'), faceOf(behind)), 4.5, 3);
}

/** Characters per second that are easy to read, and those that are just readable. */
const EASY_PACE = 8;
const FAST_PACE = 10;

function paceGrade(clip: Clip): GuideGrade {
  let characters = 0;
  let seconds = 0;
  for (const { captions, speed = clipSpeed(clip) } of clip.segments) {
    for (const { text, fromSeconds, toSeconds, hidden, excluded } of captions) {
      if (hidden || excluded) continue;
      characters += text.replace(/\s/g, '').length;
      seconds += (toSeconds - fromSeconds) / speed;
    }
  }
  return seconds > 0 ? gradeOf(-characters / seconds, -EASY_PACE, -FAST_PACE) : 'good';
}

/** Returns null for a clip that shows no captions. */
export function qualityGuideOf(clip: Clip): QualityGuide | null {
  const { design, segments } = clip;
  if (design.captionStyle === 'none' || segments.every(({ captions }) => captions.length === 0)) return null;
  return {
    size: { grade: gradeOf(design.captionScale ?? 1, 0.9, 0.8) },
    color: { grade: colorGrade(design) },
    font: { grade: isClear(design) ? 'good' : 'fair' },
    pace: { grade: paceGrade(clip) },
  };
}

export function guideFixes(guide: QualityGuide): { axis: GuideAxis; text: string }[] {
  return QUALITY_AXES.filter((axis) => guide[axis].grade !== 'good').map((axis) => ({
    axis,
    text: GUIDE_FIXES[axis],
  }));
}

export function guideSummary(guide: QualityGuide): string {
  const grades = QUALITY_AXES.map((axis) => guide[axis].grade);
  const worst = (['poor', 'fair'] as const).find((grade) => grades.includes(grade)) ?? 'good';
  const fixes = guideFixes(guide).length;
  return [GUIDE_TEXTS.verdicts[worst], ...(fixes > 0 ? [GUIDE_TEXTS.fixCount(fixes)] : [])].join(' · ');
}
