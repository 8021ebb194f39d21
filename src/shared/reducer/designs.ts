import {
  cleanBrand,
  cleanEmphasis,
  cleanOutro,
  cleanTitleSpot,
  designFields,
  emphasisFields,
  titleFields,
} from '../project/checks/design-normalize.ts';
import { mergeFields, patched, same } from '../project/checks/fields.ts';
import type { CommandType } from '../project/edit-commands.ts';
import { cleanLayer } from '../project/layers/clean-layer.ts';
import { reapplyBuiltInTemplate } from '../project/looks/brand-colour.ts';
import { lacksPlaces, placesTitle, shownTitle } from '../project/looks/shown-title.ts';
import { without } from '../project/looks/templates.ts';
import {
  type Clip,
  type Design,
  type EmphasisKeyword,
  type Layer,
  MAX_LAYERS,
  type Project,
  TITLE_LINES,
  type TitleBlock,
} from '../project/project-types.ts';
import { changeClip, changeDesign, moved, type Reducers } from './steps.ts';

type DesignCommand =
  | Extract<CommandType, `${string}-layer` | `${string}-emphasis`>
  | 'color-title-text'
  | 'set-design'
  | 'set-title'
  | 'set-auto-title'
  | 'settle-layer'
  | 'settle-narration'
  | 'set-brand'
  | 'set-background'
  | 'set-thumbnail'
  | 'set-intro'
  | 'set-outro';

function setFields(
  project: Project,
  clipId: string,
  fields: { [Key in keyof Design]?: Design[Key] | null },
): Project {
  return changeDesign(project, clipId, (design) => mergeFields(design, fields, designFields));
}

function changeLayers(project: Project, clipId: string, step: (layers: Layer[]) => Layer[] | null): Project {
  return changeDesign(project, clipId, (design) => {
    const layers = step(design.layers ?? []);
    if (!layers || (layers.length === 0 && !design.layers)) return null;
    return { ...design, layers };
  });
}

function changeKeywords(
  project: Project,
  clipId: string,
  step: (keywords: EmphasisKeyword[]) => EmphasisKeyword[] | null,
): Project {
  return changeDesign(project, clipId, (design) => {
    const { emphasis = [], ...rest } = design;
    const keywords = step(emphasis);
    return keywords && (keywords.length > 0 ? { ...rest, emphasis: keywords } : rest);
  });
}

function withKeyword(keywords: EmphasisKeyword[], keyword: unknown): EmphasisKeyword[] | null {
  const clean = cleanEmphasis(keyword);
  return clean && keywords.every((other) => other.id !== clean.id) ? [...keywords, clean] : null;
}

const wordsOf = (title: TitleBlock) => TITLE_LINES.flatMap((line) => title[line]?.trim() || []).join(' ');

const sameText = (text: unknown) => (keyword: EmphasisKeyword) => keyword.text === String(text).trim();

/** Where an element stands and how large it is. Its text or colour may be changed before it has its final place. */
export function placeOf(layer: Layer): unknown[] {
  const { w, h, size } = { w: 0, h: 0, size: 0, ...layer };
  return [layer.x, layer.y, w, h, size];
}

export const designReducers: Reducers<DesignCommand> = {
  'set-design': (project, { clipId, design }) =>
    changeClip(project, clipId, (before) => {
      const titled: Clip = placesTitle(design?.title) ? without(before, ['autoTitle']) : before;
      const clip: Clip = design && 'captionOffsetY' in design ? { ...titled, captionsPlaced: true } : titled;
      const changed = { ...clip, design: mergeFields(clip.design, design, designFields) };
      // The clip's new speed applies to all cuts, so they lose their own.
      const speed = design?.speed ?? null;
      if (!design || !('speed' in design) || (speed !== null && designFields.speed(speed) === null))
        return changed;
      const segments = clip.segments.map((segment) => {
        const { speed, ...rest } = segment;
        return speed === undefined ? segment : rest;
      });
      return { ...changed, segments };
    }),

  'set-title': (project, { clipId, title, keepsName }) =>
    changeClip(project, clipId, (own) => {
      // When the user moves the title, the move starts at the place where the title is shown.
      const isPlaced = own.autoTitle && placesTitle(title);
      const clip = isPlaced
        ? { ...without(own, ['autoTitle']), design: { ...own.design, title: shownTitle(own) } }
        : own;
      const before = clip.design.title ?? { mode: 'fixed' };
      const { mode = before.mode, ...fields } = title ?? {};
      const changed = mergeFields(before, { ...fields, ...(mode && { mode }) }, titleFields);
      if (changed === before && !isPlaced) return null;
      const design = { ...clip.design, title: changed };
      const words = wordsOf(changed);
      const isSaidAlike = words === wordsOf(before);
      const isNamed = keepsName || clip.firstTitle === undefined || isSaidAlike;
      // A longer title may reach a face that the first letters were clear of, and one that wasn't shown has no place yet.
      const { positionPreset, room } = clip.autoTitle ?? {};
      const isOther = !isSaidAlike || mode !== before.mode;
      const isSeenAnew = clip.autoTitle && isOther && !positionPreset && !room;
      const named = { ...clip, design, title: isNamed ? clip.title : words || clip.firstTitle! };
      return isSeenAnew ? { ...named, autoTitle: {} } : named;
    }),

  'set-auto-title': (project, { clipId, spot }) =>
    changeClip(project, clipId, (clip) => {
      if (spot?.foundIn && !lacksPlaces(clip, spot.foundIn)) return null;
      const autoTitle = clip.autoTitle && cleanTitleSpot(spot);
      return autoTitle && !same(autoTitle, clip.autoTitle) ? { ...clip, autoTitle } : null;
    }),

  'set-brand': (project, { clipId, brand }) =>
    changeClip(project, clipId, (clip) => {
      const { brand: before, ...design } = clip.design;
      const changed = cleanBrand(patched(before ?? {}, brand));
      if (!changed) return null;
      const isEmpty = Object.keys(changed).length === 0;
      return reapplyBuiltInTemplate(clip, {
        ...clip,
        design: isEmpty ? design : { ...design, brand: changed },
      });
    }),

  'set-background': (project, { clipId, background }) => setFields(project, clipId, { background }),
  'set-intro': (project, { clipId, videoPath }) =>
    setFields(project, clipId, { intro: videoPath ? { videoPath } : null }),
  'set-thumbnail': (project, { clipId, enabled, ...rest }) =>
    changeDesign(project, clipId, (design) => {
      const picture = 'imagePath' in rest ? { imagePath: rest.imagePath } : {};
      const thumbnail = patched(design.thumbnail ?? { enabled }, { enabled, ...picture });
      return mergeFields(design, { thumbnail }, designFields);
    }),
  'set-outro': (project, { clipId, outro }) =>
    changeDesign(project, clipId, (design) => {
      const before = design.outro ?? { enabled: false };
      const changed = cleanOutro(patched(before, outro));
      return changed && !same(changed, before) ? { ...design, outro: changed } : null;
    }),

  'toggle-emphasis': (project, { clipId, keywordId, text, color }) =>
    changeKeywords(project, clipId, (keywords) =>
      keywords.some(sameText(text))
        ? keywords.filter((keyword) => !sameText(text)(keyword))
        : withKeyword(keywords, { id: keywordId, text: String(text).trim(), color }),
    ),
  'color-title-text': (project, { clipId, keywordId, text, color }) =>
    changeKeywords(project, clipId, (keywords) =>
      withKeyword(keywords, { id: keywordId, text: String(text).trim(), color, applyTo: 'title' }),
    ),
  'set-emphasis': (project, { clipId, keywordId, ...fields }) =>
    changeKeywords(project, clipId, (keywords) => {
      const { id, ...changeable } = emphasisFields;
      return keywords.map((keyword) => {
        const kept = { color: fields.color ?? keyword.color, text: fields.text ?? keyword.text };
        return keyword.id === keywordId ? mergeFields(keyword, { ...fields, ...kept }, changeable) : keyword;
      });
    }),

  'add-layer': (project, { clipId, layer }) =>
    changeLayers(project, clipId, (layers) => {
      const clean = cleanLayer(layer);
      const fits = clean && layers.length < MAX_LAYERS && layers.every((other) => other.id !== clean.id);
      return fits ? [...layers, clean] : null;
    }),
  'settle-layer': (project, { clipId, layerId, inserted, patch, foundIn }) => {
    const clip = project.clips.find(({ id }) => id === clipId);
    const layer = clip?.design.layers?.find(({ id }) => id === layerId);
    const isUntouched = layer && same(placeOf(inserted), placeOf(layer));
    return isUntouched && (!foundIn || lacksPlaces(clip!, foundIn))
      ? designReducers['update-layer'](project, { type: 'update-layer', clipId, layerId, patch })
      : project;
  },

  'settle-narration': (project, { clipId, before, narration }) =>
    changeDesign(project, clipId, (design) =>
      same(design.narration, before) ? mergeFields(design, { narration }, designFields) : null,
    ),

  'update-layer': (project, { clipId, layerId, patch }) =>
    changeLayers(project, clipId, (layers) => {
      const place = layers.findIndex((layer) => layer.id === layerId);
      const layer = layers[place];
      const changed = layer && cleanLayer({ ...patched(layer, patch), id: layerId });
      return changed ? layers.with(place, changed) : null;
    }),
  'move-layer': (project, { clipId, layerId, toIndex }) =>
    changeLayers(project, clipId, (layers) =>
      moved(
        layers,
        layers.findIndex((layer) => layer.id === layerId),
        toIndex,
      ),
    ),
  'remove-layer': (project, { clipId, layerId }) =>
    changeLayers(project, clipId, (layers) => layers.filter((layer) => layer.id !== layerId)),
};
