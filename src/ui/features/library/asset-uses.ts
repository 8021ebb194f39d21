/*
 * Turns a library file into edit commands for a clip and tells whether the clip already uses the
 * file. `usesOf` is the gate: `assetUseCommands` answers a use outside its list with an empty
 * array. Nothing is dispatched here; the caller applies the commands. A new layer is sized first,
 * then moved to the drop point and into the visible part of the stage if these are given, and
 * finally nudged with regard to the clip's other layers.
 */
import { musicCommand } from '#editing/music/music-choice.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { userTrackId } from '#media/library/path-finder.ts';
import { type AddedFile, type AssetItem, isImageKind } from '#media/library/types.ts';
import { ownSfxFile } from '#media/sfx-catalog.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { PICTURE_DIM } from '#shared/project/editor-limits.ts';
import {
  type Clip,
  type ImageLayer,
  type Layer,
  MAX_LAYERS,
  newId,
  type VideoLayer,
} from '#shared/project/project-types.ts';
import type { Point } from '#shared/render/caption-types.ts';
import { aspectOf, layersOf, NEW_VIDEO_SECONDS, spanAt } from '#ui/editor/layers/layer-actions.ts';
import { defaultLayerRect, layerFrameRect, nudgeNewLayer } from '#ui/editor/layers/layer-boxes.ts';
import { intoView } from '#ui/editor/layers/stage-view.ts';
import { captionFontPatch, titleFontPatch } from '#ui/features/fonts/font-use.ts';

export type AssetUse =
  | 'layer'
  | 'background'
  | 'logo'
  | 'thumbnail'
  | 'intro'
  | 'outro'
  | 'sfx'
  | 'bgm'
  | 'titleFont'
  | 'captionFont';

/**
 * Fits both a listed item and a file that has just been added, so a drop can be planned without
 * reading the library again.
 */
export type Usable = Pick<AssetItem, 'kind' | 'family'> & Omit<AddedFile, 'family'>;

interface UseOptions {
  clip: Clip;
  at: JoinedSeconds;
  /** The middle of a new layer, in shares of the frame. */
  point?: Point;
  /** The visible part of the frame on a zoomed stage. */
  view?: Box;
}

/** The first use is the usual one. */
export function usesOf({ kind, file, animated, family }: Usable): readonly AssetUse[] {
  // Animated images are offered as layers only. The order within each list matters, since the
  // first entry counts as the usual use.
  if (isImageKind(kind)) return animated ? ['layer'] : ['layer', 'background', 'logo', 'thumbnail'];
  if (kind === 'videos') return ['layer', 'intro', 'outro'];
  if (kind === 'music') return ownSfxFile(userTrackId(file)) ? ['sfx', 'bgm'] : ['bgm'];
  // A font whose family is missing has no use, because the font commands are built from that name.
  return family ? ['titleFont', 'captionFont'] : [];
}

/** Height divided by width. */
export const ratioOf = ({ width, height }: Usable) => (width && height ? height / width : undefined);

/**
 * The steps build on each other: the size must be final before the layer is centred on the point,
 * and the nudge comes last so that it sees the final place.
 */
function assetLayer(item: Usable, { clip, at, point, view }: UseOptions): Layer {
  const { path, animated, durationSeconds = NEW_VIDEO_SECONDS } = item;
  const [aspect, ratio] = [aspectOf(clip), ratioOf(item)];
  const kind = item.kind === 'videos' ? 'video' : 'image';
  // A video lasts no longer than its file and no longer than `NEW_VIDEO_SECONDS`. For an image the
  // length is left to `spanAt`.
  const span = spanAt(clip, at, kind === 'video' ? Math.min(durationSeconds, NEW_VIDEO_SECONDS) : undefined);
  const place = defaultLayerRect(kind, aspect, ratio);
  const layer: ImageLayer | VideoLayer = {
    id: newId(),
    kind,
    path,
    ...span,
    ...place,
    ...(animated && { animated }),
  };
  // An upright video would otherwise extend far below the frame.
  const tallest = kind === 'video' ? layerFrameRect(layer, aspect, { ratio }).h / (0.9 - layer.y) : 1;
  // The height is compared with the room between the layer's top and 0.9 of the frame. With y 0.1
  // and a height of 1.6 the quotient is 2, so a width of 0.8 becomes 0.4 and x becomes 0.3, which
  // centres the layer again.
  if (tallest > 1) {
    layer.w = roundTo(layer.w / tallest, 3);
    layer.x = roundTo((1 - layer.w) / 2, 3);
  }
  if (point) {
    // Measured again because the width may just have shrunk.
    const { w, h } = layerFrameRect(layer, aspect, { ratio });
    // Keeps the layer inside the frame: a drop at x 1 with a width of 0.3 gives 0.85, clamped to
    // 0.7. A layer wider than the frame has an upper limit of 0 and starts at the left edge.
    layer.x = roundTo(clamp(point.x - w / 2, 0, Math.max(0, 1 - w)), 3);
    layer.y = roundTo(clamp(point.y - h / 2, 0, Math.max(0, 1 - h)), 3);
  }
  return nudgeNewLayer(view ? intoView(layer, aspect, view, ratio) : layer, layersOf(clip), aspect, ratio);
}

/** Returns no commands for a use that the item doesn't support. A logo must already be in the logo folder. */
export function assetUseCommands(use: AssetUse, item: Usable, options: UseOptions): EditCommand[] {
  if (!usesOf(item).includes(use)) return [];
  const { id: clipId, design } = options.clip;
  const { path, family } = item;
  switch (use) {
    case 'layer':
      // A full clip gives no command, just like an unsupported use, so the caller has to find the
      // reason itself.
      if (layersOf(options.clip).length >= MAX_LAYERS) return [];
      return [{ type: 'add-layer', clipId, layer: assetLayer(item, options) }];
    case 'background': {
      // Replacing one background image with another keeps the dimming that was set, or 0 if there
      // was none. Coming from another kind of background, the picture starts with `PICTURE_DIM`.
      const dim = design.background?.kind === 'image' ? (design.background.dim ?? 0) : PICTURE_DIM;
      return [{ type: 'set-background', clipId, background: { kind: 'image', path, dim } }];
    }
    case 'logo':
      return [{ type: 'set-brand', clipId, brand: { markPath: path } }];
    case 'thumbnail':
      return [{ type: 'set-thumbnail', clipId, enabled: true, imagePath: path }];
    case 'intro':
      return [{ type: 'set-intro', clipId, videoPath: path }];
    case 'outro':
      return [{ type: 'set-outro', clipId, outro: { enabled: true, videoPath: path } }];
    case 'sfx':
      // It belongs to a moment of the source, which `addEffect` finds.
      return [];
    case 'bgm':
      return [musicCommand({ id: clipId, design }, userTrackId(item.file))];
    case 'titleFont':
      // `usesOf` has let only items with a family through, so the name is never empty here.
      return [{ type: 'set-title', clipId, title: titleFontPatch(`user:${family}`) }];
    case 'captionFont':
      return [{ type: 'set-design', clipId, design: captionFontPatch(`user:${family}`) }];
  }
}

/**
 * Whether the clip currently uses the item in this way. Always false for layers, because a picture may be added several
 * times.
 */
export function isUsedAs(use: AssetUse, { file, path, family }: Usable, { design }: Clip): boolean {
  const { background, brand, thumbnail, intro, outro, bgm, title, captionFontFamily } = design;
  // The table is built in full and one entry is picked, and its keys have to match `AssetUse`. A
  // thumbnail or outro that is switched off doesn't count, even if its path is still stored. The
  // logo is compared by the end of its path, the other files by the whole path or by their id.
  return {
    layer: false,
    sfx: false,
    background: background?.kind === 'image' && background.path === path,
    logo: brand?.markPath?.endsWith(file) ?? false,
    thumbnail: thumbnail?.enabled === true && thumbnail.imagePath === path,
    intro: intro?.videoPath === path,
    outro: outro?.enabled === true && outro.videoPath === path,
    bgm: bgm?.id === userTrackId(file),
    titleFont: title?.fontFamily === family,
    captionFont: captionFontFamily === family,
  }[use];
}
