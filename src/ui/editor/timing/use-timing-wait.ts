import { useStore } from '#ui/kit/state/store.ts';
import { MAKE_TEXTS } from '../controls/ko-editor.ts';
import { editor } from '../project/editor-store.ts';
import { timing } from './timing.ts';

/** Why a dialog for the open clip has to wait; undefined once the clip has its word times. */
export const useTimingWait = (): string | undefined =>
  useStore(timing, () => {
    const { project, clip } = editor.get();
    return clip && timing.pendingFor(project.id, clip.id) ? MAKE_TEXTS.waiting : undefined;
  });
