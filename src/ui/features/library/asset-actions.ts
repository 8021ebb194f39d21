import { isPadLayout } from '#geometry/aspects.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { needlesOf, pathFinder, userTrackId } from '#media/library/path-finder.ts';
import type { AssetItem, AssetKind } from '#media/library/types.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { aspectOf } from '#ui/editor/layers/layer-actions.ts';
import { stageView } from '#ui/editor/layers/stage-view.ts';
import { type EditorState, editor } from '#ui/editor/project/editor-store.ts';
import { keptHistories } from '#ui/editor/project/kept-histories.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { awaitFaces } from '#ui/features/elements/await-faces.ts';
import { besideOthers } from '#ui/features/elements/beside-others.ts';
import { newLayerStart, openAdded, whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { ELEMENT_TEXTS } from '#ui/features/elements/ko-elements.ts';
import { fontResetCommands } from '#ui/features/fonts/font-use.ts';
import { addEffect } from '#ui/features/sound/effect-cues.ts';
import { type AssetUse, assetUseCommands, ratioOf, type Usable } from './asset-uses.ts';
import {
  hiddenText,
  libraryAddNotice,
  notAddedText,
  SHELF_TEXTS,
  takenPart,
  USE_DONE,
  USE_TEXTS,
} from './ko-library.ts';
import { library, noteAdded, noteChanged, reloadLibrary } from './library-store.ts';

/**
 * A picture counts as a thin strip when it is this much taller than the frame's shape and has at least this ratio of
 * height to width.
 */
const THIN = { overFrame: 1.5, ratio: 2.5 };

const assets = () => qxDesktop!.shorts.assets;
const fail = (text: string) => editor.say(text, { tone: 'fail' });
const openClipId = () => editor.get().clip?.id;

function isThinStrip(item: Usable, clip: Clip): boolean {
  const { width, height } = geometryFor(aspectOf(clip)).renderSize;
  const least = Math.max(THIN.ratio, (THIN.overFrame * height) / width);
  return item.kind !== 'videos' && (ratioOf(item) ?? 0) > least;
}

/** The export accepts only logos from the logo folder, so other pictures are copied there. */
async function asLogo(item: Usable): Promise<Usable | null> {
  if (item.kind === 'brand-mark') return item;
  const copy = await assets()
    .copy({ kind: item.kind, file: item.file, to: 'brand-mark' })
    .catch(() => null);
  void reloadLibrary();
  return copy?.ok ? { ...copy, kind: 'brand-mark' } : null;
}

/** Returns why the open clip can't use a file in this way; null when it can. */
export function whyBlocked(use: AssetUse, state: EditorState): string | null {
  if (use === 'layer') return whyNoLayer(state);
  if (use !== 'background' || !state.clip) return null;
  const { design, segments } = state.clip;
  return [design, ...segments].some(({ layout }) => isPadLayout(layout)) ? null : USE_TEXTS.noRoom;
}

export async function applyAsset(picked: Usable, use: AssetUse, isAwaited = notePress()): Promise<void> {
  const why = whyBlocked(use, editor.get());
  if (why) return editor.say(why);
  if (use === 'sfx') {
    if (addEffect(userTrackId(picked.file))) editor.say(USE_DONE.sfx);
    return;
  }
  const clipId = openClipId();
  const item = use === 'logo' ? await asLogo(picked) : picked;
  if (!item) return fail(USE_TEXTS.logoFailed);
  const { clip } = editor.get();
  if (!clip || clip.id !== clipId) return;

  const wanted = assetUseCommands(use, item, { clip, at: newLayerStart(clip), view: stageView() });
  const commands = wanted.map((command) =>
    command.type === 'add-layer'
      ? { ...command, layer: besideOthers(command.layer, clip, { ratio: ratioOf(item) }) }
      : command,
  );
  if (commands.length === 0) return editor.say(USE_TEXTS.onlyLayer);
  const undo = editor.dispatchAll(commands);
  if (use !== 'layer') return editor.say(undo ? USE_DONE[use] : USE_TEXTS.already, { undo });
  if (commands[0]?.type !== 'add-layer' || !undo) return;
  awaitFaces(commands[0].layer, clip);
  openAdded(commands[0].layer, isAwaited);
  if (isThinStrip(item, clip))
    editor.say(item.animated ? USE_TEXTS.thin : USE_TEXTS.thinStill(ELEMENT_TEXTS.strip));
}

/** Lets the user choose a file, adds it to the library, and uses it in the clip that was open at the start. */
export async function pickAsset(kind: AssetKind, use: AssetUse): Promise<void> {
  const clipId = openClipId();
  const isAwaited = notePress();
  const answer = await assets()
    .add({ kind })
    .catch(() => ({ canceled: false, ok: false, reason: 'failed' }) as const);
  if (answer.canceled) return;
  if (!answer.ok) return fail(notAddedText(answer.reason));
  void reloadLibrary();
  if (openClipId() !== clipId) return;
  await applyAsset({ ...answer, kind }, use, isAwaited);
  const part = use === 'layer' && takenPart([answer]);
  if (part) editor.say(USE_TEXTS.part(part));
}

export const pickBrandLogo = () => pickAsset('brand-mark', 'logo');

export async function addAnyFiles(): Promise<void> {
  const answer = await assets()
    .addAny()
    .catch(() => null);
  if (!answer) return fail(notAddedText('failed'));
  if (answer.canceled) return;
  await noteAdded(answer);
  const notice = libraryAddNotice(answer);
  if (notice) editor.say(notice, answer.failed.length > 0 ? { tone: 'fail' } : {});
}

/** Returns the paths of the library items that the projects use. Fonts are matched by family. */
export function findUsedKeys(projects: readonly Project[], items: readonly AssetItem[]): Set<string> {
  const namesOf = (item: AssetItem) => (item.kind === 'fonts' ? [] : needlesOf(item));
  const designs = projects.flatMap(({ clips }) => clips.map(({ design }) => design));
  const found = pathFinder(items.flatMap(namesOf))(designs);
  const isUsed = (item: AssetItem) =>
    item.kind === 'fonts'
      ? projects.some(({ clips }) => fontResetCommands(clips, item.family).length > 0)
      : namesOf(item).some((name) => found.has(name));
  return new Set(items.filter(isUsed).map(({ path }) => path));
}

/** Undo and redo may restore a use that isn't saved on the disk, also in a project that is closed now. */
const userOf = (item: AssetItem) =>
  [editor.get().history, ...keptHistories()].find(
    ({ past, present, future }) => findUsedKeys([...past, present, ...future], [item]).size > 0,
  )?.present.id;

export async function removeAsset(item: AssetItem): Promise<void> {
  const { kind, file, path } = item;
  const { project } = editor.get();
  const inUseBy = userOf(item);
  const others = (paths: readonly string[]) => paths.filter((each) => each !== path);
  library.set({ leaving: [...library.get().leaving, path], fresh: others(library.get().fresh) });
  const answer = await assets()
    .remove({ kind, file, inUseBy })
    .catch(() => null);

  const isStillOpen = editor.get().project.id === project.id;
  const resets = answer?.ok && isStillOpen ? fontResetCommands(editor.get().project.clips, item.family) : [];
  if (!answer?.ok) fail(SHELF_TEXTS.unremoved);
  else if (editor.dispatchAll(resets, `asset-font-reset:${Date.now()}`)) editor.say(SHELF_TEXTS.fontReset);
  else editor.say('hidden' in answer ? hiddenText(answer.usedIn) : SHELF_TEXTS.removed);
  await noteChanged([kind]);
  library.set({ leaving: others(library.get().leaving) });
}
