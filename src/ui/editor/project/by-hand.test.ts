// Whatever arrives by itself, at whatever moment, leaves what the user has set as he set it.
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { AUTOMATIC_STEPS, type AutomaticCommand } from '#shared/project/edit-commands.ts';
import { arrangementOf } from '#shared/project/looks/shown-title.ts';
import type { Clip, Project, Segment } from '#shared/project/project-types.ts';
import { anyCommand } from '#shared/testing/any-command.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { registerFeatures } from '#ui/places/register.ts';
import { createProjectChanges } from './change-project.ts';
import { startHistory } from './edit-history.ts';
import { createEditor } from './editor-store.ts';
import { keepHistory, takeHistory } from './kept-histories.ts';

const isAutomatic = (command: { type: string }): command is AutomaticCommand =>
  (AUTOMATIC_STEPS as readonly string[]).includes(command.type);

/** What the application notes and measures in a clip and its cuts. All other fields belong to the user. */
const MEASURED_IN_CLIP: readonly (keyof Clip)[] = [
  'autoTitle',
  'exportedAt',
  'exportedDigest',
  'pausePicks',
  'design',
  'segments',
];
const MEASURED_IN_CUT: readonly (keyof Segment)[] = [
  'autoFrame',
  'sourceStart',
  'sourceEnd',
  'captions',
  'face',
  'faceTrack',
  'faceTrackGaps',
  'faceTrackPeople',
  'faceTrackPeopleGaps',
  'shots',
];

const without = <Fields extends object>(fields: Fields, names: readonly (keyof Fields)[]) =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => !names.includes(name as keyof Fields)));

/** All that the user can set, by what it belongs to. Times on the clip may follow the cuts. */
function setByHand({ clips, angles, dictionary }: Project): Record<string, unknown> {
  const found: Record<string, unknown> = { angles, dictionary, clips: clips.map(({ id }) => id) };
  for (const clip of clips) {
    const { id, segments } = clip;
    const { layers = [], narration, pauseAuto, ...looks } = clip.design;
    found[`${id} itself`] = without(clip, MEASURED_IN_CLIP);
    found[`${id} looks`] = looks;
    found[`${id} narration`] = narration && { ...narration, from: null };
    found[`${id} elements`] = layers.map((layer) => layer.id);
    found[`${id} cuts`] = segments.map((cut) => cut.id);
    for (const { from, to, scene, ...layer } of layers) found[`${id} element ${layer.id}`] = layer;
    for (const cut of segments) {
      found[`${id} cut ${cut.id}`] = without(cut, MEASURED_IN_CUT);
      if (cut.boundaryEditedByUser) found[`${id} edges ${cut.id}`] = [cut.sourceStart, cut.sourceEnd];
      for (const { captionId, text, hand, editedByUser, hidden } of cut.captions) {
        if (hand || editedByUser) found[`${id} line ${text}`] = { hidden };
        // A song repeats its lines.
        if (hand) found[`${id} times of ${captionId} ${text}`] = hand;
      }
    }
  }
  return found;
}

test('automatic steps change nothing that was set by hand, and undo walks exactly the user’s steps', async () => {
  registerFeatures([]);
  const moves = fc.array(
    fc.oneof(
      { weight: 6, arbitrary: fc.record({ byHand: anyCommand }) },
      { weight: 4, arbitrary: anyCommand.filter(isAutomatic) },
      { weight: 2, arbitrary: fc.constantFrom('undo', 'redo') },
      fc.constantFrom('leave or return'),
    ),
    { minLength: 100, maxLength: 100 },
  );
  await fc.assert(
    fc.asyncProperty(moves, async (moves) => {
      let stored: Project | null = null;
      const files = {
        load: async () => ({ ok: true, project: structuredClone(stored) }),
        save: async ({ project }: { project: Project }) => {
          stored = project;
          return { ok: true };
        },
      };
      const editor = createEditor();
      const { amendProject } = createProjectChanges(editor, () => files as never);
      editor.open(structuredClone(sampleProject));
      /** What was set by hand in each state of the history. */
      const states = [setByHand(sampleProject)];
      let place = 0;
      const reads = () => setByHand(stored ?? editor.get().project);
      for (const move of moves) {
        if (move === 'leave or return') {
          if (stored) {
            const project = normalizeProject(structuredClone(stored))!;
            const kept = takeHistory(project);
            expect(kept !== null).toBe(states.length > 1);
            editor.resume(kept?.history ?? startHistory(project));
            kept?.noted.forEach(editor.amend);
            stored = null;
          } else {
            stored = editor.get().project;
            keepHistory(editor.get().history);
            editor.close();
          }
        } else if (typeof move === 'object' && !('byHand' in move)) {
          await amendProject(sampleProject.id, () => [move]);
        } else if (stored) {
          continue;
        } else if (typeof move === 'object') {
          if (editor.dispatch(move.byHand)) states.splice(++place, states.length, reads());
        } else {
          editor[move as 'undo' | 'redo']();
          place = Math.min(states.length - 1, Math.max(0, place + (move === 'undo' ? -1 : 1)));
        }
        // A written line that has lost its words gets times of its own, so more may be set than before.
        const [before, now] = [states[place]!, reads()];
        const same = Object.fromEntries(Object.keys(before).map((name) => [name, now[name]]));
        expect(same, JSON.stringify(move)).toEqual(before);
      }
    }),
    { numRuns: 150, endOnFailure: true },
  );
});

test('an element and a narration are settled only as the application has left them, in every state', () => {
  const editor = createEditor();
  editor.open(sampleProject);
  const at = { clipId: 'clip' };
  const inserted = { id: 'word', kind: 'text', text: '바다', from: 0, to: 5, x: 0.1, y: 0.1 } as const;
  const before = { path: '/joined.mp3', from: 0, volume: 1, seconds: 10 };
  editor.dispatch({ type: 'set-design', ...at, design: { layers: [inserted], narration: before } });
  editor.dispatch({ type: 'update-layer', ...at, layerId: 'word', patch: { size: 1.6 } });
  editor.dispatch({ type: 'set-design', ...at, design: { narration: { ...before, volume: 0.5 } } });

  editor.amend({ type: 'settle-layer', ...at, layerId: 'word', inserted, patch: { x: 0.7, y: 0.7 } });
  editor.amend({ type: 'settle-narration', ...at, before, narration: { ...before, path: '/anew.mp3' } });
  const shown = () => {
    const { layers, narration } = editor.get().clip!.design;
    return [layers![0]!.x, narration!.path];
  };
  expect(shown()).toEqual([0.1, '/joined.mp3']);
  editor.undo();
  expect(shown()).toEqual([0.1, '/anew.mp3']);
  editor.undo();
  expect(shown()).toEqual([0.7, '/anew.mp3']);

  const { layers, layout, aspect } = editor.get().clip!.design;
  editor.dispatch({ type: 'set-design', ...at, design: { aspect: aspect === '1:1' ? '9:16' : '1:1' } });
  const foundIn = arrangementOf(editor.get().clip!.design);
  const settled = { ...at, layerId: 'word', inserted: layers![0]!, patch: { x: 0.2, y: 0.2 }, foundIn };
  editor.amend({ type: 'settle-layer', ...settled });
  expect(shown()[0]).toBe(0.2);
  editor.undo();
  expect(shown()[0], `an undo brings ${layout} ${aspect} back`).toBe(0.7);
});

test('an undo brings a title back with the elements where they stood beside it', () => {
  const editor = createEditor();
  const clipId = 'new';
  const inserted = { id: 'card', kind: 'text', text: '9,900원', from: 0, to: 5, x: 0.1, y: 0.3 } as const;
  editor.open(
    edited(
      sampleProject,
      { type: 'add-clip', clipId, title: '', segments: [{ id: 'a', sourceStart: 0, sourceEnd: 5 }] },
      { type: 'set-title', clipId, title: { line1: '제목' } },
      { type: 'add-layer', clipId, layer: inserted },
    ),
    clipId,
  );
  const foundIn = arrangementOf(editor.get().clip!.design);
  const placed = { type: 'set-auto-title', clipId, spot: { foundIn } } as const;
  editor.amend(placed);
  editor.dispatch({ type: 'set-title', clipId, title: { line1: '두 줄이 되는 긴 제목' } });
  editor.amend({
    type: 'settle-layer',
    clipId,
    layerId: 'card',
    inserted,
    patch: { x: 0.1, y: 0.4 },
    foundIn,
  });
  editor.amend(placed);
  const cardY = () => editor.get().clip!.design.layers![0]!.y;
  expect(cardY()).toBe(0.4);
  editor.undo();
  expect(cardY()).toBe(0.3);
  editor.redo();
  expect(cardY()).toBe(0.4);
});
