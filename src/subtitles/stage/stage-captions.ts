/**
 * What the editor's stage draws over the video: the film's subtitle document, the places of its parts, and the relation
 * between source times and clip times.
 */

import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { buildFinalCaptionExtras } from '#captions/caption-render-options.ts';
import { squareRoomTextColumn } from '#geometry/render-geometry.ts';
import { blendAssOrder, blendModeOfAss } from '#layers/compositor/blend-files.ts';
import { drawnMotion } from '#layers/compositor/motion-layer.ts';
import { type TextLayerRect, textLayerRect } from '#layers/compositor/text-layer.ts';
import { presentFamily } from '#media/font-coverage.ts';
import { getShortsFontConfig } from '#media/shorts-font-presets.ts';
import type { FileRenderServices } from '#render/encode/render-file.ts';
import type { BrandMarkDrawing } from '#render/picture/filter-overlays.ts';
import type { CreateShortsRenderPlan } from '#render/render-plan.ts';
import type { SourceOptions } from '#render/source-options.ts';
import type { JoinedSeconds, PlayedSeconds } from '#shared/clocks.ts';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import type { BlendMode } from '#shared/project/layers/blend-modes.ts';
import { LAYOUTS, type Layer, type Layout } from '#shared/project/project-types.ts';
import type { CaptionRenderOptions, PlayRes, Point } from '#shared/render/caption-types.ts';
import { lostFileWarnings } from '#shared/render/lost-files.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { requestedOf } from '#timing/plan-length.ts';
import type { AssDocument } from '../document/ass-document.ts';
import type { BuildAssDocument } from '../document/write-ass.ts';
import { type MeasureText, type StageTextRects, stageTextRects } from './stage-text-rects.ts';
import { buildStageTimeMap, type StageTimeMap } from './stage-time-map.ts';

/** A separate document with the layers of one blend mode. */
export interface StageBlendTrack {
  id: string;
  mode: BlendMode;
  assText: string;
}

export interface StageBrandMark {
  url: string;
  /** Position and size by the clip's layout, in pixels of the document's grid. */
  places: Partial<Record<Layout, Point & { size: number }>>;
}

export interface StageCaptions {
  /** Null when there is nothing to draw. */
  assText: string | null;
  /** The blended layers, the lowest first. */
  blendTracks?: StageBlendTrack[];
  playRes: PlayRes;
  timeMap: StageTimeMap;
  playbackSpeed: number;
  durationSeconds: JoinedSeconds;
  endRestSeconds: JoinedSeconds;
  /** By how much the finished file is longer than the clip, because of its cards and attached videos. */
  secondsAround: PlayedSeconds;
  /** Identifies the cuts that the answer belongs to, so that the page can ignore an outdated one. */
  requested: ReturnType<typeof requestedOf>;
  brandMark: StageBrandMark | null;
  /** The layers as the film draws them, with its times. */
  layers?: Layer[];
  /** The places of texts and motion graphics, by layer id. */
  layerRects: Record<string, TextLayerRect>;
  textRects: StageTextRects | null;
  warnings: string[];
  /** Letters that are missing in all fonts on this computer. */
  missingLetters?: string;
}

export interface StageServices {
  createShortsRenderPlan: CreateShortsRenderPlan;
  buildAssDocument: BuildAssDocument;
  sourceOptions: Pick<SourceOptions, 'videoPlaceSourceOptions'>;
  /** Returns a function that measures text. Make one for each answer, since this reads the folder of fonts. */
  stageTextWidthOf(): MeasureText;
  resolveCaptionFontOverride: NonNullable<FileRenderServices['resolveCaptionFontOverride']>;
  brandMark: Pick<BrandMarkDrawing, 'brandMarkLayout'>;
  secondsAroundBody(payload: RenderPayload): Promise<PlayedSeconds>;
}

function blendTracksOf(files: AssDocument['blendFiles'], { layers }: RenderPlan): StageBlendTrack[] {
  return blendAssOrder(layers ?? []).flatMap((id) => {
    const assText = files.find(({ name }) => name === id)?.text ?? '';
    const mode = blendModeOfAss(assText);
    return mode ? { id, mode, assText } : [];
  });
}

export type ComputeStageCaptions = (payload: RenderPayload) => Promise<StageCaptions>;

export function createStageCaptions(services: StageServices): ComputeStageCaptions {
  /** The place of the logo, computed by the function that the film uses, too. */
  function stageBrandMark(plan: RenderPlan, ofClip: Layout | undefined): StageBrandMark | null {
    const { brandOverlay, playRes, brandCaptionFamily } = plan;
    if (!brandOverlay?.markPath) return null;
    const column = squareRoomTextColumn(plan.squareRoom, playRes, ofClip);
    const places: StageBrandMark['places'] = {};
    for (const layout of LAYOUTS) {
      const { brandMarkLayout } = services.brandMark;
      const placed = brandMarkLayout(layout, brandOverlay, playRes, column, brandCaptionFamily);
      if (placed.mark) places[layout] = { x: placed.mark.x, y: placed.mark.y, size: placed.markSize };
    }
    return { url: createMediaProtocolUrl(brandOverlay.markPath), places };
  }

  function stageLayerRects({ layers, playRes }: RenderPlan, payload: RenderPayload, widthOf: MeasureText) {
    const rects: Record<string, TextLayerRect> = {};
    const resolveFontFamily = (preset?: string) =>
      getShortsFontConfig(preset ?? payload.captionFontPreset ?? payload.fontPreset).family;
    for (const layer of layers ?? []) {
      if (!layer.id) continue;
      if (layer.kind === 'motion') {
        const family = resolveFontFamily();
        const measure = (text: string, size: number) => widthOf(family, text, size) ?? text.length * size;
        const { x, y, w, h } = drawnMotion(layer, playRes, family, measure).box() ?? {
          x: 0,
          y: 0,
          w: 1,
          h: 1,
        };
        rects[layer.id] = { offsetX: x - layer.x, offsetY: y - layer.y, w, h };
      }
      if (layer.kind !== 'text') continue;
      const family = presentFamily(layer.fontFamily) ?? resolveFontFamily(layer.fontPreset);
      rects[layer.id] = textLayerRect(layer, {
        playRes,
        widthOf: (text, size) => widthOf(family, text, size),
      });
    }
    return rects;
  }

  return async function computeStageCaptions(payload) {
    const plan = await services.createShortsRenderPlan(payload, { renderSize: FAST_PREVIEW_RENDER_SIZE });
    const override = await services.resolveCaptionFontOverride(payload);
    const warnings = new Set([...override.warnings, ...lostFileWarnings(plan)]);
    const { segments, playbackSpeed, durationSeconds, playRes } = plan;
    const missing = new Set<string>();
    const options: CaptionRenderOptions = {
      ...buildFinalCaptionExtras(payload, plan, {
        onCaptionWarning: (code) => warnings.add(code),
        fontOverrideExtra: override.extra,
      }),
      onMissingLetter: (letter) => missing.add(letter),
      ...(await services.sourceOptions.videoPlaceSourceOptions(payload, plan.videoPath)),
    };
    const { text: assText, blendFiles } = await services.buildAssDocument(
      plan.renderCandidate,
      durationSeconds,
      payload.layout ?? '',
      options,
    );
    const blendTracks = blendTracksOf(blendFiles, plan);
    const widthOf = services.stageTextWidthOf();
    return {
      assText,
      ...(blendTracks.length > 0 && { blendTracks }),
      playRes,
      timeMap: buildStageTimeMap({ renderedSegments: segments, playbackSpeed }),
      playbackSpeed,
      durationSeconds,
      endRestSeconds: plan.endRestSeconds,
      secondsAround: await services.secondsAroundBody(payload),
      requested: requestedOf(payload),
      brandMark: stageBrandMark(plan, payload.layout),
      ...(plan.layers && { layers: plan.layers }),
      layerRects: stageLayerRects(plan, payload, widthOf),
      textRects: assText === null ? null : stageTextRects(assText, { widthOf }),
      warnings: [...warnings],
      ...(missing.size > 0 && { missingLetters: [...missing].join('') }),
    };
  };
}
