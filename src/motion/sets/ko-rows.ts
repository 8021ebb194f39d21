import { SET_KINDS, SET_THEMES, type SetKind, type SetTheme } from '../catalogue.ts';
import { field, items, type MotionField, type MotionRow, row } from '../row.ts';

export const THEMES: Record<SetTheme, [name: string, keywords: string]> = {
  clean: ['깔끔한 카드', '클린 심플 미니멀 흰색 기본'],
  noir: ['누아르', '느와르 사건 추리 미스터리 범죄 어두운'],
  neon: ['네온 간판', '네온사인 밤 파티 클럽 불빛'],
  film: ['옛날 필름', '추억 레트로 빈티지 사진 감성'],
  notebook: ['스프링 공책', '노트 공부 일기 필기 손글씨'],
  chalk: ['칠판', '분필 수업 강의 학교 교육'],
  magazine: ['잡지', '매거진 패션 화보 스타일 뷰티'],
  news: ['뉴스 자막', '방송 소식 보도 시사 앵커'],
  pixel: ['픽셀 게임', '도트 오락실 레트로 퀘스트 8비트'],
  pastel: ['파스텔', '귀여운 말랑 일상 브이로그 아기'],
  nature: ['초록 잎', '자연 숲 식물 캠핑 등산 힐링'],
  travel: ['여행 엽서', '편지 우표 비행기 항공 휴가'],
  recipe: ['레시피 카드', '요리 음식 재료 먹방 주방'],
  planner: ['플래너', '다이어리 계획 일정 할일 체크 루틴'],
  credits: ['영화 크레딧', '시네마 극장 출연 제작진 금빛'],
};

/** Boards divide their items into two parts when all of them have this format. */
const ITEM_HINTS: Partial<Record<SetTheme, string>> = {
  recipe: '재료와 양: 설탕 2큰술',
  credits: '역할과 이름: 연출 김하늘',
};

export const KINDS: Record<
  SetKind,
  [name: string, keywords: string, fields: (theme: SetTheme) => MotionField[]]
> = {
  intro: ['인트로', '시작 오프닝 제목', () => [field('제목', '오늘의 이야기'), field('부제')]],
  outro: [
    '아웃트로',
    '끝 엔딩 마무리 인사 구독',
    () => [field('끝인사', '끝까지 봐 줘서 고마워요'), field('부탁하는 말', '구독 · 좋아요')],
  ],
  chapter: ['챕터', '단락 소제목 번호 순서', () => [field('번호', '01'), field('제목', '첫 번째 이야기')]],
  board: [
    '정리판',
    '보드 요약 목록 리스트',
    (theme) => [field('제목', '한눈에 정리'), ...items('항목', 5, ['하나', '둘', '셋'], ITEM_HINTS[theme])],
  ],
};

export const SET_ROWS: readonly MotionRow[] = SET_THEMES.flatMap((theme) =>
  SET_KINDS.map((kind) => {
    const [themeName, themeWords] = THEMES[theme];
    const [kindName, kindWords, fieldsOf] = KINDS[kind];
    return row(
      `${kind}-${theme}`,
      `${themeName} ${kindName}`,
      `세트 ${themeWords} ${kindWords}`,
      ...fieldsOf(theme),
    );
  }),
);
