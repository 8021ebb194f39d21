import type { CommandOf, EditCommand } from '../project/edit-commands.ts';
import { applyCommand } from '../project/project-reducer.ts';
import { emptyProject, type Project, type Transcript } from '../project/project-types.ts';

/** Four sentences with ten words in total. */
export const SENTENCES = ['오늘은 바다에 왔어요', '정말 좋네요', '다음에 또 올게요', '그럼 안녕히'] as const;

/** Makes a transcript with one sentence for each text. A word starts every second and lasts half a second. */
export function transcriptOf(...texts: string[]): Transcript {
  const transcript: Transcript = { language: 'ko', words: [], sentences: [] };
  for (const [index, text] of texts.entries()) {
    const wordStart = transcript.words.length;
    for (const word of text.split(' ')) {
      const place = transcript.words.length;
      transcript.words.push({ index: place, text: word, start: place, end: place + 0.5, p: 1 });
    }
    const wordEnd = transcript.words.length - 1;
    transcript.sentences.push({ index, text, start: wordStart, end: wordEnd + 0.5, wordStart, wordEnd });
  }
  return transcript;
}

export function edited(project: Project, ...commands: EditCommand[]): Project {
  return commands.reduce(applyCommand, project);
}

/** A project with one clip of two cuts: `a` from 0 to 5 s, `b` from 5 to 10 s. */
export const sampleProject: Project = edited(
  emptyProject('project', '바다', '2026-01-01T00:00:00.000Z'),
  {
    type: 'set-source',
    source: {
      path: '/sea.mp4',
      name: 'sea.mp4',
      durationSeconds: 20,
      width: 1920,
      height: 1080,
      fingerprint: '',
      playbackUrl: '',
    },
  },
  { type: 'set-transcript', transcript: transcriptOf(...SENTENCES) },
  {
    type: 'add-clip',
    clipId: 'clip',
    title: '바다',
    segments: [
      { id: 'a', sourceStart: 0, sourceEnd: 5 },
      { id: 'b', sourceStart: 5, sourceEnd: 10 },
    ],
  },
);

/** A measurement in the background that moves some words of the sample, and with them the edges of both cuts. */
export function wordsMeasured(by: number): CommandOf<'precision-transcript'> {
  const words = [2, 3, 9].map((index) => {
    const { text, start, end } = sampleProject.transcript!.words[index]!;
    return { index, text, start: start + by, end: end + by, confidence: 0.9, unknownChars: '' };
  });
  return { type: 'precision-transcript', words, ranges: [{ from: 0, to: 9 }], wordCount: 10 };
}
