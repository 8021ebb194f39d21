import { PICTURE_WORDS } from '#editing/script/picture-words.ts';
import { termsOf } from '#editing/script/search-terms.ts';
import { normalizeText } from '#shared/stock.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { playheadOutput } from '#ui/editor/spread-layer.ts';
import { stageView } from '#ui/editor/stage-view.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { assetUseCommands } from '#ui/features/library/asset-uses.ts';
import type { IntentRunner } from '#ui/places/steps.ts';
import { gatherBroll } from './gather-broll.ts';
import { BY_WORDS, FILL } from './ko-stock.ts';
import { stockStatus } from './stock-status.ts';

/** In English where the word list knows the words: the sources find more with it. */
function queryOf(subject: string): string | null {
  const known = termsOf(subject).flatMap(({ label, query }) => (label === query ? [] : query));
  return normalizeText(PICTURE_WORDS.get(subject) ?? (known.join(' ') || subject));
}

/** 「고양이 사진 넣어줘」: the first stock photo becomes a layer at the playhead. */
export const addImage: IntentRunner<'image-add'> = async (
  { args: { subject, via } },
  { clip, layersLocked },
) => {
  const why = via === 'ai' ? BY_WORDS.noAi : whyNoLayer({ ...editor.get(), clip, layersLocked });
  const query = queryOf(subject);
  if (why || !query) return { why: why ?? BY_WORDS.none(subject) };
  const at = playheadOutput(clip);
  const answer = await gatherBroll(qxDesktop!.shorts.stock, [{ query }], stockStatus.get().sources, {
    kinds: ['photo'],
  });
  if (!answer.ok) return { why: FILL.failed };
  const [first] = answer.got;
  if (!first) return { why: BY_WORDS.none(subject) };
  return {
    commands: assetUseCommands('layer', first.asset, { clip, at, view: stageView() }),
    line: BY_WORDS.done(subject),
  };
};
