// How the panels change the open clip's look.
import { useMemo } from 'react';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import type { Design, TitleBlock } from '#shared/project/project-types.ts';
import { editor, useEditor } from '#ui/editor/editor-store.ts';

const NO_DESIGN: Design = {};

/** The look of the open clip. Panels that need no more stay still while cuts are dragged. */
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
  /** Sends what is chosen, typed or dragged now. `name` tells the controls of a clip apart. */
  send(command: EditCommand, name: string): void;
  /** From here on, until `end`, everything is one undo step, however long the hand rests. */
  begin(): void;
  end(): void;
}

/** For a control that changes something many times before it is let go. */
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
        goesOn = undefined;
      },
    };
  }, []);
}
