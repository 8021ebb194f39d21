import { describe, expect, it } from 'vitest';
import { checkPlan } from './check-plan.ts';

const table = new Map([
  ['/a.jpg', { kind: 'photo' as const }],
  ['/b.mp4', { kind: 'video' as const }],
]);
const rect = { x: 0, y: 0, w: 1, h: 1 };
const photo = { id: '/a.jpg', kind: 'photo', rect };
const video = { id: '/b.mp4', kind: 'video', rect, clip: { start: 0, seconds: 3 } };
const sound = { id: '/b.mp4', at: 0, start: 0, seconds: 3 };
const scene = { start: 0, media: [photo, video] };
const plan = { v: 1, aspect: '9:16', width: 1080, height: 1920, total: 10, scenes: [scene] };
const withCell = (cell: unknown) => ({ scenes: [{ start: 0, media: [cell] }] });

describe('checkPlan', () => {
  it('passes a plan at its limits, with or without sound', () => {
    const largest = { ...plan, width: 4096, height: 4096, total: 1200, scenes: Array(600).fill(scene) };
    expect(checkPlan(largest, table)).toEqual({ plan: largest, sound: [] });
    expect(checkPlan({ ...plan, sound: [sound] }, table)?.sound).toEqual([sound]);
  });

  it.each(
    Object.entries({
      'another version': { v: 2 },
      'another aspect': { aspect: '4:3' },
      'an odd width': { width: 1081 },
      'too high a film': { height: 4098 },
      'no length': { total: 0 },
      'too long a film': { total: 1200.5 },
      'no scene': { scenes: [] },
      'too many scenes': { scenes: Array(601).fill(scene) },
      'a hole for a scene': { scenes: Array(1) },
      'a scene before the start': { scenes: [{ ...scene, start: -1 }] },
      'a file that was never looked at': withCell({ ...photo, id: '/other.jpg' }),
      'a clip called a photo': withCell({ ...video, kind: 'photo' }),
      'a cell without width': withCell({ ...photo, rect: { ...rect, w: 0 } }),
      'a clip without a span': withCell({ ...video, clip: undefined }),
      'too long a span': withCell({ ...video, clip: { start: 0, seconds: 1201 } }),
      'sound that is no list': { sound },
      'the sound of a photo': { sound: [{ ...sound, id: '/a.jpg' }] },
    }),
  )('refuses %s', (_, change) => {
    expect(checkPlan({ ...plan, ...change }, table)).toBeNull();
  });
});
