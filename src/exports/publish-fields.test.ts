import { expect, test } from 'vitest';
import { publishOptionsOf, socialJobIdOf } from './publish-fields.ts';

test('options pass as plain data of a sane size', () => {
  const options = { tags: ['가'], at: new Date(0), run: () => 1 };
  expect(publishOptionsOf(options)).toEqual({ tags: ['가'], at: '1970-01-01T00:00:00.000Z' });
  const ofLength = (length: number) => ({ text: 'x'.repeat(length - '{"text":""}'.length) });
  expect(publishOptionsOf(ofLength(2000))).toBeDefined();
  const circle: Record<string, unknown> = {};
  circle.self = circle;
  for (const value of [ofLength(2001), {}, [1], null, 'text', { run: () => 1 }, circle, new Date()]) {
    expect(publishOptionsOf(value)).toBeUndefined();
  }
  expect([socialJobIdOf('x'.repeat(64)), socialJobIdOf('x'.repeat(65)), socialJobIdOf(7)]).toEqual([
    'x'.repeat(64),
    '',
    '',
  ]);
});
