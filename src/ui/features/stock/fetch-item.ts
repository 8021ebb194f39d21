import { failed } from '#shared/answer.ts';
import { type StockItem, stockKeyOf } from '#shared/stock.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { applyAsset } from '#ui/features/library/asset-actions.ts';
import { noteAdded } from '#ui/features/library/library-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { fetchFailure, STOCK } from './ko-stock.ts';

/** The item being downloaded. `percent` is null while its size is unknown. */
export const fetching = createStore({ key: null as string | null, percent: null as number | null });

/** Downloads an item into the library, and adds it at the playhead if the user is still waiting for it. */
export async function fetchStockItem(item: StockItem): Promise<void> {
  const { stock } = qxDesktop!.shorts;
  const [key, running] = [stockKeyOf(item), fetching.get().key];
  if (running === key) return;
  const why = running ? fetchFailure('busy') : whyNoLayer(editor.get());
  if (why) return editor.say(why);

  const clipId = editor.get().clip?.id;
  const isAwaited = notePress();
  fetching.set({ key, percent: null });
  const unfollow = stock.onProgress(({ key: told, done, total }) => {
    if (told === key && total > 0) fetching.set({ percent: Math.floor((100 * done) / total) });
  });
  const answer = await stock
    .fetch({ kind: item.kind, source: item.source, id: item.id })
    .catch(() => failed('failed'));
  unfollow();
  fetching.set({ key: null });
  if (!answer.ok)
    return editor.say(fetchFailure(answer.reason), answer.reason === 'canceled' ? {} : { tone: 'fail' });

  void noteAdded({ added: [answer.asset], failed: [] });
  const { clip, tab, project } = editor.get();
  if (clip?.id !== clipId || tab !== 'stock') return editor.say(STOCK.shelved);
  await applyAsset(answer.asset, 'layer', isAwaited);
  if (editor.get().project !== project) editor.say(STOCK.added(answer.credit.text), { undo: true });
}
