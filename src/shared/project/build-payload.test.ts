import { expect, test } from 'vitest';
import { edited, sampleProject } from '../testing/sample-project.ts';
import { buildPayload } from './build-payload.ts';
import type { EditCommand } from './edit-commands.ts';

const payloadAfter = (...commands: EditCommand[]) => buildPayload(edited(sampleProject, ...commands), 'clip');
const clipId = 'clip';
const a = { clipId, segmentId: 'a' };

test('a plain clip sends its cuts and lines, and no feature that it does not use', () => {
  const payload = payloadAfter();
  expect(Object.keys(payload ?? {}).sort()).toEqual([
    'candidate',
    'captionFontPreset',
    'captionOffsetY',
    'layout',
    'sourceAspectRatio',
    'videoPath',
  ]);
  expect(payload?.sourceAspectRatio).toBeCloseTo(16 / 9);
  expect(payload?.candidate?.segments?.[0]).toEqual({
    id: 'a',
    sourceStartSeconds: 0,
    sourceEndSeconds: 5,
    captions: [
      {
        id: 'a-w0',
        text: '오늘은 바다에 왔어요',
        startSeconds: 0,
        endSeconds: 2.5,
        words: [
          { text: '오늘은', from: 0, to: 0.5 },
          { text: '바다에', from: 1, to: 1.5 },
          { text: '왔어요', from: 2, to: 2.5 },
        ],
      },
      expect.objectContaining({ text: '정말 좋네요', startSeconds: 3 }),
    ],
  });
  expect(buildPayload(sampleProject, 'gone')).toBeNull();
});

test('edits of a cut reach the render under its names', () => {
  const { clips, ...rest } = sampleProject;
  const [first, ...others] = clips[0]!.segments;
  const captions = first!.captions.map((line, at) =>
    at === 1 ? { ...line, excluded: true as const } : line,
  );
  const project = { ...rest, clips: [{ ...clips[0]!, segments: [{ ...first!, captions }, ...others] }] };
  const changed = edited(
    project,
    {
      type: 'set-camera-angles',
      angles: [
        { id: 'side', path: '/side.mp4', name: '', offset: 1.5, durationSeconds: 9, width: 1, height: 1 },
      ],
    },
    { type: 'set-segment-angles', clipId, angles: { a: 'side' } },
    { type: 'set-design', clipId, design: { faceFollow: 'smooth' } },
    {
      type: 'set-segment-track',
      ...a,
      faceTrack: [[1, 0.5, 0.5, 0.2]],
      faceTrackGaps: [],
      faceAngle: 'side',
    },
    { type: 'edit-caption-text', clipId, captionId: 'a-w0', text: '바다!' },
    { type: 'set-caption-cues', clipId, captionId: 'a-w3', cues: [{ text: '정말 좋네요', from: 0, to: 1 }] },
    { type: 'set-caption-hidden', clipId, captionId: 'a-w0', hidden: true },
    { type: 'set-mirror', clipId, mirror: true },
    { type: 'set-mirror', ...a, mirror: false },
  );
  const cut = buildPayload(changed, clipId)?.candidate?.segments?.[0];
  expect(cut).toMatchObject({
    angle: { path: '/side.mp4', offset: 1.5 },
    faceInAngle: true,
    faceTrack: [[1, 0.5, 0.5, 0.2]],
    mirror: false,
    excludedCaptionIndexes: [1],
  });
  expect(cut?.captions?.map(({ hidden }) => hidden)).toEqual([true, undefined]);
  expect(cut?.captions?.[0]).not.toHaveProperty('words');
  expect(cut?.captions?.[1]).toMatchObject({ excluded: true, cues: [{ fromSeconds: 0, toSeconds: 1 }] });
});

test('title, brand, cards and background go where the render looks for them', () => {
  const payload = payloadAfter(
    {
      type: 'set-title',
      clipId,
      title: { line1: '바다', positionPreset: 'bottom-info', background: 'box', fontPreset: 'jua' },
    },
    { type: 'toggle-emphasis', clipId, keywordId: 'k', text: '바다', color: 'yellow' },
    { type: 'color-title-text', clipId, keywordId: 't', text: '여행', color: 'cyan' },
    { type: 'set-brand', clipId, brand: { name: '파도', color: '#AABBCC' } },
    { type: 'set-outro', clipId, outro: { enabled: true, message: '또 만나요', videoPath: '/end.mp4' } },
    { type: 'set-background', clipId, background: { kind: 'color', color: 'navy' } },
    { type: 'set-design', clipId, design: { endFade: false, voiceEnhance: 'clean', speed: 1.25 } },
  );
  expect(payload).toMatchObject({
    title: {
      mode: 'fixed',
      line1: '바다',
      positionPreset: 'bottom-info',
      emphasisKeywords: [{ text: '바다' }, { text: '여행' }],
    },
    emphasisKeywords: [{ text: '바다', color: 'yellow' }],
    textPositionPreset: 'bottom-info',
    titleBackground: 'box',
    titleFontPreset: 'jua',
    brandOverlay: { brandName: '파도' },
    ending: { mode: 'brand-info', brandName: '파도', message: '또 만나요' },
    endingVideo: { path: '/end.mp4' },
    canvasBackground: 'navy',
    effects: { fadeOut: false },
    audio: { voiceEnhancement: 'clean' },
    speed: 1.25,
  });
});

test('a translation stands beside the caption, or in its place with a font that can write it', () => {
  const translated: EditCommand = {
    type: 'set-caption-translations',
    clipId,
    entries: [{ captionId: 'a-w0', language: 'ar', text: 'مرحبا' }],
  };
  const shown = (captionBilingual: 'below' | 'only') =>
    buildPayload(
      edited(sampleProject, translated, { type: 'set-design', clipId, design: { captionBilingual } }),
      clipId,
    );
  expect(shown('below')).toMatchObject({ captionBilingual: 'below' });
  expect(shown('below')?.candidate?.segments?.[0]?.captions?.[0]).toMatchObject({
    text: '오늘은 바다에 왔어요',
    translation: { language: 'ar' },
  });
  expect(shown('only')).toMatchObject({
    captionFontFamily: 'Noto Sans Arabic',
    captionRtl: true,
    captionScale: 1.5,
  });
  expect(shown('only')).not.toHaveProperty('captionBilingual');
  const [line, other] = shown('only')?.candidate?.segments?.[0]?.captions ?? [];
  expect(line).toEqual({ id: 'a-w0', text: 'مرحبا', startSeconds: 0, endSeconds: 2.5 });
  expect(other?.text).toBe('정말 좋네요');
});
