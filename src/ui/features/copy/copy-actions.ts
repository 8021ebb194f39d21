// Requests of the AI text buttons, and how their results are inserted into the open clip.
import { joinedLines, sourceLines } from '#editing/copy/copy-requests.ts';
import {
  copyTextLayer,
  readHook,
  readTextLayers,
  readThumbnails,
  readTitles,
  type TitleProposal,
} from '#editing/copy/copy-results.ts';
import { onScenesOf } from '#editing/layers/follow-cuts.ts';
import { scriptOf } from '#editing/music/music-choice.ts';
import { type CopyRequest, MAX_COPY_TITLE } from '#shared/copy-types.ts';
import { type Clip, MAX_LAYERS, newId, type TextLayer } from '#shared/project/project-types.ts';
import { layersOf, spanAt } from '#ui/editor/layers/layer-actions.ts';
import { setTitle } from '#ui/editor/looks/edit-look.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { showEntered, whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { askCopy, type Written } from './ask-copy.ts';
import { COPY_TEXTS } from './ko-copy.ts';

const HOOK_SECONDS = 3;

const some = <Item>(list: Item[]) => (list.length > 0 ? list : null);
const titleOf = ({ title }: Clip) => title.slice(0, MAX_COPY_TITLE);

export const suggestTitles = (clip: Clip, wish: Pick<CopyRequest, 'titleConcept' | 'instruction'>) =>
  askCopy(clip, { kind: 'titles', title: titleOf(clip), ...wish }, (result) => some(readTitles(result)));

export const suggestHook = (clip: Clip, instruction: string) =>
  askCopy(clip, { kind: 'hook', title: titleOf(clip), instruction }, (result) => readHook(result) || null);

export const suggestThumbnailTexts = (clip: Clip) =>
  askCopy(clip, { kind: 'thumbnails', lines: sourceLines(clip) }, (result) =>
    some(readThumbnails(result, clip)),
  );

export function takeTitle({ line1, line2 }: TitleProposal): void {
  const mode = editor.get().clip?.design.title?.mode === 'intro' ? 'intro' : 'fixed';
  setTitle({ mode, line1, line2: line2 || null, line3: null });
}

function addLayers(clip: Clip, layers: readonly TextLayer[], note: string): void {
  if (!editor.dispatchAll(layers.map((layer) => ({ type: 'add-layer', clipId: clip.id, layer })))) return;
  showEntered(layers[0]!);
  editor.say(note, { undo: true });
}

export function putHook(clip: Clip, text: string): void {
  const layer = copyTextLayer(clip, { id: newId(), text, ...spanAt(clip, 0, HOOK_SECONDS) }, 'hook');
  addLayers(clip, [layer], COPY_TEXTS.hookPut);
}

/**
 * Texts for which a clip had no room, with the clip as it was then, by clip and wish. They are paid for, so the next press
 * inserts them.
 */
const withoutRoom = new Map<string, { asked: Clip; texts: readonly TextLayer[] }>();

/** Inserts the texts as one undo step, wherever the user is by then. Returns how many were inserted. */
export async function writeTexts(
  now: Clip,
  wish: Pick<CopyRequest, 'tone' | 'frequency' | 'instruction'>,
): Promise<Written<number>> {
  const { id: projectId } = editor.get().project;
  const isAwaited = notePress();
  const key = JSON.stringify([now.id, wish]);
  const kept = withoutRoom.get(key);
  withoutRoom.delete(key);
  const { asked, texts: known } = kept ?? { asked: now };
  const { layers: before = [] } = asked.design;
  const written = known
    ? { value: known }
    : await askCopy(
        asked,
        { kind: 'texts', lines: joinedLines(asked), ...wish },
        (result, newTextId) => some(readTextLayers(result, asked, newTextId)),
        (texts) => texts.some((text) => before.some(({ id }) => id === text.id)),
      );
  if ('failure' in written) return written;
  let layers: TextLayer[] = [];
  let left: TextLayer[] = [];
  await changeProject(projectId, (project) => {
    const clip = project.clips.find(({ id }) => id === asked.id);
    if (!clip) return null;
    const [lines, script] = [joinedLines(asked), scriptOf(clip)];
    // Over a line that was corrected meanwhile, a text may tell the old price.
    const isStillSaid = ({ from }: TextLayer) =>
      script.includes(lines.findLast(({ at }) => at <= from)?.text ?? '');
    const texts = onScenesOf(clip, asked, written.value.filter(isStillSaid));
    const room = MAX_LAYERS - layersOf(clip).length;
    [layers, left] = [texts.slice(0, room), texts.slice(room)];
    if (left.length > 0) withoutRoom.set(key, { asked: clip, texts: left });
    return layers.map((layer) => ({ type: 'add-layer', clipId: clip.id, layer }));
  });
  const { clip } = editor.get();
  const isOpen = clip?.id === asked.id;
  const [first] = layers;
  if (!first) {
    if ('giveBack' in written) written.giveBack?.();
    return { failure: (isOpen && whyNoLayer(editor.get())) || COPY_TEXTS.noPlace };
  }
  const note =
    left.length > 0 ? COPY_TEXTS.textsPartly(layers.length, left.length) : COPY_TEXTS.textsPut(layers.length);
  if (isOpen) {
    if (isAwaited()) showEntered(first);
    editor.say(note, { undo: true });
  }
  return { value: layers.length };
}
