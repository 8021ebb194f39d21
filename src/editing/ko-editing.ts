/** Texts about clips that the editor proposes and about changes that it made automatically. */
import type { SampleId } from '#projects/sample-list.ts';

/** Texts on the cards of proposed clips. */
export const PROPOSALS = {
  splitReason: '말이 이어지는 데까지 한 장면으로 묶었어요',
  ownPiece: '직접 고른 장면',
  found: '찾은 장면',
  foundReason: (terms: readonly string[]) => `‘${terms.join(', ')}’ 이야기가 나와요`,
  hookScene: '센 한마디로 시작',
  bundle: (count: number) => `장면 ${count}개 묶음`,
  genreFit: (genre: string) => `${genre}에 어울려요`,
} as const;

/** First words of the lines that hold the user's wishes. */
export const WISHES = { focus: '집중할 것', look: '분위기' } as const;

/** Shown as long as a text of a clip has a figure that was corrected in its captions. */
export const OUTDATED = (text: string) => `「${text}」에는 고치기 전 말이 남아 있어요`;

/** Shown as long as a clip's narration or dubbing says something else than its subtitles. */
export const OLD_VOICE = (title: string) =>
  `「${title}」의 목소리가 지금 자막과 달라요. 소리 탭에서 다시 만들어 주세요`;

/** Shown after an edit that changed more than the user asked for. Most take the number of caption lines. */
export const EDIT_NOTICES = {
  retimed: (lines: number) => `자막을 말에 맞추면서 고친 자막 ${lines}줄이 처음 말로 돌아갔어요`,
  shown: (lines: number) => `그사이 자막이 바뀌어서 ${lines}줄은 그대로 보여요`,
  hidden: (lines: number) => `자막 ${lines}줄을 숨겼어요`,
  reverted: (lines: number) => `컷이 바뀌어서 고친 자막 ${lines}줄이 처음 말로 돌아갔어요`,
  handLost: (lines: number) => `컷이 바뀌어서 시간을 정한 자막 ${lines}줄이 빠졌어요`,
  handLostImported: (lines: number) => `대본이 바뀌어서 시간을 정한 자막 ${lines}줄이 빠졌어요`,
  handLostRetimed: (lines: number) => `자막을 말에 맞추면서 시간을 정한 자막 ${lines}줄이 빠졌어요`,
  unhidden: (lines: number) => `컷이 바뀌어서 숨긴 자막 ${lines}줄이 다시 보여요`,
  unhiddenRetimed: (lines: number) => `자막을 말에 맞추면서 숨긴 자막 ${lines}줄이 다시 보여요`,
  voiceOff: () => '바꾼 목소리가 이제 화면과 맞지 않아요. 소리 탭에서 다시 만들어 주세요',
} as const;

export const SAMPLE_TEXTS: Record<SampleId, { title: string; kind: string }> = {
  'ko-review': { title: '환불하려던 텀블러, 3주 써 봤어요', kind: '제품 후기' },
  'ko-info': { title: '할 일 목록이 안 줄어드는 이유', kind: '짧은 강의' },
  'ko-talk': { title: '책 한 권만 파는 동네 책방', kind: '두 사람 대화' },
};
