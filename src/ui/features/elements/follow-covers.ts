// Keeps the source's subtitles covered when the picture moves: after a change of layout, crop or cut.

import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  type BlurLayer,
  type Clip,
  type Design,
  MAX_LAYERS,
  type Project,
  type SubtitleCover,
} from '#shared/project/project-types.ts';
import { layersOf } from '#ui/editor/layers/layer-actions.ts';
import { bandUnder } from './cover-layers.ts';
import { clipPicture, coversOfClip } from './cover-subtitles.ts';

const PLACING = [
  'aspect',
  'layout',
  'background',
  'title',
  'videoZoom',
  'videoAlignX',
  'videoAlignY',
  'videoPlace',
  'videoCard',
  'dualFrame',
  'faceFollow',
  'faceZoomMax',
  'rotate',
  'mirror',
  'sourceCrop',
] as const satisfies (keyof Design)[];

const placingOf = ({ design, segments }: Clip) => [
  PLACING.map((key) => design[key]),
  segments.map(({ captions, ...cut }) => cut),
];

const coversIn = (clip: Clip, { layers }: SubtitleCover) =>
  layersOf(clip).filter((layer): layer is BlurLayer => layer.kind === 'blur' && layers.includes(layer.id));

/**
 * A cover that the user moved or resized shows where the subtitles really are. A cover whose time was changed stays as
 * it is.
 */
function keptByHand(was: Clip, clip: Clip, cover: SubtitleCover, project: Project): SubtitleCover | null {
  const before = coversIn(was, cover);
  for (const layer of coversIn(clip, cover)) {
    const old = before.find(({ id }) => id === layer.id);
    if (!old || old === layer) continue;
    if (old.from !== layer.from || old.to !== layer.to) return null;
    const [from, to] = [old, layer].map(({ x, y, w, h }) => ({ x, y, w, h }));
    const picture = !same(from, to) && clipPicture(project, clip);
    const band = picture && bandUnder(layer, picture);
    if (band) return { ...cover, band };
  }
  return cover;
}

export function coversAfter(before: Project, after: Project): EditCommand[] {
  return after.clips.flatMap((clip): EditCommand[] => {
    const { subtitleCover: cover } = clip.design;
    const was = before.clips.find(({ id }) => id === clip.id);
    if (!cover || was === clip) return [];
    const set = (design: Pick<Partial<Design>, 'layers'> & { subtitleCover: SubtitleCover | null }) =>
      [{ type: 'set-design', clipId: clip.id, design }] as const;

    const covers = coversIn(clip, cover);
    if (cover.layers.length > 0 && covers.length === 0) return [...set({ subtitleCover: null })];
    const stands =
      was?.design.subtitleCover === cover &&
      before.source === after.source &&
      same(placingOf(was), placingOf(clip));
    if (stands) {
      const kept = keptByHand(was, clip, cover, after);
      return kept === cover ? [] : [...set({ subtitleCover: kept })];
    }
    if (!cover.band) return [];

    const layers = layersOf(clip);
    const others = layers.filter((layer) => !covers.some(({ id }) => id === layer.id));
    const [first] = covers;
    const place = first ? layers.indexOf(first) : others.length;
    const fresh = coversOfClip(after, clip, cover.band, MAX_LAYERS - others.length).map((layer, at) => ({
      ...layer,
      id: covers[at]?.id ?? layer.id,
      strength: first?.strength ?? layer.strength,
    }));
    if (same(fresh, covers)) return [];
    const subtitleCover = { band: cover.band, layers: fresh.map(({ id }) => id) };
    return [...set({ layers: others.toSpliced(place, 0, ...fresh), subtitleCover })];
  });
}
