/**
 * Pictures that were ordered for a moment of a clip. One whose answer was lost is laid in there when it arrives, even in
 * a later session. One that has lost its place is there for the same wish.
 */
import type { AiAsset } from '#ai/create/requests.ts';
import { elementsNow } from '#editing/merge/unchanged-since.ts';
import type { Box } from '#geometry/crop-framing.ts';
import type { JoinedSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { fnv1aKey } from '#shared/text-key.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { assetUseCommands, type Usable } from '#ui/features/library/asset-uses.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { userNow } from './ai-store.ts';
import { AI_TEXTS } from './ko-ai-make.ts';

export interface PicturePlace {
  projectId: string;
  /** As it was when the picture was ordered. */
  clip: Clip;
  at: JoinedSeconds;
}

/** What is known of a picture that a user has asked for: where it belongs, or that it lies in the library without a place. */
type PictureNote = (PicturePlace & { since: number }) | { picture: AiAsset };

const KEY = 'ordered-pictures';
/** The server forgets a picture after a day. */
const KEPT_MS = 24 * 60 * 60_000;

/** Only the cuts tell which scene was meant. */
const bare = ({ segments, design: { aspect, speed }, ...clip }: Clip): Clip => ({
  ...clip,
  segments: segments.map((cut) => ({ ...cut, captions: [] })),
  design: { aspect, speed },
});

/** What is noted of this wish. It stays that of the user who asked, whoever signs in meanwhile. */
export function pictureNote(prompt: string) {
  // What is asked for and by whom doesn't belong in the page's open storage.
  const key = fnv1aKey(JSON.stringify([userNow(), prompt]));
  const write = (note: PictureNote | null) => keepAnswer(KEY, key, note);
  const read = () => readAnswers<PictureNote | null>(KEY)[key];
  return {
    order: (place: PicturePlace) => write({ ...place, clip: bare(place.clip), since: Date.now() }),
    /** The picture has come, and has found no place. */
    keep: (picture: AiAsset) => write({ picture }),
    forget: () => write(null),

    /** Returns where the picture belongs that has just come, once. */
    takePlace(): PicturePlace | null {
      const known = read();
      if (!known || 'picture' in known || Date.now() - known.since > KEPT_MS) return null;
      write(null);
      return known;
    },

    /** Returns the picture without a place, once, if it still lies in the library. */
    async takePicture(): Promise<AiAsset | null> {
      const known = read();
      if (!known || !('picture' in known)) return null;
      write(null);
      const items = await qxDesktop!.shorts.assets.listAll().catch(() => null);
      const isThere = !items || items.some(({ path, hidden }) => path === known.picture.path && !hidden);
      return isThere ? known.picture : null;
    },
  };
}

const cutsOf = ({ segments }: Clip) => segments.map(({ captions: _, ...cut }) => cut);

/**
 * Lays a picture into a clip that may have been cut while the picture was made. It then goes to the scene for which it
 * was asked, or stays inside of the film if that scene is gone.
 */
export function layerCommands(
  picture: Usable,
  place: { at: JoinedSeconds; view?: Box },
  clip: Clip,
  before?: Clip,
  now?: Clip,
): EditCommand[] {
  const layIn = (into: Clip) => assetUseCommands('layer', picture, { clip: into, ...place });
  if (!before || !now || same(cutsOf(before), cutsOf(now))) return layIn(clip);
  const moved = layIn(before).flatMap((command) =>
    command.type === 'add-layer'
      ? elementsNow([command.layer], before, now).map((layer) => ({ ...command, layer }))
      : [],
  );
  return moved.length > 0 ? moved : layIn(now);
}

/** Lays a picture in that has arrived by itself, if it was ordered for a clip. */
export async function putOrdered(prompt: string, picture: AiAsset): Promise<void> {
  const note = pictureNote(prompt);
  const place = note.takePlace();
  if (!place) return;
  const { projectId, clip: before, at } = place;
  const isOpen = () => editor.get().project.id === projectId;
  const placed = await changeProject(projectId, ({ clips }) => {
    const clip = clips.find(({ id }) => id === before.id);
    const { layersLocked } = editor.get();
    if (!clip || whyNoLayer({ ...editor.get(), clip, layersLocked: isOpen() && layersLocked })) return null;
    return layerCommands(picture, { at }, clip, before, clip);
  });
  if (placed === 'unfit' || placed === 'gone') note.keep(picture);
  if (placed === 'placed' && isOpen()) editor.say(AI_TEXTS.madeFor(prompt));
}
