// Opens the ranking dialog from the proposed scenes or from the editor's command palette.
import { ListOrdered } from 'lucide-react';
import { useEffect, useState } from 'react';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { applyFlowCommands } from '#ui/editor/films/clip-steps.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import type { PickedClips } from '#ui/features/pick/pick.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import type { Slots } from '#ui/places/feature.ts';
import type { FlowApply } from '#ui/places/steps.ts';
import { RANKING } from './ko-ranking.ts';
import { RankingDialog } from './ranking-dialog.tsx';
import { rankingDialog } from './ranking-state.ts';

export function RankingButton({ project, onClips }: Slots['pick-foot']) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button kind="quiet" size="large" icon={<ListOrdered size={16} />} onClick={() => setOpen(true)}>
        {RANKING.title}
      </Button>
      {isOpen && (
        <RankingDialog project={project} startAt={0} onClips={onClips} onClose={() => setOpen(false)} />
      )}
    </>
  );
}

const close = () => rankingDialog.set({ isOpen: false });

async function make({ commands, clipIds }: PickedClips, flow: FlowApply): Promise<void> {
  if (await applyFlowCommands(editor, commands, flow)) editor.openClip(clipIds[0]!);
}

export function EditorRanking() {
  const project = useEditor((state) => state.project);
  useEffect(() => {
    playhead.pause();
    return close;
  }, []);
  return (
    <RankingDialog project={project} startAt={actions.facts().playhead} onClips={make} onClose={close} />
  );
}
