import { isVoiceOld } from '#editing/scratch/made/film-lines.ts';
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { swapView } from './swap-flow.ts';

/** Shown below the stage for as long as the voice says a number that was corrected in the captions. */
export function VoiceRow() {
  const clip = useClip();
  const project = useEditor((state) => state.project);
  const info = useStore(swapView, (state) => state.info);
  const isOld = info && typeof info !== 'string' && isVoiceOld(project, clip, info.scenes);
  return isOld && <StatusRow warns text={SWAP_TEXTS.voiceOld} />;
}
