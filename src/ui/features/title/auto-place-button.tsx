import { WandSparkles } from 'lucide-react';
import { useState } from 'react';
import { commandsThatFit } from '#editing/merge/unchanged-since.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { TitleBlock } from '#shared/project/project-types.ts';
import { STILL_TEXTS, TITLE_SPOT_NAMES, TITLE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { isTitleShown, titleSpotOf } from '#ui/editor/looks/title-looks.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { firstCuts, knownHeads, lookForFaces } from '#ui/features/stage/picture/known-faces.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { textRectsOf } from './auto-title.ts';
import { bestTitlePlace, firstPictures, measureTitlePlaceOptions } from './auto-title-place.ts';
import styles from './title.module.css';

const WAIT_MS = 8000;

/** Shown while the title is at the place that the message describes. */
interface Note {
  clipId: string;
  preset: TitleBlock['positionPreset'];
  text: string;
}

export function AutoPlaceButton({ title }: { title: TitleBlock }) {
  const clipId = useEditor((state) => state.clip?.id);
  const [busy, setBusy] = useState(false);
  const [note, setNote] = useState<Note | null>(null);

  const autoTitlePlace = async () => {
    const { project, clip } = editor.get();
    const payload = buildPayload(project, clip!.id);
    if (!clip || !payload) return;
    setBusy(true);
    setNote(null);
    const finding = lookForFaces(project, clip, WAIT_MS);
    const options = await measureTitlePlaceOptions(payload, textRectsOf).catch(() => null);
    await finding;
    setBusy(false);
    if (!options)
      return setNote({ clipId: clip.id, preset: title.positionPreset, text: TITLE_TEXTS.autoFailed });
    const faces = knownHeads(project, clip, firstCuts(clip));
    const { spot, captionOffsetY } = bestTitlePlace(options, faces, firstPictures(project, clip));
    const { positionPreset: preset, offsetY = null } = spot;
    const placing = {
      type: 'set-title',
      clipId: clip.id,
      title: { positionPreset: preset, offsetY },
    } as const;
    const commands = [
      { type: 'set-design', clipId: clip.id, design: { captionOffsetY: captionOffsetY || null } } as const,
      placing,
    ];
    // What the user has changed meanwhile stays as it is, and the message must not name a place found for it.
    await changeProject(project.id, (now) => {
      const fitting = commandsThatFit(commands, project, now);
      const placed = fitting.reduce(applyCommand, now);
      const isThere = applyCommand(placed, placing) === placed;
      setNote({
        clipId: clip.id,
        preset: placed.clips.find(({ id }) => id === clip.id)?.design.title?.positionPreset,
        text: isThere
          ? TITLE_TEXTS.autoPicked(
              TITLE_SPOT_NAMES[titleSpotOf(preset, clip.design.layout)],
              faces.length > 0,
            )
          : TITLE_TEXTS.autoLeft,
      });
      return fitting;
    });
  };
  return (
    <>
      <Button
        icon={<WandSparkles size={15} />}
        busy={busy}
        off={!isTitleShown(title) && STILL_TEXTS.noTitle}
        onClick={autoTitlePlace}
      >
        {TITLE_TEXTS.auto}
      </Button>
      {note && note.clipId === clipId && note.preset === title.positionPreset && (
        <p className={styles.hint} role="status">
          {note.text}
        </p>
      )}
    </>
  );
}
