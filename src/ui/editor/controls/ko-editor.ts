// Texts of the editor itself: why controls are disabled, and the states of an export.

import type { Aspect } from '#shared/project/project-types.ts';
import { durationText } from '#shared/time-text.ts';
import type { PaletteHit } from './palette.ts';

/** Words that find the tabs in which letters are styled. */
export const LETTER_ALIASES = ['글꼴', '폰트', '글씨체', '색', '테두리', '그림자', 'font', 'color'];

/**
 * Three reasons concern pauses and must be told apart: `measuring` passes by itself, `unmeasured`
 * means the sound could not be read, and `noPauses` that nothing is long enough to shorten.
 */
export const OFF_TEXTS = {
  cutsLocked: '컷이 잠겨 있어요. 타임라인에서 자물쇠를 풀어 주세요',
  layersLocked: '요소가 잠겨 있어요. 타임라인에서 자물쇠를 풀어 주세요',
  noPlayback: '재생할 컷이 없어요',
  noCuts: '컷이 없어요',
  noUndo: '되돌릴 것이 없어요',
  noRedo: '다시 할 것이 없어요',
  busy: '지금 영상을 만들고 있어요',
  noSource: '원본 영상이 없어요',
  nothingPicked: '먼저 지울 것을 골라 주세요',
  measuring: '쉬는 곳을 찾고 있어요. 잠시 뒤에 눌러 주세요',
  unmeasured: '소리를 읽을 수 없어서 쉬는 곳을 찾지 못했어요',
  noPauses: '줄일 만큼 쉬는 곳이 없어요',
  absent: '지금은 쓸 수 없어요',
  failed: '하지 못했어요. 다시 해 주세요',
  lastCut: '하나 남은 컷은 지울 수 없어요',
} as const;

export const MAKE_TEXTS = {
  notLabelled: 'AI 표시를 넣지 못했어요. 올릴 때 직접 밝혀 주세요',
  done: '영상을 다 만들었어요',
  older: '만든 뒤에 클립을 고쳤어요',
  postOlder: '예약에는 고치기 전 영상이 있어요',
  failed: '영상을 만들지 못했어요',
  previewDone: '미리보기를 다 만들었어요',
  previewFailed: '미리보기를 만들지 못했어요',
  cutOff: '앱이 꺼져서 만들던 영상을 다 만들지 못했어요',
  unknownFailure: '까닭을 알 수 없어요. 다시 해 주세요',
  waiting: '자막을 말에 맞추고 나서 시작해요',
  // The title is that of the film waiting its turn, not of the one being made.
  next: (title: string) => `지금 만드는 영상이 끝나면 ‘${title}’ 영상을 만들어요`,
  // The title is that of the film given up; the one just asked for takes its place and is not
  // named.
  dropped: (title: string) => `기다리던 ‘${title}’ 영상은 취소하고, 방금 누른 것을 만들어요`,
  play: '재생',
  ofClip: (title: string, text: string) => `「${title}」 ${text}`,
  /** Names the clip last, because a long title would hide where its video was saved. */
  withClip: (text: string, title: string) => `${text} · ${title}`,
  showFolder: '폴더 보기',
  again: '다시 만들기',
  // For a film that is already saved; the next text announces the folder beforehand.
  doneIn: (folder: string) => `「${folder}」 폴더에 저장했어요`,
  goesTo: (folder: string) => `「${folder}」 폴더에 바로 저장해요`,
  move: '옮기기',
  notMoved: '옮기지 못했어요. 영상은 그대로 있어요',
  alreadyThere: '이미 그 폴더에 있어요',
  stillNotMoved: '썸네일은 옮기지 못했어요',
  retry: '다시 하기',
  cancel: '그만두기',
  close: '닫기',
  unmeasured: '소리를 읽을 수 없어서 쉬는 곳은 그대로 두었어요',
  pausesCut: (count: number) => `쉬는 곳 ${count}개를 줄였어요`,
} as const;

/**
 * `SAVE_TEXTS` below takes its `saved` text from here, so a change shows in both places.
 */
export const BAR_TEXTS = {
  home: '홈으로',
  saved: '저장됐어요',
  saving: '저장하는 중',
  unsaved: '저장 못 했어요',
  clips: '클립',
  clipName: '클립 이름',
  rename: '이름 바꾸기',
  copy: '복제하기',
  // Copying a copy adds the suffix once more: ‘A 복사본’ becomes ‘A 복사본 복사본’.
  copyOf: (title: string) => `${title} 복사본`,
  remove: '클립 지우기',
  removed: (title: string) => `‘${title}’ 클립을 지웠어요`,
  lastClip: '하나 남은 클립은 지울 수 없어요',
  exportMenu: '다르게 내보내기',
  panels: '편집 탭',
  panelWidth: '편집 탭 너비',
} as const;

/**
 * Named by what a shape is used for, not by its ratio. Each `Aspect` needs an entry, or the code
 * does not compile.
 */
export const ASPECT_NAMES: Record<Aspect, string> = {
  '9:16': '쇼츠 · 릴스',
  '16:9': '가로 영상',
  '4:3': '발표 화면',
  '1:1': '정사각형',
  '4:5': '피드',
  '3:4': '세로 사진',
  '5:4': '가로 피드',
};

export const HOME_TEXTS = {
  tip: '편집은 저절로 저장돼요',
  background: '나가도 영상은 계속 만들어요',
  // Warns that films still waiting will not be made after leaving, unlike the one in `background`,
  // which goes on.
  ask: (count: number) => `차례를 기다리는 영상이 ${count}개 있어요. 지금 나가면 만들지 않아요.`,
  go: '나가기',
  stay: '기다리기',
} as const;

/**
 * In both lists `label` is the text to show, while `value` is an identifier that must not be
 * translated.
 */
export const CLIP_LIST_TEXTS = {
  sort: '순서',
  sorts: [
    { value: 'made', label: '만든 순' },
    { value: 'score', label: '추천 순' },
    { value: 'short', label: '짧은 순' },
    { value: 'long', label: '긴 순' },
  ],
  filter: '보기',
  filters: [
    { value: 'all', label: '모두' },
    { value: 'todo', label: '만들 것' },
    { value: 'done', label: '다 만든 것' },
  ],
  changed: '만든 뒤 고침',
  exported: '영상을 만들었어요',
  others: '다른 장면으로 만들기',
  from: (clock: string) => `${clock}부터`,
} as const;

export const OPEN_TEXTS = {
  loading: '작업을 열고 있어요',
  failed: '작업을 열 수 없어요',
  noClip: '아직 클립이 없어요',
  noClipNext: '홈에서 쇼츠로 만들 장면을 골라 주세요',
} as const;

/**
 * `missing` is a file that can't be found, `other` a chosen file of a different length, and
 * `changed` only a warning to check the cuts.
 */
export const SOURCE_TEXTS = {
  missing: '원본 영상을 찾을 수 없어요',
  missingNext: '옮기거나 이름을 바꿨다면 다시 골라 주세요. 편집은 그대로 있어요.',
  find: '영상 고르기',
  finding: '영상을 확인하고 있어요',
  other: '길이가 다른 영상이에요. 이 작업의 원본을 골라 주세요',
  changed: '원본 영상이 그사이 바뀌었어요. 컷이 어긋나지 않았는지 봐 주세요',
} as const;

/**
 * Must stay below `BAR_TEXTS`: its `saved` is read while the module loads, and a `const` can't be
 * read before its declaration.
 */
export const SAVE_TEXTS = {
  saved: BAR_TEXTS.saved,
  failed: (reason: string) => `아직 저장하지 못했어요 · ${reason}`,
  retry: '다시 저장하기',
  waiting: '디스크에 자리가 없어요. 자리를 비우면 저절로 들어가요',
  leaveTitle: '저장하지 못한 편집이 있어요',
  leaveText: '지금 나가면 마지막으로 바꾼 것이 사라져요.',
  leave: '그래도 나가기',
  stay: '계속 편집하기',
} as const;

export const PALETTE_TEXTS: {
  title: string;
  hint: string;
  none: string;
  /**
   * Follows the sections a `PaletteHit` can have, without the empty case. A new section needs its
   * heading here to compile.
   */
  sections: Record<NonNullable<PaletteHit['section']>, string>;
} = {
  title: '할 일 찾기',
  hint: '무엇을 할까요? 첫 자음만 적어도 돼요',
  none: '찾는 것이 없어요. 다른 말로 적어 보세요',
  sections: {
    recent: '방금 쓴 것',
    tab: '편집 탭',
    play: '재생',
    cut: '컷',
    edit: '편집',
    view: '보기',
    make: '만들기',
  },
};

/**
 * `outside` spells out the limits of 0.5 and 2 as plain text, so it has to be changed by hand
 * together with them.
 */
export const SPEED_TEXTS = {
  title: '빠르기',
  scope: '어디에',
  scopes: [
    { value: 'cut', label: '이 컷만' },
    { value: 'clip', label: '모든 컷' },
  ],
  typed: '직접 적은 빠르기',
  keys: '위아래 화살표로 조금씩, Shift와 함께 크게 바꿔요',
  outside: '0.5배에서 2배까지 할 수 있어요',
  own: '이 컷은 따로 정한 빠르기로 재생돼요',
  cleared: '컷마다 정한 빠르기를 지우고 하나로 맞췄어요',
  pauses: '쉬는 곳',
  over: '이보다 오래 쉬면',
  keep: '이만큼 남기기',
  cutPauses: (count: number) => `쉬는 곳 ${count}개 줄이기`,
  auto: '영상 만들기 전에 알아서 줄이기',
  // The two branches end without a full stop because the common ending brings it. With 3 it begins
  // ‘3개를 줄였어요.’, with 0 ‘줄일 곳이 없었어요.’
  autoRan: (count: number) =>
    `${count > 0 ? `${count}개를 줄였어요` : '줄일 곳이 없었어요'}. 그 뒤에 넣은 장면도 줄이려면 껐다가 켜 주세요`,
  seconds: '초',
  less: (name: string) => `${name} 줄이기`,
  more: (name: string) => `${name} 늘리기`,
  least: '더 줄일 수 없어요',
  most: '더 늘릴 수 없어요',
} as const;

export const SILENCE_TEXTS = {
  title: '컷 앞뒤 다듬기',
  modes: { off: '그대로', light: '살짝', normal: '깔끔하게' },
  // Keeps two decimals, so 0.3 is shown as ‘0.30초’.
  seconds: (seconds: number) => `${seconds.toFixed(2)}초`,
  change({ deltaSeconds, places }: { deltaSeconds: number; places: number }) {
    // A change of less than 0.05 s either way counts as none, and then the number of places is not
    // told either.
    if (Math.abs(deltaSeconds) < 0.05) return '길이 그대로';
    const amount = durationText(Math.abs(deltaSeconds));
    // The sign is written here, which is why `durationText` gets the absolute value. For −3 s at 4
    // places the text is a minus sign, the duration and ‘ · 4곳’; with 0 places the last part is
    // left out.
    return `${deltaSeconds < 0 ? '−' : '+'}${amount}${places > 0 ? ` · ${places}곳` : ''}`;
  },
  hint: '컷의 처음과 끝을 말소리에 맞춰요. 만든 영상에서만 바뀌어요. 표지와 끝 화면은 뺀 길이예요.',
  longer: '잘린 말을 살리면 길어지기도 해요.',
} as const;

export const CAPTION_TEXTS = {
  learned: (wrong: string, right: string) => `다음부터는 이렇게 적을게요: ‘${wrong}’ → ‘${right}’`,
  // For a word the user entered in the dictionary by hand: that entry stays as it was.
  ownWord: (wrong: string, right: string) =>
    `내 사전에 직접 넣은 말은 그대로 뒀어요: ‘${wrong}’ → ‘${right}’`,
  // Either way the correction holds for this video only. `isFull` chooses the advice: remove
  // unused words from a full dictionary, or check the disk after a failed save.
  notLearned: (isFull: boolean) =>
    `이번 영상에서만 고쳤어요. ${isFull ? '내 사전이 꽉 찼으니 안 쓰는 말을 빼 주세요' : '내 사전에 저장하지 못했으니 디스크 자리를 확인해 주세요'}`,
  replaced: (count: number) => `${count}곳을 바꿨어요`,
} as const;

export const LINE_FIELD_LABEL = '자막 고치기';
