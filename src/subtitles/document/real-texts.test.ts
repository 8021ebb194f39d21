// Tests the way from cuts to the document with texts and clip lengths as users really have them.
import { expect, test } from 'vitest';
import { buildRenderCandidate } from '#captions/segment-captions.ts';
import { drawnTitle } from '#render/title-payload.ts';
import type { CaptionedCut, CaptionRenderOptions } from '#shared/render/caption-types.ts';
import { readPayload } from '#shared/render/read-payload.ts';
import { MEASURED } from '../testing/built-document.ts';
import { buildAssDocument } from './ass-document.ts';

/**
 * One cut covers the whole clip and takes the way through `buildRenderCandidate`. Warnings are
 * collected in a set, so a code that is reported several times appears once. A document without
 * text gives an empty string.
 */
function documentOf(seconds: number, captions: CaptionedCut['captions'], options: CaptionRenderOptions = {}) {
  const cut = { id: 'a', startSeconds: 0, endSeconds: seconds, durationSeconds: seconds, text: '', captions };
  const warnings = new Set<string>();
  const heard = { ...options, onCaptionWarning: (code: string) => warnings.add(code) };
  const { text } = buildAssDocument(
    buildRenderCandidate({}, [cut]),
    seconds,
    'blur-background',
    heard,
    MEASURED,
  );
  return { text: text ?? '', warnings: [...warnings] };
}

// NFD splits a syllable like 오 into two code points, which look the same but are not equal to the
// composed one.
test.each<[string, (text: string) => string]>([
  ['decomposed Korean', (text) => text.normalize('NFD')],
  ['a text with control characters', (text) => `\u0000${text}\u001b`],
])('%s gives the document of the plain text', (_, pasted) => {
  // Caption, words, title and keyword are all changed in the same way, so the keyword still has to
  // be found in the caption.
  const written = (typed: (text: string) => string) => {
    // The words start at 0, 1 and 4 seconds and last half a second, so there are pauses between
    // them.
    const words = ['오늘', '날씨가', '좋아요'].map((word, at) => ({
      text: typed(word),
      from: at * at,
      to: at * at + 0.5,
    }));
    return documentOf(6, [{ startSeconds: 0, endSeconds: 5, text: typed('오늘 날씨가 좋아요'), words }], {
      title: drawnTitle(
        readPayload({ title: { mode: 'fixed', line1: typed('맥에서 만든 파일 이름') } }).title,
      ),
      emphasisKeywords: [{ text: typed('날씨'), color: 'orange' }],
      captionAnimation: 'box',
    });
  };
  expect(written(pasted)).toEqual(written(String));
});

// 240 lines of one cue and 120 lines of two both come to 240 cues, of which 220 are drawn, so cues
// count and not lines. The clip of 600 seconds keeps all 500, so the limit is not the same for all
// lengths.
test.each([
  { seconds: 600, lines: 500, cues: 1, drawn: 500, warnings: [] },
  { seconds: 180, lines: 240, cues: 1, drawn: 220, warnings: ['captions-cut'] },
  { seconds: 180, lines: 120, cues: 2, drawn: 220, warnings: ['captions-cut'] },
])(
  '$lines lines of $cues cues in $seconds s give $drawn captions',
  ({ seconds, lines, cues, drawn, warnings }) => {
    const step = seconds / lines;
    const captions = Array.from({ length: lines }, (_, at) => ({
      startSeconds: at * step,
      endSeconds: (at + 1) * step,
      text: `말 ${at}`,
      cues: Array.from({ length: cues }, (_, cue) => ({
        text: `말 ${at}의 ${cue}`,
        fromSeconds: (cue * step) / cues,
        toSeconds: ((cue + 1) * step) / cues,
      })),
    }));
    const document = documentOf(seconds, captions);
    // Without a match the count is undefined, and the comparison fails instead of throwing.
    expect([document.text.match(/^Dialogue:.*,Default,/gm)?.length, document.warnings]).toEqual([
      drawn,
      warnings,
    ]);
  },
);

test('a letter that no font has gives a warning', () => {
  expect(documentOf(3, [{ startSeconds: 0, endSeconds: 2, text: 'مرحبا' }]).warnings).toEqual([
    'letters-missing',
  ]);
});
