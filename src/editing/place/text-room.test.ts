import { expect, test } from 'vitest';
import { getFilledBox } from '#geometry/aspects.ts';
import { geometryFor, getFillTargetAspect, squareRoomOn } from '#geometry/render-geometry.ts';
import { drawnTitle } from '#render/title-payload.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { BUILT_IN_TEMPLATES } from '#shared/project/looks/templates.ts';
import type { Aspect, Project } from '#shared/project/project-types.ts';
import type { TextRoom } from '#shared/render/render-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { textRoomOf } from './text-room.ts';

const clipId = 'clip';

/** The room that the film keeps for text. The page must know the same of the clip. */
function roomIn(project: Project): TextRoom {
  const payload = buildPayload(project, clipId)!;
  const { x: width, y: height } = geometryFor(payload.aspect).playRes;
  const room = squareRoomOn({ ...payload, width, height, title: drawnTitle(payload.title) });
  expect(textRoomOf(project.clips[0]!)).toBe(room);
  return room;
}

const look = (id: string): EditCommand => ({
  type: 'apply-template',
  clipId,
  template: BUILT_IN_TEMPLATES.find((template) => template.id === `builtin-${id}`)!,
});
const frame = (aspect: Aspect): EditCommand => ({ type: 'set-design', clipId, design: { aspect } });
const titled = edited(sampleProject, { type: 'set-title', clipId, title: { line1: '제목' } });

test('above a low title, a wide frame shows the whole video', () => {
  const below = edited(titled, look('below'), frame('16:9'));
  expect(roomIn(below)).toBe(true);
  const { renderSize } = geometryFor('16:9');
  expect(getFillTargetAspect('bottom-info', renderSize, { room: true })).toBeCloseTo(16 / 9, 1);

  expect(roomIn(edited(below, frame('9:16')))).toBe(false);
  expect(roomIn(edited(below, look('clean')))).toBe(false);
});

test('below a title with room of its own, wide and square frames show the whole video', () => {
  const upright = edited(titled, look('pop'));
  const wide = edited(upright, frame('16:9'));
  expect([roomIn(wide), roomIn(edited(titled, frame('16:9'), look('pop')))]).toEqual(['wide', 'wide']);
  expect([roomIn(upright), roomIn(edited(wide, frame('1:1')))]).toEqual([false, 'wide']);
  const { renderSize } = geometryFor('16:9');
  expect(getFillTargetAspect('square-title', renderSize, { room: 'wide' })).toBeCloseTo(16 / 9, 1);
  const square = geometryFor('1:1').renderSize;
  expect(getFilledBox('square-title', square, { room: 'wide' })).toMatchObject({ x: 0, w: square.width });
});
