import { PICTURE_WORDS } from '#editing/script/picture-words.ts';
import { termsOf } from '#editing/script/search-terms.ts';
import { normalizeText } from '#shared/stock.ts';
import type { StockAsset } from '#templates/stock/requests.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { playheadOutput } from '#ui/editor/spread-layer.ts';
import { stageView } from '#ui/editor/stage-view.ts';
import { makePicture } from '#ui/features/ai-make/make-runner.ts';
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

/** Or the sentence that tells why there is none. */
async function findPhoto(subject: string): Promise<StockAsset | string> {
  const { sources } = stockStatus.get();
  if (sources.length === 0) return BY_WORDS.noStock;
  const query = queryOf(subject);
  if (!query) return BY_WORDS.none(subject);
  const answer = await gatherBroll(qxDesktop!.shorts.stock, [{ query }], sources, { kinds: ['photo'] });
  return answer.ok ? (answer.got[0]?.asset ?? BY_WORDS.none(subject)) : FILL.failed;
}

/** 「고양이 사진 넣어줘」: the first stock photo becomes a layer at the playhead; an AI's picture only when the user chose it. */
export const addImage: IntentRunner<'image-add'> = async (
  { args: { subject, via } },
  { project, clip, layersLocked },
) => {
  const why = whyNoLayer({ ...editor.get(), clip, layersLocked });
  if (why) return { why };
  const at = playheadOutput(clip);
  const picture = await (via === 'ai' ? makePicture(subject, project.id) : findPhoto(subject));
  if (typeof picture === 'string') return { why: picture };
  return {
    commands: assetUseCommands('layer', picture, { clip, at, view: stageView() }),
    line: (via === 'ai' ? BY_WORDS.made : BY_WORDS.done)(subject),
  };
};
