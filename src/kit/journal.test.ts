import { mkdtempSync, readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createJournal } from './journal.ts';

const PICTURE = 'A'.repeat(100_000);

test('a typed letter adds only itself to the file, and a power failure takes back no more than the last one', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'journal-')), 'page.json');
  const journal = createJournal(path);
  const first = { text: '', link: 'old', photos: [PICTURE] };
  await journal.write(first);
  const size = () => statSync(path).size;
  const before = size();
  for (const text of ['고', '고양', '고양이']) await journal.write({ text, photos: first.photos });
  expect(size() - before).toBeLessThan(500);
  expect(await createJournal(path).read()).toEqual({ text: '고양이', photos: [PICTURE] });

  truncateSync(path, size() - 5);
  const next = createJournal(path);
  expect(await next.read()).toEqual({ text: '고양', photos: [PICTURE] });
  await next.write({ text: '강아지' });
  expect(await createJournal(path).read()).toEqual({ text: '강아지' });

  writeFileSync(path, readFileSync(path, 'utf8').slice(1));
  expect(await createJournal(path).read()).toEqual({ text: '강아지' });
});
