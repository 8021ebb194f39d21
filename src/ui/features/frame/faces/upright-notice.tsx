import { useEffect } from 'react';
import type { Rotation } from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { uprightVerdict } from '#vision/detect/upright-verdict.ts';
import { UPRIGHT_TEXTS } from '../ko-frame.ts';
import styles from './upright-notice.module.css';

/** Milliseconds to wait, so that the stage and the timeline load their pictures first. */
const PROBE_AFTER_MS = 1500;
const AGAIN_AFTER_MS = 10_000;

/** Returns "busy" when another search runs. After a failure, it is tried again when the project is next opened. */
async function probe(): Promise<'busy' | undefined> {
  const { id: projectId, source } = editor.get().project;
  if (!source || source.upright) return;
  const { path: videoPath, durationSeconds } = source;
  const answer = await qxDesktop!.shorts.faces
    .upright({ projectId, videoPath, durationSeconds })
    .catch(() => null);
  if (answer?.ok === false && answer.reason === 'busy') return 'busy';
  if (!answer?.ok || editor.get().project.id !== projectId) return;
  editor.amend({
    type: 'set-source-upright',
    sourcePath: videoPath,
    upright: { counts: answer.counts, total: answer.total },
  });
}

function turnClips(rotate: Rotation): void {
  const lying = editor.get().project.clips.filter(({ design }) => !design.rotate);
  const undo = editor.dispatchAll(lying.map(({ id }) => ({ type: 'set-rotate', clipId: id, rotate })));
  editor.say(UPRIGHT_TEXTS.turned, { undo });
}

function dismiss(): void {
  const { path, upright } = editor.get().project.source!;
  editor.amend({ type: 'set-source-upright', sourcePath: path, upright: { ...upright, dismissed: true } });
}

/** Offers to rotate a source that was filmed sideways. Nothing is rotated automatically. */
export function UprightNotice() {
  const path = useEditor(({ project }) => project.source?.path);
  const turn = useEditor(({ project, clip }) => {
    const { counts, total, dismissed } = project.source?.upright ?? {};
    return !clip || clip.design.rotate || dismissed ? 0 : uprightVerdict(counts, total);
  });
  useEffect(() => {
    let timer = path ? setTimeout(probeWhenFree, PROBE_AFTER_MS) : undefined;
    async function probeWhenFree() {
      if ((await probe()) === 'busy' && timer) timer = setTimeout(probeWhenFree, AGAIN_AFTER_MS);
    }
    return () => {
      clearTimeout(timer);
      timer = undefined;
    };
  }, [path]);
  if (turn === 0) return null;
  return (
    <div className={styles.place}>
      <Toast
        text={UPRIGHT_TEXTS.offer(turn)}
        action={{ label: UPRIGHT_TEXTS.turn, onClick: () => turnClips(turn) }}
        onClose={dismiss}
      />
    </div>
  );
}
