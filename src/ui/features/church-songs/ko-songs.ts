import { type Lyrics, SECTION_LINES, SONG_MAX, type Song } from '#ai/create/pick-song.ts';
import { backTo, cameBehind, neverCame, ofOtherAccount, orderAnew, stillComing } from '#shared/ko-earlier.ts';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { AI_FAILURES } from '#ui/features/ai-make/ko-ai-make.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';

type Names<Field extends keyof Song> = Record<Extract<Song[Field], string>, string>;

export const KINDS: Names<'kind'> = {
  theme: '교회 주제가',
  word: '말씀 찬양',
  worship: '예배 찬양',
  kids: '어린이 찬양',
  free: '자유 주제',
};
export const MOODS: Names<'mood'> = {
  ccm: '밝은 CCM',
  worship: '잔잔한 워십',
  hymn: '찬송가',
  kids: '동요',
  choir: '성가대 합창',
};
export const VOICES: Names<'voice'> = { male: '남성', female: '여성', mixed: '남녀 함께', kids: '어린이' };
export const LENGTHS: Names<'length'> = { '2m': '2분', '3m': '3분' };
export const EVENTS: Names<'event'> = {
  camp: '수련회',
  anniversary: '창립 기념',
  christmas: '성탄절',
  easter: '부활절',
  motto: '올해 표어',
  kids: '어린이 행사',
  youth: '청소년·청년 행사',
  other: '그 밖의 행사',
};
export const SECTIONS: Record<keyof Lyrics, string> = { verse1: '1절', chorus: '후렴', verse2: '2절' };

export const SONGS = {
  title: '찬양 만들기',
  hint: '어떤 노래인지 적고 가사를 다듬으면, AI가 두 가지로 불러 줘요',
  needsServer: '가사와 노래 만들기',
  busy: '하던 일이 끝나면 할 수 있어요',
} as const;

export const FORM = {
  title: '1. 어떤 노래인가요',
  kind: '종류',
  event: '행사',
  name: '교회 이름',
  say: '노래 속 이름',
  sayExample: '비우면 그대로',
  verse: '성경 구절',
  verseExample: '예: 여호와는 나의 목자시니 내게 부족함이 없으리로다',
  theme: '주제',
  optionalTheme: '주제 (없어도 돼요)',
  themeExample: '예: 함께 걷는 믿음의 길',
  mood: '분위기',
  voice: '목소리',
  length: '길이',
  needs: {
    name: '교회 이름을 적어 주세요',
    verse: '성경 구절을 적어 주세요',
    theme: '주제를 적어 주세요',
  },
  write: 'AI로 가사 쓰기',
  rewrite: '가사 새로 쓰기',
  coming: stillComing('가사'),
  lost: neverCame('가사'),
  came: cameBehind('가사'),
} as const;

export const LYRICS = {
  title: '2. 가사',
  hint: `직접 쓰거나 고쳐도 돼요. 절마다 ${SECTION_LINES.min}~${SECTION_LINES.max}줄, 한 줄에 ${SONG_MAX.line}자까지예요`,
  lineCount: (section: string) => `${section}을 ${SECTION_LINES.min}~${SECTION_LINES.max}줄로 적어 주세요`,
  longLine: (section: string, line: number) =>
    `${section} ${line}번째 줄을 ${SONG_MAX.line}자 안으로 줄여 주세요`,
  earlier: backTo('가사'),
  accompaniment: '목소리 없이 반주만',
  make: '노래 만들기',
  remake: '노래 다시 만들기',
  making: '노래를 만들고 있어요. 몇 분 걸릴 수 있고, 다른 화면에 가 있어도 돼요',
  coming: stillComing('노래'),
  lost: neverCame('노래'),
} as const;

export const TAKES = {
  title: '3. 들어 보고 고르기',
  hint: '노래를 새로 만들면, 여기 있던 노래는 보관함으로 옮겨 둬요',
  missed: '이번에는 한 가지만 만들어졌어요',
  unstored: '디스크가 꽉 차서 노래를 아직 저장하지 못했어요. 앱을 끄기 전에 자리를 비우면 저절로 저장돼요',
  names: ['첫 번째 노래', '두 번째 노래'],
  keep: '보관함에 넣기',
  kept: (file: string) => `보관함에 넣었어요: ${file}`,
  reveal: '폴더에서 보기',
  drop: '노래 버리기',
  dropAsk: '들어 본 노래를 버릴까요?',
  dropHint: '보관함에 넣은 노래와 가사는 그대로 남아요',
  dropYes: '버리기',
  cancel: '취소',
} as const;

const REASONS = {
  space: SAVE_TEXTS.waiting,
  account: ofOtherAccount('노래'),
  missing: orderAnew('이 노래는 이제 남아 있지 않아요'),
};

export const songFailureText = (reason = 'failed') =>
  (reason in REASONS ? undefined : AI_FAILURES[reason]) ?? churchReasonText(reason, REASONS);
