/*
 * Lists the review notes of the open project as buttons that move the playhead to the place in
 * question. The notes come from reviewStore by project, their scene numbers index the given
 * scenes, and the clip's segments tell whether such a scene is still in the film.
 */
import { NOTE_TEXTS, SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import type { ScratchScene } from '#shared/project/project-types.ts';
import { playhead, secondsOf } from '#ui/editor/playing/playhead.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { reviewStore } from '../review-store.ts';
import styles from './swap.module.css';

/** Seconds after a scene's start, because exactly at its edge the previous scene may still be visible. */
const INSIDE = 0.02;

export function ReviewList({ scenes, shown }: { scenes: readonly ScratchScene[]; shown: number }) {
  const clip = useClip();
  const projectId = useEditor(({ project }) => project.id);
  const notes = useStore(reviewStore, ({ byProject }) => byProject[projectId]);
  if (!notes) return null;

  const rows = notes.map(({ scene, kinds, at }) => {
    const { start = 0, end = 0 } = scenes[scene] ?? {};
    // Takes the first segment that overlaps the scene by more than INSIDE. For a scene from 2 to
    // 4, a segment that ends at 2.01 doesn't count, since 2.01 isn't above 2.02. An unknown scene
    // becomes 0 to 0 and finds none, so its button is disabled.
    const cut = clip.segments.find(
      ({ sourceStart, sourceEnd }) => sourceStart < end - INSIDE && sourceEnd > start + INSIDE,
    );
    // Keeps the target inside the segment: with one from 2 to 4, a note at 2 leads to 2.02 and a
    // note at 5 to 3.98.
    const jump = () =>
      cut &&
      playhead.seek(
        secondsOf(clip, {
          sourceSeconds: Math.min(Math.max(at, cut.sourceStart + INSIDE), cut.sourceEnd - INSIDE),
          segmentId: cut.id,
        }),
      );
    return (
      <button
        key={scene}
        type="button"
        aria-current={scene === shown}
        disabled={!cut}
        title={cut ? undefined : SWAP_TEXTS.cutOut}
        onClick={jump}
      >
        <b className="figures">{SWAP_TEXTS.scene(scene + 1)}</b>
        <span>{kinds.map((kind) => NOTE_TEXTS[kind]).join(' · ')}</span>
      </button>
    );
  });
  return (
    <PanelSection title={SWAP_TEXTS.review}>
      <div className={styles.notes}>{rows}</div>
    </PanelSection>
  );
}
