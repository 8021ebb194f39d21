import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { XmlDocument } from 'libxml2-wasm';
import { expect, test, vi } from 'vitest';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import type { RenderPlan } from '#shared/render/render-types.ts';
import { channelRig } from '../testing/channel-rig.ts';
import { editPoints, frameRateOf, xmlCaptionCues } from './edit-cuts.ts';
import { buildFcpxml, fcpFrameRate, timecodeFrames } from './fcpxml-export.ts';
import { pathUrlOf } from './timeline.ts';
import { registerTimelineChannels, type TimelineServices } from './timeline-channels.ts';
import { buildXmeml } from './xmeml-export.ts';

const NTSC = '30000/1001';
const read = (xml: string, path: string) =>
  XmlDocument.fromString(xml)
    .find(path)
    .map((node) => node.content);

test.each([
  [NTSC, 30, true],
  ['23.976', 24, true],
  ['25/1', 25, false],
  ['90000/1', 30, false],
  ['0/0', 30, false],
])('the rate %s has the timebase %i', (text, timebase, ntsc) => {
  expect(frameRateOf(text)).toEqual({ timebase, ntsc, fps: ntsc ? timebase / 1.001 : timebase });
});

test('sped cuts are rounded on their running total, and a cut without a frame is left out', () => {
  const cuts = [0, 2, 4].map((start) => ({ start, end: start + 1.01 }));
  const { points, totalFrames } = editPoints([{ start: 9, end: 9.01 }, ...cuts], 30, 1.5);
  expect([points.map(({ end }) => end), totalFrames]).toEqual([[20, 40, 61], 61]);
  expect(editPoints([{ start: 1.016, end: 3.5, rate: 0.8 }], 30, 1.25).points).toEqual([
    { in: 30, out: 105, start: 0, end: 75 },
  ]);
});

test('cues stay with their pictures, and go with a cut that has no frame', () => {
  const cuts = [
    { start: 10.01, end: 12 },
    { start: 20, end: 20.01 },
    { start: 30.01, end: 33.01, rate: 1.5 },
  ];
  const cues = [
    [0, 1.99],
    [1.991, 1.999],
    [2.5, 3.5],
  ].map(([start = 0, end = 0]) => ({ start, end, text: '' }));
  expect(xmlCaptionCues(cues, cuts, '30').flatMap(({ start, end }) => [start, end])).toEqual(
    [0.01, 2, 2.5067, 3.5067].map((second) => expect.closeTo(second, 3)),
  );
  expect(xmlCaptionCues([{ start: 2, end: 4 }], [{ start: 0, end: 20 }], '30', 1.5)).toEqual([
    { start: 2, end: 4 },
  ]);
});

test.each([
  ['01:00:00;00', NTSC, 107_892],
  ['01:00:00:00', NTSC, 108_000],
  ['00:01:00;02', NTSC, 1800],
  ['00:01:00;00', NTSC, 0],
  ['01:00:00;00', '25', 90_000],
  ['00:00:01:25', '25', 0],
])('the timecode %s at %s is frame %i', (text, rate, frames) => {
  expect(timecodeFrames(text, frameRateOf(rate))).toBe(frames);
});

test('a source without an even rate gets the usual one nearest to its average', () => {
  const rates = ['29.85', '29.99', '24.5'].map((average) =>
    fcpFrameRate({ r_frame_rate: '90000/1', avg_frame_rate: average }),
  );
  expect(rates).toEqual([NTSC, '30/1', '25/1']);
});

test('both timelines can be read whatever the names hold, also when the source could not be measured', () => {
  const input = {
    name: 'a\u0001 & <b>\ud800',
    sourcePath: "C:\\Users\\me\\a b'\u0002.mp4",
    sourceName: '우리 <가게>.mp4',
    frameRate: '30',
    segments: [{ start: 10, end: 20 }],
    speed: 1.5,
  };
  const xmeml = buildXmeml(input);
  expect(read(xmeml, '/xmeml/sequence/name')).toEqual(['a & <b>']);
  expect(new Set(read(xmeml, '//clipitem/name | //file/name'))).toEqual(new Set(['우리 <가게>.mp4']));
  expect(read(xmeml, '//pathurl')).toEqual(["file://localhost/C:/Users/me/a%20b'%02.mp4"]);
  expect(read(xmeml, '//video//clipitem/*[self::duration or self::in or self::out]')).toEqual([
    '400',
    '200',
    '400',
  ]);
  expect(read(xmeml, '//parameter[name="speed"]/value')).toEqual(['150', '150']);
  const fcpxml = buildFcpxml(input);
  expect(read(fcpxml, '//project/@name')).toEqual(['a & <b>']);
  expect(read(fcpxml, '//asset-clip/@start | //timept/@time | //timept/@value')).toEqual(
    '200/30s 0s 0s 40/3s 600/30s'.split(' '),
  );
  expect(pathUrlOf('/영/C:')).toBe('file://localhost/%EC%98%81/C%3A');
});

function timelineRig(changes: Partial<TimelineServices> = {}, endSeconds = 12) {
  const rig = channelRig();
  const video = {
    codec_type: 'video',
    width: 1080,
    height: 1920,
    r_frame_rate: NTSC,
    tags: { rotate: '90' },
  };
  registerTimelineChannels(rig.frame, {
    productName: '앱',
    createShortsRenderPlan: async () =>
      ({
        videoPath: '/v/원본.mov',
        playbackSpeed: 1,
        segments: [{ startSeconds: 10, endSeconds }],
      }) as RenderPlan,
    probeStreams: async () => ({
      streams: [video],
      format: { duration: '20', tags: { timecode: '01:00:00;00' } },
    }),
    computeCaptionRows: async () => ({
      rows: [{ startSeconds: 0, endSeconds: 1, text: '안녕' } as CaptionRow],
      playbackSpeed: 1,
      durationSeconds: 2,
    }),
    askSavePath: async ({ nameIn }) => join(rig.dir, await nameIn(rig.dir)),
    documentsDir: () => rig.dir,
    rememberMade: async () => {},
    ...changes,
  });
  return rig;
}

test('a silent phone video is written at the size it is shown, from its own timecode, with a read-me', async () => {
  const { dir, ask } = timelineRig();
  await ask('export-fcpxml', {
    candidate: { title: '...a/b' },
    captionStyle: 'none',
    thumbnailAt: 0,
    speed: 2,
    layers: [{ kind: 'blur', from: 0, to: 1, x: 0, y: 0, w: 1, h: 1 }],
  });
  expect(readdirSync(dir)).toEqual(['a_b 읽어 주세요.txt', 'a_b.fcpxml']);
  expect(readFileSync(join(dir, 'a_b.fcpxml'), 'utf8').split('\n')).toEqual(
    expect.arrayContaining([
      '<format id="r1" name="FFVideoFormat1080p2997" frameDuration="1001/30000s" width="1920" height="1080"/>',
      '<asset id="r2" name="원본.mov" start="107999892/30000s" duration="599599/30000s" hasVideo="1" hasAudio="0" format="r1">',
      '<asset-clip ref="r2" offset="0s" start="108300192/30000s" duration="60060/30000s" name="원본.mov"/>',
    ]),
  );
  expect(readFileSync(join(dir, 'a_b 읽어 주세요.txt'), 'utf8')).toContain(
    '- 원본: 원본.mov\n\n빠진 것 — 받는 편집기에서 다시 입혀요\n- 세로 화면 짜임새(자르기·배경·영상 모양)\n- 모자이크 — 가린 곳이 원본 그대로 보여요. 꼭 다시 가려 주세요\n- 썸네일 한 장\n\n가져오는 법\n',
  );
});

test("side files never replace the user's subtitles, and their failure is not the timeline's", async () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {});
  const { dir, ask } = timelineRig();
  writeFileSync(join(dir, '앱.srt'), 'mine');
  mkdirSync(join(dir, '앱 읽어 주세요.txt'));
  expect(await ask('export-xml', {})).toEqual({
    ok: true,
    cuts: 1,
    outputPath: join(dir, '앱.xml'),
    captionsPath: join(dir, '앱-2.srt'),
  });
  expect(readFileSync(join(dir, '앱.srt'), 'utf8')).toBe('mine');
  expect(readdirSync(dir)).toHaveLength(4);
});

test('nothing is written without a plan, without a frame, after a closed dialog or into a folder that is gone', async () => {
  const noPlan = timelineRig({ createShortsRenderPlan: () => Promise.reject(new Error()) });
  expect(await noPlan.ask('export-xml')).toEqual({ ok: false });
  expect(await timelineRig({}, 10.001).ask('export-fcpxml')).toEqual({ ok: false });
  expect(await timelineRig({ askSavePath: async () => null }).ask('export-xml')).toEqual({
    ok: false,
    canceled: true,
  });
  const gone = timelineRig({ askSavePath: async () => join(noPlan.dir, 'gone', 'a.xml') });
  await expect(gone.ask('export-xml')).rejects.toThrow('폴더가 없어졌');
});
