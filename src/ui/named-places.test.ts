import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readAppLabels } from '../guides/testing/app-labels.ts';

/** Names in other programs and on telephones, and examples of what can be typed. */
const OTHERS = [
  '높은 호환성',
  '링크가 있는 모든 사용자',
  '읽어 주세요',
  'brew install cmake',
  '대사 없는 구간 잘라줘',
  '사과: 42',
];
const NAMED = /「([^」$\n]+)」|(?<=[ '`.])([가-힣A-Z]+) 탭에서/g;

test('every button and tab that a message names is on a screen under that name', () => {
  const isLabel = readAppLabels({ church: true });
  const files = readdirSync('src/ui', { recursive: true, encoding: 'utf8' }).filter((name) =>
    /[\\/]ko-[^\\/]+\.ts$/.test(name),
  );
  const named = files.flatMap((name) =>
    [
      ...readFileSync(join('src/ui', name), 'utf8')
        .replace(/^\s*(\/\/|\/?\*).*$/gm, '')
        .matchAll(NAMED),
    ].map(([, quoted, tab]) => quoted ?? tab!),
  );
  expect(named.length).toBeGreaterThan(20);
  expect(named.filter((name) => !isLabel(name) && !OTHERS.includes(name))).toEqual([]);
});
