import type { Control } from '#ui/places/feature.ts';
import { CAPTION_BLOCK_TEXTS, NO_CAPTION_SPOT, STAGE_TEXTS } from './ko-stage.ts';
import { captionAddSpot } from './texts/caption-spot.ts';

export const CAPTION_CONTROL: Control = {
  id: 'addCaption',
  order: 336,
  name: STAGE_TEXTS.addCaption,
  group: 'edit',
  aliases: ['캡션', '글자', '대사', 'caption'],
  keys: ['T'],
  tellsWhy: true,
  why({ clip, playhead, cutId, playing }) {
    if (playing) return NO_CAPTION_SPOT.playing;
    const spot = captionAddSpot(clip, playhead, cutId);
    if (spot) return spot.block && CAPTION_BLOCK_TEXTS[spot.block];
    return clip?.design.captionStyle === 'none' ? NO_CAPTION_SPOT.off : NO_CAPTION_SPOT.taken;
  },
};
