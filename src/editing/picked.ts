// What can be chosen in the editor, and what the keys do with each kind. Only one thing is chosen at a time.
import type { SourceSeconds } from '#shared/clocks.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip, SfxCue } from '#shared/project/project-types.ts';
import { captionAt } from './script/caption-inline.ts';

/** `caption` is a certain line, `shown-caption` the one that the stage shows at the playhead, whichever that is. */
export type Picked =
  | { kind: 'cut' | 'caption' | 'layer' | 'effect' | 'transition' | 'bookmark'; id: string }
  | { kind: 'title' | 'shown-caption' | 'music' | 'narration'; id?: undefined };
export type PickedKind = Picked['kind'];

interface PickRules {
  /** Whether the clip contains it. */
  isIn(clip: Clip, id?: string): boolean;
  /** Returns what the Delete key does; null for things that aren't stored in the project. */
  removal: ((clipId: string, id: string, clip: Clip) => EditCommand) | null;
  /** The lock that also protects it from the keys. */
  lock?: 'cutsLocked' | 'layersLocked';
  /**
   * The keys that cut the film at the playhead go on working. Things that lie over the film keep them out, since who
   * presses such a key means the chosen thing.
   */
  letsCut: boolean;
}

/** Older projects have effects without an id, which are known by their place in the list. */
export const effectId = ({ id }: SfxCue, place: number): string => id ?? String(place);

export const PICK_RULES: Record<PickedKind, PickRules> = {
  cut: {
    isIn: ({ segments }, id) => segments.some((cut) => cut.id === id),
    removal: (clipId, segmentId) => ({ type: 'remove-segment', clipId, segmentId }),
    lock: 'cutsLocked',
    letsCut: true,
  },
  transition: {
    isIn: ({ segments }, id) => segments.some((cut) => cut.id === id && cut.transitionIn !== undefined),
    removal: (clipId, segmentId) => ({
      type: 'set-segment-transition',
      clipId,
      segmentId,
      transition: null,
    }),
    lock: 'cutsLocked',
    letsCut: true,
  },
  caption: {
    isIn: ({ segments }, id) =>
      segments.some(({ captions }) => captions.some(({ captionId }) => captionId === id)),
    removal: (clipId, captionId) => ({ type: 'set-caption-hidden', clipId, captionId, hidden: true }),
    letsCut: true,
  },
  'shown-caption': { isIn: () => true, removal: null, letsCut: true },
  bookmark: { isIn: () => true, removal: null, letsCut: true },
  layer: {
    isIn: ({ design }, id) => design.layers?.some((layer) => layer.id === id) ?? false,
    removal: (clipId, layerId) => ({ type: 'remove-layer', clipId, layerId }),
    lock: 'layersLocked',
    letsCut: false,
  },
  title: {
    isIn: ({ design }) => (design.title?.mode ?? 'none') !== 'none',
    removal: (clipId) => ({ type: 'set-title', clipId, title: { mode: 'none' } }),
    letsCut: false,
  },
  music: {
    isIn: ({ design }) => design.bgm !== undefined,
    removal: (clipId) => ({ type: 'set-design', clipId, design: { bgm: null } }),
    letsCut: false,
  },
  narration: {
    isIn: ({ design }) => design.narration !== undefined,
    removal: (clipId) => ({ type: 'set-design', clipId, design: { narration: null } }),
    letsCut: false,
  },
  effect: {
    isIn: ({ design }, id) => design.sfx?.some((cue, place) => effectId(cue, place) === id) ?? false,
    removal(clipId, id, { design }) {
      const sfx = design.sfx?.filter((cue, place) => effectId(cue, place) !== id);
      return { type: 'set-design', clipId, design: { sfx: sfx?.length ? sfx : null } };
    },
    letsCut: false,
  },
};

/** In these tabs the keyboard moves the video's own frame, so selected layers don't react to keys. */
const TABS_WITHOUT_LAYERS: readonly (string | null | undefined)[] = ['layout'];
export const layersActUnder = (tab: string | null | undefined) => !TABS_WITHOUT_LAYERS.includes(tab);

interface Moment {
  playhead: SourceSeconds;
  /** The cut in which the playhead stands. */
  cutId?: string | null;
  tab?: string | null;
}

/** Returns what the keys act on. */
export function selectionTarget(
  clip: Clip | null | undefined,
  picked: Picked | null,
  { playhead, cutId, tab }: Moment,
): Picked | null {
  if (!clip || !picked || !PICK_RULES[picked.kind].isIn(clip, picked.id)) return null;
  if (picked.kind === 'layer' && !layersActUnder(tab)) return null;
  if (picked.kind !== 'shown-caption') return picked;
  const line = clip.design.captionStyle === 'none' ? null : captionAt(clip, playhead, cutId);
  return line && { kind: 'caption', id: line.captionId };
}
