import { PICTURE_WORDS } from '#editing/script/picture-words.ts';
import { termsOf } from '#editing/script/search-terms.ts';
import { normalizeText } from '#shared/stock.ts';
import type { StockAsset } from '#templates/stock/requests.ts';
import { playheadOutput } from '#ui/editor/layers/spread-layer.ts';
import { stageView } from '#ui/editor/layers/stage-view.ts';
import { latestProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { aiMake } from '#ui/features/ai-make/ai-store.ts';
import { AI_TEXTS } from '#ui/features/ai-make/ko-ai-make.ts';
import { makePicture } from '#ui/features/ai-make/make-runner.ts';
import { layerCommands } from '#ui/features/ai-make/placed-pictures.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import type { IntentRunner } from '#ui/places/steps.ts';
import { gatherBroll } from './gather-broll.ts';
import { BY_WORDS, FILL } from './ko-stock.ts';
import { stockStatus } from './stock-status.ts';

/** Translates the search to English if the dictionary knows the words, because the sources then find more. */
function queryOf(subject: string): string | null {
  const known = termsOf(subject).flatMap(({ label, query }) => (label === query ? [] : query));
  return normalizeText(PICTURE_WORDS.get(subject) ?? (known.join(' ') || subject));
}

/** Returns a photo, or an error message. */
async function findPhoto(subject: string): Promise<StockAsset | string> {
  const { sources } = stockStatus.get();
  if (sources.length === 0) return BY_WORDS.noStock(aiMake.get().wasOffered);
  const query = queryOf(subject);
  if (!query) return BY_WORDS.none(subject);
  const got = await gatherBroll(qxDesktop!.shorts.stock, [{ query }], sources, { kinds: ['photo'] });
  return got ? (got[0]?.asset ?? BY_WORDS.none(subject)) : FILL.failed;
}

/**
 * Handles requests such as 「고양이 사진 넣어줘」: adds the first stock photo at the playhead, or an AI picture if the user chose
 * that.
 */
export const addImage: IntentRunner<'image-add'> = async (
  { args: { subject, via } },
  { project, clip, layersLocked },
) => {
  const why = whyNoLayer({ ...editor.get(), clip, layersLocked });
  if (why) return { why };
  const latest = async () => (await latestProject(project.id))?.clips.find(({ id }) => id === clip.id);
  const before = await latest();
  const place = { at: playheadOutput(clip), view: stageView() };
  if (via !== 'ai') {
    const photo = await findPhoto(subject);
    if (typeof photo === 'string') return { why: photo };
    const commands = layerCommands(photo, place, clip, before, await latest());
    return { commands, line: BY_WORDS.done(subject) };
  }
  const ordered = { projectId: project.id, clip: before ?? clip, at: place.at };
  const made = await makePicture(subject, ordered);
  if ('why' in made) return made;
  const { picture, giveBack } = made;
  const commands = layerCommands(picture, place, clip, before, await latest());
  return { commands, giveBack, line: AI_TEXTS.madeFor(subject) };
};
