import type { CommandType } from '#shared/project/edit-commands.ts';

export const HISTORY: {
  types: Partial<Record<CommandType, string>>;
  /** For design changes: the first pattern that matches a changed field decides. */
  design: readonly (readonly [RegExp, string])[];
  anyDesign: string;
  /** For all other commands: a word in the command's type decides. */
  families: readonly (readonly [string, string])[];
  anyEdit: string;
  start: string;
} = {
  types: {
    'add-clip': '클립 만듦',
    'duplicate-clip': '클립 복사',
    'rename-clip': '클립 이름 바꿈',
    'remove-clip': '클립 지움',
    'set-source': '영상 바꿈',
    'set-transcript': '대본 들여옴',
    'set-word-text': '낱말 고침',
    'set-sentence-text': '자막 고침',
    'precision-transcript': '자막을 말에 맞춤',
    'add-dictionary-entry': '사전에 넣음',
    'set-title': '제목 바꿈',
    'color-title-text': '제목 색 바꿈',
    'set-brand': '브랜드 바꿈',
    'set-background': '배경 바꿈',
    'set-intro': '앞 영상 바꿈',
    'set-outro': '끝 화면 바꿈',
    'set-thumbnail': '썸네일 바꿈',
    'toggle-emphasis': '돋보이는 말 바꿈',
    'set-emphasis': '돋보이는 말 바꿈',
    'apply-template': '템플릿 입힘',
    'set-mirror': '좌우 뒤집음',
    'set-rotate': '영상 돌림',
    'add-layer': '요소 넣음',
    'move-layer': '요소 순서 바꿈',
    'remove-layer': '요소 지움',
    'add-segment': '컷 넣음',
    'split-segment': '컷 나눔',
    'move-segment': '컷 옮김',
    'trim-segment': '컷 길이 바꿈',
    'remove-segment': '컷 지움',
    'delete-word-range': '말 잘라냄',
    'set-cold-open': '첫마디 바꿈',
    'set-segment-speed': '컷 속도 바꿈',
    'set-segment-transition': '전환 바꿈',
    'set-segment-transition-style': '전환 바꿈',
    'set-segment-transition-sound': '전환 바꿈',
    'add-caption': '자막 넣음',
    'edit-caption-text': '자막 고침',
    'set-caption-lyrics': '가사 바꿈',
    'set-caption-translations': '자막 번역',
  },
  design: [
    [/^(speed|silenceTrimMode|pauseAuto)$/, '속도 바꿈'],
    [/^(bgm|narration|sfx|sourceVolume|musicLevel|removeMusic|voiceEnhance|audioWave)$/, '소리 바꿈'],
    [/^(caption|emphasis|translation|fillCaptionGaps|maxLineChars|backgroundStrength)/, '자막 모양 바꿈'],
    [/^title$/, '제목 바꿈'],
    [/^layers$/, '요소 바꿈'],
    [/^aspect$/, '화면 비율 바꿈'],
    [/^(layout|video|dualFrame|face|sourceCrop|keepSourceBars|rotate|mirror|personBlur)/, '화면 바꿈'],
  ],
  anyDesign: '꾸밈 바꿈',
  families: [
    ['caption', '자막 바꿈'],
    ['segment', '컷 바꿈'],
    ['layer', '요소 바꿈'],
    ['sfx', '효과음 바꿈'],
  ],
  anyEdit: '편집',
  start: '처음',
};

export const HISTORY_PANEL = {
  name: '편집 기록',
  tip: '누르면 그때로 돌아가요',
  now: '지금',
  future: '되돌린 것',
  dropped: (count: number) => `더 오래된 기록 ${count}개는 남아 있지 않아요`,
} as const;
