import type { EditCommand } from '#shared/project/edit-commands.ts';
import { editor } from './editor-store.ts';

export interface DragStep {
  send(command: EditCommand): void;
  end(how: { canceled: boolean }): void;
}

/** One drag is one undo step, however long it takes. `isWhole`: each command replaces the drag's earlier ones. */
export function beginDragStep(key: string, { isWhole = false } = {}): DragStep {
  let changed = false;
  return {
    send(command) {
      changed = editor.dispatchCoalesced(command, key, { goesOn: changed, isWhole }) || changed;
    },
    end(how) {
      if (changed) editor.endDrag(how);
    },
  };
}
