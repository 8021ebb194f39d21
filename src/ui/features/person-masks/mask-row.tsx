// Requests missing masks for the open clip, and shows the progress beside the stage.
import { useEffect } from 'react';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { jobLabel } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { WARNING_TEXTS } from '#ui/features/stage/ko-stage.ts';
import { stageMask } from '#ui/features/stage/video/mask-state.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { MASK_TEXTS } from './ko-masks.ts';
import { maskRangesOf, maskSearch } from './mask-search.ts';

/** Waits until a dragged cut rests, so that no masks are made for positions it only passes. */
const REST_MS = 500;

function supplyOpenClip(): void {
  const { project, clip } = editor.get();
  if (clip) void maskSearch.supply(project, clip);
}

export function MaskRow() {
  const project = useEditor((state) => state.project);
  const clip = useClip();
  const wanted = JSON.stringify([project.source?.path, maskRangesOf(project, clip)]);
  // Where pauses are trimmed, the cuts of the film also depend on the times of their lines.
  const trimmed = clip.design.silenceTrimMode && clip.segments;
  const trouble = useStore(maskSearch, (state) => state.trouble);
  const maskMissing = useStore(stageMask, (state) => state.maskMissing);
  const job = useStore(jobs, ({ rows }) =>
    rows.find(({ kind, projectId, endedAt }) => kind === 'person' && projectId === project.id && !endedAt),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: `wanted` and `trimmed` stand for what is read from the editor
  useEffect(() => {
    if (trouble) return;
    const timer = setTimeout(supplyOpenClip, REST_MS);
    return () => clearTimeout(timer);
  }, [wanted, trimmed, trouble, clip.id]);
  // If the clip is still open, this row disappears only because the effect was switched off.
  useEffect(() => () => maskSearch.leave(editor.get().clip?.id === clip.id), [clip.id]);

  if (job) {
    const { label, detail } = jobLabel(job, Date.now());
    return (
      <StatusRow
        text={[label, detail].filter(Boolean).join(' · ')}
        progress={{ percent: job.percent, label }}
      >
        <Button kind="quiet" onClick={() => maskSearch.stop(project.id)}>
          {MASK_TEXTS.stop}
        </Button>
      </StatusRow>
    );
  }
  if (!trouble && !maskMissing) return null;
  return (
    <StatusRow text={trouble ?? WARNING_TEXTS['person-mask-missing']!}>
      {trouble && (
        <Button kind="quiet" onClick={() => maskSearch.set({ trouble: null })}>
          {MASK_TEXTS.again}
        </Button>
      )}
    </StatusRow>
  );
}
