import { expect, test } from 'vitest';
import { cleanSection } from '#projects/sources/source-section.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { LINK_HINTS } from './ko-intake.ts';
import { linkFault } from './source-links.ts';

const DRIVE_ID = '1a2B3c4D5e6F7g8H9i0J1k2L3m4N5o6P7';

test('a link to one video passes, every other one is told what it is', () => {
  const cases: [link: string, problem: keyof typeof LINK_HINTS | null][] = [
    ['  https://www.youtube.com/watch?v=abc&t=3 ', null],
    ['https://youtu.be/abc', null],
    ['https://m.youtube.com/shorts/abc', null],
    ['https://www.youtube-nocookie.com/embed/abc', null],
    ['youtu.be/abc', null],
    ['www.youtube.com/@someone', 'channel'],
    ['https://youtu.be/', 'not-video'],
    ['https://youtube.com/watch?v=', 'not-video'],
    ['https://youtube.com/shorts/', 'not-video'],
    ['https://youtube.com/', 'not-video'],
    ['https://youtube.com/@someone/videos', 'channel'],
    ['https://youtube.com/playlist?list=a', 'playlist'],
    ['https://notyoutube.com/watch?v=abc', 'not-youtube'],
    [`https://drive.google.com/file/d/${DRIVE_ID}/view?usp=sharing`, null],
    [`https://drive.google.com/open?id=${DRIVE_ID}`, null],
    [`https://docs.google.com/open?id=${DRIVE_ID}`, 'drive-other'],
    ['https://drive.google.com/drive/u/0/folders/abc', 'drive-folder'],
    ['https://drive.google.com/drive/my-drive', 'drive-home'],
    ['https://docs.google.com/document/d/short/edit', 'drive-other'],
    ['ftp://youtube.com/watch?v=abc', null],
    ['면접 영상', null],
    ['', null],
  ];
  const found = cases.map(([link]) => linkFault(link, null));
  expect(found).toEqual(cases.map(([, problem]) => problem && LINK_HINTS[problem]));
  expect(linkFault('https://youtu.be/abc', { code: 'private', from: 'youtube' })).toBe(reasonText('private'));
});

test('a part of a video is taken in whole seconds, long enough and not all of it', () => {
  const cases: [section: unknown, seconds: unknown, clean: unknown][] = [
    [{ from: 10, to: 45 }, 60, { from: 10, to: 45 }],
    [{ from: 10, to: 45 }, 59.5, null],
    [{ from: 10.7, to: 40.2 }, 100, { from: 10, to: 41 }],
    [{ from: 10.5, to: 39.5 }, 100, { from: 10, to: 40 }],
    [{ from: 0, to: 100 }, 99.2, null],
    [{ from: -5, to: 40 }, 100, { from: 0, to: 40 }],
    [{ from: 20, to: 45 }, 100, null],
    [{ from: 0, to: Number.POSITIVE_INFINITY }, 100, null],
    [{ from: 0, to: 40, by: 1 }, 100, null],
    [{ from: 'abc', to: 40 }, 100, null],
    [[0, 40], 100, null],
  ];
  expect(cases.map(([section, seconds]) => cleanSection(section, seconds))).toEqual(
    cases.map(([, , clean]) => clean),
  );
});
