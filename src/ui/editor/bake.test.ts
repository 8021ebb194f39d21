import { expect, test } from 'vitest';
import { exportAiInfo } from '#shared/ai-label.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { libraryRecord } from './bake.ts';

test.each([
  [true, ['scratch']],
  [false, []],
])('scenes made from scratch (by an AI: %s) reach the label through the record alone', (ai, kinds) => {
  const source = { ...sampleProject.source!, scratch: { template: 'story', ai, scenes: [] } };
  const project: Project = { ...sampleProject, source };
  const { id } = project.clips[0]!;
  const film = { payload: buildPayload(project, id)!, record: libraryRecord(project, id) };
  expect(exportAiInfo(film).kinds).toEqual(kinds);
});
