// Tells which settings change something in the clip's present look, by the film's own rules. The panels offer only those.
import { useMemo } from 'react';
import { resolveCaptionFontConfig } from '#ass/ass-text.ts';
import { isBottomInfo, shouldPreferSingleLineCaption } from '#captions/caption-line-budget.ts';
import { buildCaptionRenderOptions, captionOptionsIn } from '#captions/caption-render-options.ts';
import { canHighlight } from '#captions/emphasis-highlight.ts';
import { textRoomOf } from '#editing/place/text-room.ts';
import { squareRoomTextColumn } from '#geometry/backgrounds.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { heavierFontFor } from '#media/shorts-font-presets.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import {
  type Clip,
  type Project,
  type TextPositionPreset,
  TITLE_LINES,
} from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { getBaseCaptionStyleOptions } from '#subtitles/style/caption-style.ts';
import { titleFitFloor } from '#subtitles/titles/title-fit.ts';
import { titleFonts } from '#subtitles/titles/title-fonts.ts';
import { getFixedTitleStyleOptions } from '#subtitles/titles/title-style.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';

const titleFontsOf = ({ title, titleFontPreset, fontPreset }: RenderPayload, bold = title?.bold) =>
  Object.values(titleFonts({ ...title, bold }, titleFontPreset ?? fontPreset));

interface Range {
  min: number;
  max: number;
}

const OFFSETS: Range = { min: -50, max: 50 };

/** The vertical offsets between which each step moves a text. Beyond them it stays at its limit. */
function movingOffsets(placeAt: (offset: number) => number): Range {
  let { min, max } = OFFSETS;
  while (min < max && placeAt(min) === placeAt(min + 1)) min += 1;
  while (min < max && placeAt(max) === placeAt(max - 1)) max -= 1;
  return { min, max };
}

/** A title is at the bottom only if the captions are at the top, which not every look allows. */
function drawnTitlePreset(preset: TextPositionPreset | undefined, captionsAt: number) {
  if (preset !== 'title-bottom-caption-top') return preset;
  return captionsAt === 8 ? 'bottom-info' : 'title-top-caption-bottom';
}

export function liveSettings(project: Project, clip: Clip) {
  const sent: RenderPayload = buildPayload(project, clip.id) ?? {};
  const { layout, title, textPositionPreset } = sent;
  const { playRes } = geometryFor(sent.aspect);
  const look = captionOptionsIn(layout, buildCaptionRenderOptions(sent, { playRes }));
  const captionStyleAt = (captionOffsetY: number) =>
    getBaseCaptionStyleOptions(layout, { ...look, captionOffsetY });
  const positionPreset = drawnTitlePreset(textPositionPreset, captionStyleAt(0).alignment);
  const inColumn = squareRoomTextColumn(textRoomOf(clip), playRes, layout) !== null;
  const titleStyleAt = (offsetY: number) =>
    getFixedTitleStyleOptions(layout ?? '', { ...title, positionPreset, offsetY }, playRes, inColumn);
  const { edgeX, alignment: cornerSide } = titleStyleAt(0);
  const captionFont = resolveCaptionFontConfig(sent);
  // Pieces that the user divided may have two lines in any case.
  const hasPieces = clip.segments.some(({ captions }) => captions.some(({ cues }) => cues));
  const titleFamilies = title ? titleFontsOf(sent).map(({ titleFamily }) => titleFamily) : [];
  const fillsWidth =
    title?.fit && titleFitFloor(layout ?? '', sent.sourceAspectRatio, textPositionPreset ?? '') !== null;
  return {
    caption: {
      offsets: movingOffsets((offset) => captionStyleAt(offset).marginV),
      background: !isBottomInfo(layout, sent),
      bold: captionFont.captionBold === 0,
      lineSpacing: !shouldPreferSingleLineCaption(layout, look) || hasPieces,
      marker: canHighlight({
        animation: look.captionAnimation ?? 'none',
        borderStyle: captionStyleAt(0).borderStyle,
        hasMetrics: true,
      }),
      heavierWords: [captionFont.family, ...titleFamilies].some(heavierFontFor),
    },
    title: {
      /** The upper corner in which the title of a wide frame stands. */
      corner: edgeX === undefined ? null : cornerSide === 7 ? ('left' as const) : ('right' as const),
      offsets: movingOffsets((offset) => {
        const { line1MarginV, line2MarginV } = titleStyleAt(offset);
        return line1MarginV + line2MarginV;
      }),
      bold: titleFontsOf(sent, false).some(({ titleBold }) => titleBold === 0),
      lineSpacing: !fillsWidth && TITLE_LINES.filter((line) => title?.[line]).length > 1,
    },
  };
}

export function useLiveSettings() {
  const project = useEditor((state) => state.project);
  const clip = useClip();
  return useMemo(() => liveSettings(project, clip), [project, clip]);
}
