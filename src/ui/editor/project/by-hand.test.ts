// Whatever arrives by itself, at whatever moment, leaves what the user has set as he set it.
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { AUTOMATIC_STEPS, type AutomaticCommand } from '#shared/project/edit-commands.ts';
import type { Project } from '#shared/project/project-types.ts';
import { anyCommand } from '#shared/testing/any-command.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { createEditor } from './editor-store.ts';

const isAutomatic = (command: { type: string }): command is AutomaticCommand =>
  (AUTOMATIC_STEPS as readonly string[]).includes(command.type);

/** All that the user can set, by what it belongs to. Times on the clip may follow the cuts. */
function setByHand({ clips }: Project): Record<string, unknown> {
  const found: Record<string, unknown> = {};
  for (const { id, title, design, segments } of clips) {
    const { layers = [], narration, ...own } = design;
    Object.assign(found, { [`${id} title`]: title, [`${id} design`]: own });
    for (const { from, to, ...layer } of layers) found[`${id} element ${layer.id}`] = layer;
    for (const cut of segments) {
      const { frame, focus, focusAuto, layout, speed, personBlur, followPick, angle } = cut;
      found[`${id} cut ${cut.id}`] = {
        frame,
        focus: focusAuto ? null : focus,
        layout,
        speed,
        personBlur,
        followPick,
        angle,
      };
      if (cut.boundaryEditedByUser) found[`${id} edges ${cut.id}`] = [cut.sourceStart, cut.sourceEnd];
      for (const { text, hand, editedByUser } of cut.captions)
        if (hand || editedByUser) found[`${id} line ${text}`] = true;
    }
  }
  return found;
}

test('automatic steps change nothing that was set by hand, and undo walks exactly the user’s steps', () => {
  const automatic = anyCommand.filter(isAutomatic);
  const byHand = anyCommand.filter((command) => !isAutomatic(command));
  const moves = fc.array(
    fc.oneof(
      { weight: 3, arbitrary: byHand },
      { weight: 2, arbitrary: automatic },
      fc.constantFrom('undo', 'redo'),
    ),
    { minLength: 100, maxLength: 100 },
  );
  fc.assert(
    fc.property(moves, (moves) => {
      const editor = createEditor();
      editor.open(sampleProject);
      for (const move of moves) {
        const { history, project } = editor.get();
        if (move === 'undo') editor.undo();
        else if (move === 'redo') editor.redo();
        else if (!isAutomatic(move)) editor.dispatch(move);
        else {
          editor.amend(move);
          const now = editor.get();
          expect([now.history.past.length, now.history.future.length]).toEqual([
            history.past.length,
            history.future.length,
          ]);
          expect(setByHand(now.project), JSON.stringify(move)).toEqual(setByHand(project));
        }
      }
    }),
    { numRuns: 150 },
  );
});
