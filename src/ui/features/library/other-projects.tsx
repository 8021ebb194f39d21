import { useEffect, useState } from 'react';
import type { OtherProjectMaterials } from '#media/library/types.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { AssetRow, AssetThumb, ShelfRow } from './asset-row.tsx';
import { BusyButton } from './busy-button.tsx';
import { notAddedText, SHELF_TEXTS } from './ko-library.ts';
import styles from './library.module.css';
import { noteAdded } from './library-store.ts';
import { Paged } from './paged.tsx';
import { useUserTrackPreview } from './user-track-preview.ts';

type Voice = OtherProjectMaterials['voices'][number];

const otherProjectMaterials = ({ items, voices }: OtherProjectMaterials) =>
  [...items, ...voices.map((voice) => ({ kind: 'voice' as const, ...voice }))].sort(
    (one, other) => other.modifiedMs - one.modifiedMs,
  );

async function takeVoice({ path, from }: Voice): Promise<void> {
  const copy = await qxDesktop!.shorts.assets.takeVoice({ path, name: from[0] }).catch(() => null);
  if (!copy?.ok) return editor.say(notAddedText(copy?.reason ?? 'failed'), { tone: 'fail' });
  const { file, path: copyPath } = copy;
  await noteAdded({ added: [{ kind: 'music', name: file, file, path: copyPath }], failed: [] });
  editor.say(SHELF_TEXTS.voiceTaken);
}

export function OtherProjects() {
  const exclude = useEditor(({ project }) => project.id);
  const [found, setFound] = useState<OtherProjectMaterials | 'failed' | null>(null);
  const preview = useUserTrackPreview();
  useEffect(() => {
    qxDesktop!.shorts.assets.fromProjects({ exclude }).then(setFound, () => setFound('failed'));
  }, [exclude]);
  if (!found) return <PanelState kind="loading" title={SHELF_TEXTS.loading} />;
  if (found === 'failed') return <PanelState kind="failed" title={SHELF_TEXTS.unread} />;
  const rows = otherProjectMaterials(found);
  if (rows.length === 0)
    return <PanelState kind="empty" title={SHELF_TEXTS.noOthers} text={SHELF_TEXTS.noOthersNext} />;
  return (
    <div className={styles.body}>
      <Paged items={rows}>
        {(shown) => (
          <ul aria-label={SHELF_TEXTS.others}>
            {shown.map((row) =>
              row.kind !== 'voice' ? (
                <AssetRow key={row.path} item={row} preview={preview} from={SHELF_TEXTS.from(row.from)} />
              ) : (
                <ShelfRow
                  key={row.path}
                  thumb={<AssetThumb item={{ kind: 'music', path: row.path }} />}
                  name={SHELF_TEXTS.voice}
                  facts={SHELF_TEXTS.from(row.from)}
                >
                  <BusyButton run={() => takeVoice(row)}>{SHELF_TEXTS.takeVoice}</BusyButton>
                </ShelfRow>
              ),
            )}
          </ul>
        )}
      </Paged>
    </div>
  );
}
