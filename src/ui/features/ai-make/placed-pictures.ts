/**
 * Pictures that were ordered for a moment of a clip. One whose answer was lost is laid in there when it arrives, even in
 * a later session.
 */
import type { AiAsset } from '#ai/create/requests.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { keepUnused } from '#ui/editor/project/unused-answers.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { assetUseCommands } from '#ui/features/library/asset-uses.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { userNow } from './ai-store.ts';
import { AI_TEXTS } from './ko-ai-make.ts';

export interface PicturePlace {
  projectId: string;
  clipId: string;
  at: JoinedSeconds;
}

export type MadePicture = { ok: true; picture: AiAsset } | { ok: false; why: string };
/** Names a picture that has found no place, for the next wish like it. */
export const pictureWish = (prompt: string) => ['picture', prompt];

const KEY = 'ordered-pictures';
/** The server forgets a picture after a day. */
const KEPT_MS = 24 * 60 * 60_000;
/** What is asked for and by whom doesn't belong in the page's open storage. */
const keyOf = (prompt: string) => fnv1aKey(JSON.stringify([userNow(), prompt]));

export const noteOrdered = (prompt: string, place: PicturePlace | null) =>
  keepAnswer(KEY, keyOf(prompt), place && { ...place, since: Date.now() });

/** Lays a picture in that has arrived by itself, if it was ordered for a clip. */
export async function putOrdered(prompt: string, picture: AiAsset): Promise<void> {
  const place = readAnswers<(PicturePlace & { since: number }) | null>(KEY)[keyOf(prompt)];
  if (!place || Date.now() - place.since > KEPT_MS) return;
  noteOrdered(prompt, null);
  const { projectId, clipId, at } = place;
  const isOpen = () => editor.get().project.id === projectId;
  const placed = await changeProject(projectId, ({ clips }) => {
    const clip = clips.find(({ id }) => id === clipId);
    const { layersLocked } = editor.get();
    if (!clip || whyNoLayer({ ...editor.get(), clip, layersLocked: isOpen() && layersLocked })) return null;
    return assetUseCommands('layer', picture, { clip, at });
  });
  if (placed === 'unfit') keepUnused(pictureWish(prompt), { ok: true, picture } satisfies MadePicture);
  if (placed === 'placed' && isOpen()) editor.say(AI_TEXTS.madeFor(prompt));
}
