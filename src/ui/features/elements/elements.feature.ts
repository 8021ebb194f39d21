import { CaptionsOff, MessageCircle, Shapes } from 'lucide-react';
import { LAYER_FACES } from '#ui/editor/layers/layer-faces.ts';
import type { Feature } from '#ui/places/feature.ts';
import { RENDER_ORDER } from '#ui/places/steps.ts';

const inserts = () => import('./insert-layers.ts');
const effects = () => import('./settings/effect-views.tsx');
const comments = () => import('./comments/comment-views.tsx');
const settings = () => import('./settings/kind-settings.tsx');

export const feature: Feature = {
  tabs: [
    {
      id: 'layer',
      order: 550,
      name: '요소',
      icon: Shapes,
      aliases: ['레이어', 'layer'],
      alsoFor: ['text', 'effect'],
      onFound: async (word) => (await import('./panel-view.ts')).showFoundElement(word),
      onAgain: async () => (await import('./panel-view.ts')).showElementList(),
      view: async () => (await import('./elements-panel.tsx')).ElementsPanel,
    },
  ],
  editRules: [
    { id: 'covers', order: 100, load: async () => (await import('./follow-covers.ts')).coversAfter },
  ],
  renderSteps: [
    {
      id: 'covers',
      order: RENDER_ORDER.source,
      pictureOnly: true,
      load: async () => (await import('./follow-covers.ts')).notePlaces,
    },
  ],
  overlays: [
    { id: 'stage-facts', order: 0, view: async () => (await import('./stage-facts.ts')).StageFacts },
    { id: 'older-mosaics', order: 0, view: async () => (await import('./older-mosaics.ts')).OlderMosaics },
  ],
  elements: [
    {
      id: 'text',
      order: 100,
      ...LAYER_FACES.text,
      aliases: ['글자 넣기', '텍스트'],
      picker: async () => (await import('./text/text-picker.tsx')).TextPicker,
    },
    {
      id: 'effect',
      order: 200,
      ...LAYER_FACES.effect,
      picker: async () => (await effects()).NewEffectPicker,
    },
    {
      id: 'rank',
      order: 300,
      ...LAYER_FACES.rank,
      add: async () => (await inserts()).insertRankBoard(),
    },
    {
      id: 'comment',
      order: 400,
      name: '댓글',
      icon: MessageCircle,
      picker: async () => (await comments()).CommentPicker,
    },
    {
      id: 'blur',
      order: 500,
      ...LAYER_FACES.blur,
      aliases: ['블러'],
      add: async () => (await inserts()).insertMosaic(),
    },
    {
      id: 'cover',
      order: 600,
      name: '자막 가림',
      help: '원본 영상에 박힌 자막을 흐리게 가려요',
      icon: CaptionsOff,
      add: async () => (await import('./cover-subtitles.ts')).coverBurnedSubtitles(),
    },
  ],
  layerSettings: [
    {
      id: 'text',
      order: 100,
      kind: 'text',
      view: async () => (await import('./text/text-settings.tsx')).TextSettings,
    },
    { id: 'effect', order: 100, kind: 'effect', view: async () => (await effects()).EffectSettings },
    { id: 'image', order: 100, kind: 'image', view: async () => (await settings()).ImageSettings },
    { id: 'video', order: 100, kind: 'video', view: async () => (await settings()).VideoSettings },
    { id: 'blur', order: 100, kind: 'blur', view: async () => (await settings()).MosaicSettings },
    { id: 'rank', order: 100, kind: 'rank', view: async () => (await settings()).RankSettings },
    { id: 'comment', order: 200, kind: 'motion', view: async () => (await comments()).CommentSettings },
  ],
};
