import { useEffect, useState } from 'react';
import { isPadLayout } from '#geometry/render-geometry.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { PICTURE_DIM } from '#shared/project/editor-limits.ts';
import { designCommand, useDesign } from '#ui/editor/looks/edit-look.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import styles from './frame.module.css';
import { BACKGROUND_PICTURE_NAMES, BACKGROUND_TEXTS } from './ko-frame.ts';

interface Tile {
  path: string;
  url: string;
  name: string;
  /** Dims a background picture, in percent. The built-in ones need none. */
  dim: number;
}

/** One row of tiles. Older pictures are in the library's tab. */
const OWN_TILES = 8;

async function readTiles(): Promise<Tile[]> {
  const { backgrounds, assets } = qxDesktop!.shorts;
  const [builtIn, own] = await Promise.all([backgrounds.list(), assets.list({ kind: 'backgrounds' })]);
  return [
    ...builtIn.backgrounds.map(({ id, label, path, url, smallUrl }) => ({
      path,
      url: smallUrl ?? url,
      name: label ?? BACKGROUND_PICTURE_NAMES[id] ?? id,
      dim: 0,
    })),
    ...own
      .filter(({ hidden }) => !hidden)
      .sort((one, other) => other.modifiedMs - one.modifiedMs)
      .slice(0, OWN_TILES)
      .map(({ path, url = '' }) => ({ path, url, name: BACKGROUND_TEXTS.own, dim: PICTURE_DIM })),
  ];
}

/** Whether any cut leaves space around the video. */
export const useHasRoom = () =>
  useEditor(({ clip }) => [clip!.design, ...clip!.segments].some(({ layout }) => isPadLayout(layout)));

export function BackgroundTiles() {
  const { background } = useDesign();
  const hasRoom = useHasRoom();
  const chosen = hasRoom && background?.kind === 'image' ? background.path : null;
  const [tiles, setTiles] = useState<Tile[]>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a picture that was just chosen may be a new one
  useEffect(() => {
    readTiles().then(setTiles, () => {});
  }, [chosen]);

  function pick({ path, dim }: Tile): void {
    if (path === chosen) return;
    editor.dispatchAll([
      // In other layouts the video covers the whole frame, so no background would be visible.
      ...(hasRoom ? [] : [designCommand({ layout: 'original-fit' })]),
      { type: 'set-background', clipId: editor.get().clip!.id, background: { kind: 'image', path, dim } },
    ]);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine
    <div className={styles.tiles} role="group" aria-label={BACKGROUND_TEXTS.pictures}>
      {tiles.map((tile) => (
        <button
          key={tile.path}
          type="button"
          title={tile.name}
          aria-label={tile.name}
          aria-pressed={tile.path === chosen}
          onClick={() => pick(tile)}
        >
          <img src={mediaSrc(tile.url)} alt="" loading="lazy" decoding="async" draggable={false} />
        </button>
      ))}
    </div>
  );
}
