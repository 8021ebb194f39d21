import { useMemo } from 'react';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type { Design, TitleBlock } from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';

const NO_DESIGN: Design = {};

/** Returns the open clip's design. Components that use only this don't re-render while cuts are dragged. */
export function useDesign(): Design {
  return useEditor(({ clip }) => clip?.design ?? NO_DESIGN);
}

export const openClipId = () => editor.get().clip!.id;

export const designCommand = (design: Patch<Design>): EditCommand => ({
  type: 'set-design',
  clipId: openClipId(),
  design,
});

export const titleCommand = (title: Patch<TitleBlock>): EditCommand => ({
  type: 'set-title',
  clipId: openClipId(),
  title,
});

export const setDesign = (design: Patch<Design>) => editor.dispatch(designCommand(design));
export const setTitle = (title: Patch<TitleBlock>) => editor.dispatch(titleCommand(title));

interface EditSteps {
  /** Sends a change that the user makes. `name` identifies the control within its clip. */
  send(command: EditCommand, name: string): void;
  /** All changes until `end` form one undo step, however long they take. */
  begin(): void;
  end(): void;
}

/** For controls that send many changes during one drag. */
export function useEditSteps(): EditSteps {
  return useMemo(() => {
    let goesOn: boolean | undefined;
    return {
      send(command, name) {
        const changed = editor.dispatchCoalesced(command, `${name}:${openClipId()}`, { goesOn });
        if (changed && goesOn === false) goesOn = true;
      },
      begin() {
        goesOn = false;
      },
      end() {
        if (goesOn) editor.endDrag({ canceled: false });
        goesOn = undefined;
      },
    };
  }, []);
}
