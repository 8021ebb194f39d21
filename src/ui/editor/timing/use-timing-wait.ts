import { useStore } from '#ui/kit/store.ts';
import { editor } from '../editor-store.ts';
import { MAKE_TEXTS } from '../ko-editor.ts';
import { timing } from './timing.ts';

/** Why a dialog for the open clip has to wait; undefined once the clip has its word times. */
export const useTimingWait = (): string | undefined =>
  useStore(timing, () => {
    const { project, clip } = editor.get();
    return clip && timing.pendingFor(project.id, clip.id) ? MAKE_TEXTS.waiting : undefined;
  });
