// A recorded talk with three clips, for looking at the editor without the core (`editor.html`).
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { emptyProject, type Project, roundSeconds, type Transcript } from '#shared/project/project-types.ts';

/**
 * Counted per character of a word, punctuation included: ‘하셨어요?’ has five and lasts 0.85 s.
 */
const SYLLABLE_SECONDS = 0.17;
const WORD_GAP_SECONDS = 0.06;

/** What is said, and how long the speaker is silent after it. */
export const TALK: readonly (readonly [text: string, pause: number])[] = [
  ['오늘은 신입 면접 이야기를 해 볼게요', 0.5],
  ['제가 면접관으로 한 삼백 명쯤 봤는데요', 0.4],
  ['어 그러니까 음', 0.5],
  ['떨어지는 분들은 딱 하나가 똑같아요', 1.2],
  ['답을 외워서 오거든요', 0.3],
  ['외운 답은 두 번째 질문에서 바로 무너져요', 0.4],
  ['그래서 저는 꼭 이렇게 물어봅니다', 0.8],
  ['그때 왜 그렇게 하셨어요?', 0.4],
  ['겪어 본 사람은 여기서 눈이 달라집니다', 0.6],
  ['그럼 무엇을 준비하면 될까요', 0.9],
  ['자기 이야기 세 개만 깊게 준비하세요', 0.4],
  ['잘된 일 하나 망한 일 하나', 0.3],
  ['그리고 혼자서는 못 했을 일 하나요', 1.4],
  ['연봉 이야기는 언제 꺼내면 좋을까요', 0.4],
  ['먼저 꺼내면 진다는 말은 옛날 얘기예요', 0.5],
  ['이차 면접이 끝날 때 물어보는 게 제일 자연스러워요', 0.7],
  ['숫자는 범위로 말하고 이유를 꼭 붙이세요', 0.6],
  ['마지막으로 떨어진 다음에 할 일이 있어요', 0.4],
  ['메일 한 통이면 됩니다', 0.3],
  ['백 명 중에 한 명만 하더라고요', 1],
];

/**
 * Lays the sentences of `TALK` one after another on a single clock, `at`, and gives each word a
 * start and an end. Nothing is random, so every call returns the same times.
 */
export function talkTranscript(): Transcript {
  const transcript: Transcript = { language: 'ko', words: [], sentences: [] };
  const { words, sentences } = transcript;
  let at = 0.4;
  for (const [index, [text, pause]] of TALK.entries()) {
    const wordStart = words.length;
    for (const word of text.split(' ')) {
      // The first word has three characters: it runs from 0.4 to 0.91 s, and the next one starts
      // at 0.97 s.
      const end = roundSeconds(at + word.length * SYLLABLE_SECONDS);
      words.push({ index: words.length, text: word, start: at, end, p: 0.9 });
      at = roundSeconds(end + WORD_GAP_SECONDS);
    }
    // `split` returns at least one piece, so each sentence has a first and a last word.
    const first = words[wordStart]!;
    const last = words.at(-1)!;
    // `wordEnd` is the index of the last word itself, not one past it: the first sentence has six
    // words and spans 0 to 5.
    sentences.push({ index, text, start: first.start, end: last.end, wordStart, wordEnd: last.index });
    // Counts from the end of the last word, which replaces the word gap already added to `at`; the
    // pause is therefore exactly the one listed.
    at = roundSeconds(last.end + pause);
  }
  return transcript;
}

/** Returns the loudness curve of the talk, which is loud during its words. */
export function talkLevels(): number[] {
  const { words } = talkTranscript();
  // One entry per level step, up to a second past the last word, all quiet at first. The words are
  // then filled in as loud.
  const levels = new Array<number>(Math.ceil((words.at(-1)!.end + 1) / LEVEL_STEP_SECONDS)).fill(0.02);
  for (const { start, end } of words)
    levels.fill(0.7, Math.round(start / LEVEL_STEP_SECONDS), Math.round(end / LEVEL_STEP_SECONDS));
  return levels;
}

/**
 * Builds the project by running a list of commands through the reducer, starting from an empty
 * project. Ids and the creation time are fixed, so the result differs only by the playback
 * address.
 */
export function fixtureProject(playbackUrl: string): Project {
  const transcript = talkTranscript();
  // Sentences are counted from 0, like the rows of `TALK`. Cuts start 0.1 s before their first
  // sentence and end 0.25 s after their last, so between [1, 3] and [4, 5] 0.85 s of the 1.2 s
  // pause is left out.
  const at = (sentence: number) => transcript.sentences[sentence]!;
  /** Cuts from sentence to sentence, both included. */
  const clip = (clipId: string, title: string, ...cuts: (readonly [from: number, to: number])[]) =>
    ({
      type: 'add-clip',
      clipId,
      title,
      segments: cuts.map(([from, to], place) => ({
        id: `${clipId}-${place + 1}`,
        sourceStart: roundSeconds(at(from).start - 0.1),
        sourceEnd: roundSeconds(at(to).end + 0.25),
      })),
    }) as const;
  // Each keyword is a piece of one of the two title lines. If a line is reworded, its keyword has
  // to be changed with it.
  const titled = (clipId: string, line1: string, line2: string, keyword: string) =>
    [
      { type: 'set-title', clipId, title: { mode: 'fixed', line1, line2 } },
      { type: 'toggle-emphasis', clipId, keywordId: `${clipId}-keyword`, text: keyword, color: 'yellow' },
    ] as const;
  // Order matters: source and transcript come first, and each clip is added before the commands
  // that name its id.
  return [
    {
      type: 'set-source',
      source: {
        path: '/videos/talk.mp4',
        name: '신입 면접 특강.mp4',
        durationSeconds: roundSeconds(at(TALK.length - 1).end + 1),
        width: 1280,
        height: 720,
        fingerprint: '',
        playbackUrl,
      },
    } as const,
    { type: 'set-transcript', transcript } as const,
    clip('first', '떨어지는 사람들의 공통점', [1, 3], [4, 5], [6, 8]),
    ...titled('first', '면접 떨어지는 사람들의', '공통점 딱 하나', '떨어지는 사람'),
    clip('second', '이야기 세 개만 준비하세요', [9, 12]),
    ...titled('second', '면접 준비는', '이야기 세 개면 끝', '세 개'),
    clip('third', '연봉 얘기는 언제 꺼낼까', [13, 15], [16, 16]),
    ...titled('third', '연봉 얘기는', '언제 꺼낼까', '언제'),
  ].reduce(applyCommand, emptyProject('talk', '신입 면접 특강', '2026-01-01T00:00:00.000Z'));
}
