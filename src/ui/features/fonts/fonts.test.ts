import { expect, test } from 'vitest';
import type { Clip, Design, Layer } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { fontPickOptions } from './font-options.ts';
import {
  captionFontText,
  type FontValue,
  fontResetCommands,
  fontsUsedKey,
  nameFontPatch,
  nameFontValueOf,
} from './font-use.ts';

const clip = sampleProject.clips[0] as Clip;
const text = (id: string, fontFamily: string) =>
  ({ id, kind: 'text', text: '글', from: 0, to: 1, x: 0, y: 0, fontFamily }) as Layer;

test('a removed font leaves every place that names it, and no other font does', () => {
  const project = edited(sampleProject, {
    type: 'set-design',
    clipId: clip.id,
    design: {
      captionFontFamily: 'Gone',
      translationFontFamily: 'Gone',
      title: { mode: 'fixed', fontFamily: 'Gone' },
      brand: { name: '파도', nameFont: 'Gone' },
      layers: [text('a', 'Gone'), text('b', 'Stays')],
    },
  });
  const count = (state: unknown) => JSON.stringify(state).split('"Gone"').length - 1;
  const reset = edited(project, ...fontResetCommands(project.clips, 'Gone'));
  expect([count(project), count(reset)]).toEqual([5, 0]);
  expect(fontsUsedKey(project)).toMatch(/^Gone\|Stays/);
  expect(fontsUsedKey(reset)).toMatch(/^Stays/);
});

test('a picker forgets a deleted font, unless it is the chosen one', () => {
  const mine = [
    { file: 'a.ttf', family: 'Gaegu', label: '개구체' },
    { file: 'broken.ttf', family: null, label: 'broken.ttf' },
  ];
  const recent = ['user:Gone', 'user:Gaegu', 'preset:jua', 'user:Gaegu', 'preset:none'];
  const options = (current: string) =>
    fontPickOptions(current, [{ value: 'jua', label: '둥글게' }], mine, recent);
  expect(options('user:Gone')).toMatchObject({
    extra: { label: 'Gone' },
    recent: [{ label: '개구체' }, { label: '둥글게' }],
    mine: [{ value: 'user:Gaegu' }],
  });
  expect(options('user:Gaegu').extra).toBeNull();
});

test.each<[language: string, design: Design, drawn: string]>([
  ['en', {}, '안녕'],
  ['en', { captionBilingual: 'only' }, 'Hello'],
  ['en', { captionBilingual: 'only', translationFontFamily: 'Lato' }, ''],
  ['ja', { captionBilingual: 'only' }, ''],
])('with a translation into %s and %j the caption font draws "%s"', (language, design, drawn) => {
  const captions = [
    { text: '안녕', translation: { language, text: 'Hello' } },
    { text: '숨김', hidden: true },
  ];
  expect(captionFontText({ design, segments: [{ captions }] } as Clip)).toBe(drawn);
});

test.each<[picked: FontValue, nameFont: string | null]>([
  ['preset:jua', 'Jua'],
  ['user:Gaegu', 'Gaegu'],
  ['preset:black-han', null],
])(
  "the channel's name is written in %s; in the captions' own font it goes on following them",
  (picked, nameFont) => {
    const design: Design = { captionFontPreset: 'black-han' };
    expect(nameFontPatch(picked, design)).toEqual({ nameFont });
    expect(nameFontValueOf({ ...design, brand: { nameFont: nameFont ?? undefined } })).toBe(picked);
  },
);
