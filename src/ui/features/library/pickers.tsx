import { FolderOpen } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { type AssetKind, isImageKind } from '#media/library/types.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { openClipId, useDesign } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { Slot } from '#ui/places/placed.tsx';
import { applyAsset, pickAsset, pickBrandLogo } from './asset-actions.ts';
import { AssetThumb, assetFacts, assetName } from './asset-row.tsx';
import { BusyButton } from './busy-button.tsx';
import { KIND_NAMES, PICK_TEXTS } from './ko-library.ts';
import styles from './library.module.css';
import { useLibrary } from './library-store.ts';
import { Paged } from './paged.tsx';

function LayerPicker({ kind }: { kind: 'layers' | 'videos' }) {
  const items = useLibrary()?.filter(
    (item) => !item.hidden && (kind === 'videos' ? item.kind === kind : isImageKind(item.kind)),
  );
  // A picture that is also a logo has two entries.
  const distinct = [...new Map(items?.map((item) => [item.file, item])).values()];
  return (
    <div className={styles.body}>
      <BusyButton icon={<FolderOpen size={15} />} run={() => pickAsset(kind, 'layer')}>
        {PICK_TEXTS[kind].pick}
      </BusyButton>
      {items?.length === 0 && <p className={styles.hint}>{PICK_TEXTS[kind].none}</p>}
      <Paged items={distinct}>
        {(shown) => (
          <div className={styles.grid}>
            {shown.map((item) => {
              const name = `${assetName(item)} ${assetFacts(item)}`;
              return (
                <button
                  key={item.path}
                  type="button"
                  aria-label={name}
                  title={name}
                  onClick={() => applyAsset(item, 'layer')}
                >
                  <AssetThumb item={item} />
                </button>
              );
            })}
          </div>
        )}
      </Paged>
    </div>
  );
}

export const PicturePicker = () => <LayerPicker kind="layers" />;
export const VideoPicker = () => <LayerPicker kind="videos" />;

interface FileRowProps {
  label: string;
  kind: AssetKind;
  path: string | undefined;
  pick(): Promise<void>;
  clear: EditCommand;
  children?: ReactNode;
}

function FileRow({ label, kind, path, pick, clear, children }: FileRowProps) {
  return (
    <LookRow label={label}>
      <div className={styles.file}>
        {path && <AssetThumb item={{ kind, path }} />}
        <BusyButton run={pick}>{path ? PICK_TEXTS.change : PICK_TEXTS.choose}</BusyButton>
        {path ? (
          <Button kind="quiet" onClick={() => editor.dispatch(clear)}>
            {PICK_TEXTS.drop}
          </Button>
        ) : (
          children
        )}
      </div>
    </LookRow>
  );
}

/** Offers the library's logos for a clip. A logo is never added automatically. */
export function LogoRow() {
  const markPath = useDesign().brand?.markPath;
  const [proposed, setProposed] = useState<string | null>(null);
  useEffect(() => {
    if (markPath) return;
    qxDesktop?.shorts.brandMark.get().then(
      (mark) => setProposed(mark?.path ?? null),
      () => {},
    );
  }, [markPath]);
  const command = (path: string | null): EditCommand => ({
    type: 'set-brand',
    clipId: openClipId(),
    brand: { markPath: path },
  });
  return (
    <>
      <FileRow
        label={KIND_NAMES['brand-mark']}
        kind="brand-mark"
        path={markPath}
        pick={pickBrandLogo}
        clear={command(null)}
      >
        {proposed && (
          <Button
            kind="quiet"
            icon={<AssetThumb item={{ kind: 'brand-mark', path: proposed }} />}
            onClick={() => editor.dispatch(command(proposed))}
          >
            {PICK_TEXTS.lastLogo}
          </Button>
        )}
      </FileRow>
      <Slot
        name="logo-choices"
        props={{ chosen: markPath, onPick: (path) => editor.dispatch(command(path)) }}
      />
    </>
  );
}

export const ThumbnailButton = () => (
  <BusyButton run={() => pickAsset('thumbnails', 'thumbnail')}>{PICK_TEXTS.thumbnail}</BusyButton>
);

export function AttachedVideosSection() {
  const { intro, outro } = useDesign();
  const clipId = openClipId();
  const hasWords = Boolean(outro?.message || outro?.contact);
  return (
    <PanelSection title={PICK_TEXTS.attached}>
      <FileRow
        label={PICK_TEXTS.intro}
        kind="videos"
        path={intro?.videoPath}
        pick={() => pickAsset('videos', 'intro')}
        clear={{ type: 'set-intro', clipId, videoPath: null }}
      />
      <FileRow
        label={PICK_TEXTS.outro}
        kind="videos"
        path={outro?.enabled ? outro.videoPath : undefined}
        pick={() => pickAsset('videos', 'outro')}
        clear={{ type: 'set-outro', clipId, outro: { enabled: hasWords, videoPath: null } }}
      />
      <p className={styles.hint}>{PICK_TEXTS.attachedHint}</p>
    </PanelSection>
  );
}
