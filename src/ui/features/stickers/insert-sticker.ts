import type { AnimatedMeta } from '#shared/project/layers/animated-picture.ts';
import type { ImageLayer } from '#shared/project/project-types.ts';
import { aspectOf, layerHomeBox } from '#ui/editor/layers/layer-actions.ts';
import { intoView, stageView } from '#ui/editor/layers/stage-view.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { insertLayer } from '#ui/features/elements/insert-layers.ts';
import { errorText } from '#ui/kit/words/ko-reasons.ts';
import { stickerFailure } from './ko-stickers.ts';
import type { Cell } from './sticker-sections.ts';

/** A sticker flatter than this would be unreadable at an emoji's width. */
const FLAT_RATIO = 0.6;
const FLAT_WIDENING = 1.8;

function insertPicture(path: string, ratio: number, isAwaited = notePress(), animated?: AnimatedMeta): void {
  insertLayer(
    (base, clip) => {
      const layer: ImageLayer = {
        ...base,
        kind: 'image',
        path,
        x: 0,
        y: 0,
        w: 0,
        ...(animated && { animated }),
      };
      const home = { ...layer, ...layerHomeBox(layer, aspectOf(clip)) };
      const w = ratio < FLAT_RATIO ? home.w * FLAT_WIDENING : home.w;
      return intoView({ ...home, w, x: (1 - w) / 2 }, aspectOf(clip), stageView(), ratio);
    },
    { ratio },
    isAwaited,
  );
}

/**
 * Adds a sticker at the playhead, or explains why not. `ratio` is its height divided by its width. `isWanted` is called
 * after its picture has loaded, which may take a while.
 */
export async function insertSticker(
  { source }: Cell,
  { tone, ratio, isWanted }: { tone: number; ratio: number; isWanted(): boolean },
): Promise<void> {
  if ('path' in source) return insertPicture(source.path, ratio);
  const clipId = editor.get().clip?.id;
  const isAwaited = notePress();
  try {
    const answer = await qxDesktop!.shorts.stickers.emoji({ ...source, tone });
    if (!isWanted() || editor.get().clip?.id !== clipId) return;
    if (answer.ok) insertPicture(answer.path, 1, isAwaited, answer.animated);
    else editor.say(stickerFailure(answer.reason), { tone: 'fail' });
  } catch (error) {
    editor.say(errorText(error) ?? stickerFailure('unwritable'), { tone: 'fail' });
  }
}
