import { Pause, Play, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import type { AssetItem } from '#media/library/types.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clockText } from '#shared/time-text.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { fontFamilyOf, useFontFaces } from '#ui/features/fonts/font-faces.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { HoverVideo } from '#ui/kit/films/hover-video.tsx';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { applyAsset, removeAsset, whyBlocked } from './asset-actions.ts';
import { type AssetUse, isUsedAs, usesOf } from './asset-uses.ts';
import { KIND_NAMES, SHELF_TEXTS, USE_NAMES } from './ko-library.ts';
import styles from './library.module.css';
import type { useUserTrackPreview } from './user-track-preview.ts';

/** Seconds into a video for its still, because the first frame is often black. */
const STILL_SECONDS = 0.3;

export function assetName({ kind, label, family, animated }: AssetItem): string {
  if (kind === 'fonts') return family ?? SHELF_TEXTS.brokenFont;
  return label ?? (animated ? SHELF_TEXTS.moving : KIND_NAMES[kind]);
}

export function assetFacts({ width, height, durationSeconds, sizeBytes, hangul }: AssetItem): string {
  const length = durationSeconds && clockText(Math.max(1, durationSeconds));
  const facts = [
    length,
    width && `${width}×${height}`,
    sizeText(sizeBytes),
    hangul === false && SHELF_TEXTS.noHangul,
  ];
  return facts.filter(Boolean).join(' · ');
}

function FontThumb({ file }: { file: string }) {
  const isLoaded = useFontFaces(file).has(file);
  return (
    <span className={styles.thumb} style={{ fontFamily: isLoaded ? fontFamilyOf(file) : undefined }}>
      가
    </span>
  );
}

export function AssetThumb({ item }: { item: Pick<AssetItem, 'kind' | 'path'> & { file?: string } }) {
  const { kind, path, file = '' } = item;
  const url = createMediaProtocolUrl(path);
  if (kind === 'music') return <span className={styles.thumb}>♪</span>;
  if (kind === 'fonts') return <FontThumb file={file} />;
  return (
    <span className={styles.thumb} data-picture>
      {kind === 'videos' ? (
        <HoverVideo src={url} at={STILL_SECONDS} />
      ) : (
        <img src={mediaSrc(url)} alt="" loading="lazy" decoding="async" draggable={false} />
      )}
    </span>
  );
}

interface RowProps {
  thumb: ReactNode;
  name: string;
  facts: string;
  marks?: ReactNode;
  tools?: ReactNode;
  children: ReactNode;
}

export function ShelfRow({ thumb, name, facts, marks, tools, children }: RowProps) {
  return (
    <li className={styles.row} aria-label={name}>
      {thumb}
      <div className={styles.words}>
        <span>
          <strong title={name}>{name}</strong>
          {marks}
        </span>
        <small className="figures">{facts}</small>
      </div>
      <div className={styles.tools}>{tools}</div>
      <div className={styles.uses}>{children}</div>
    </li>
  );
}

function UseButton({ item, use }: { item: AssetItem; use: AssetUse }) {
  // A blocked button can still be pressed, and then shows the reason.
  const why = useEditor((state) => whyBlocked(use, state));
  const isOn = useEditor(({ clip }) => clip !== null && isUsedAs(use, item, clip));
  return (
    <Button
      title={why ?? undefined}
      data-blocked={why ? true : undefined}
      pressed={use === 'layer' ? undefined : isOn}
      onClick={() => applyAsset(item, use)}
    >
      {USE_NAMES[use]}
    </Button>
  );
}

function RemoveButton({ item }: { item: AssetItem }) {
  const [armed, arm] = useArmed('[data-armed]');
  // Both states use the same button, so that it keeps the focus.
  return (
    <Button
      kind={armed ? 'danger' : 'quiet'}
      icon={!armed && <Trash2 size={15} />}
      aria-label={armed ? undefined : SHELF_TEXTS.remove(assetName(item))}
      title={SHELF_TEXTS.remove(assetName(item))}
      data-armed={armed ?? undefined}
      onClick={() => (armed ? removeAsset(item) : arm(item.path))}
      onBlur={() => arm(null)}
    >
      {armed && SHELF_TEXTS.armed}
    </Button>
  );
}

interface AssetRowProps {
  item: AssetItem;
  preview: ReturnType<typeof useUserTrackPreview>;
  marks?: ReactNode;
  /** The projects that use the file. It can't be deleted then. */
  from?: string;
}

export function AssetRow({ item, preview, marks, from }: AssetRowProps) {
  const isPlaying = preview.isPlaying(item.file);
  const tools = (
    <>
      {item.kind === 'music' && (
        <IconButton
          icon={isPlaying ? <Pause size={15} /> : <Play size={15} />}
          label={isPlaying ? SHELF_TEXTS.stop : SHELF_TEXTS.listen}
          onClick={() => preview.play(item.file)}
        />
      )}
      {!from && <RemoveButton item={item} />}
    </>
  );
  return (
    <ShelfRow
      thumb={<AssetThumb item={item} />}
      name={assetName(item)}
      facts={from ?? assetFacts(item)}
      marks={marks}
      tools={tools}
    >
      {usesOf(item).map((use) => (
        <UseButton key={use} item={item} use={use} />
      ))}
    </ShelfRow>
  );
}
