/*
 * Holds the Korean wording of the photo film screens as constant tables, grouped by the part of
 * the interface that shows them. Fixed wording is a plain string, and wording that carries a name,
 * a count or a time is a function that builds the sentence. The tables typed as Record must cover
 * every key of their type, so a new text field or refusal reason doesn't compile until it has
 * wording here.
 */
import type { RefusalReason } from '#church/photo/requests.ts';
import type { PhotoTexts } from '#church/photo-stage/plan/photo-content.ts';

export const START = {
  title: '사진 영상',
  hint: '사진과 짧은 영상을 넣으면 음악에 맞춰 넘어가는 영상이 돼요',
  drop: '사진과 영상을 여기에 끌어다 놓으세요',
  pick: '사진 고르기',
  kinds: 'JPG, PNG, WebP 사진과 MP4, MOV, WebM 영상을 넣을 수 있어요',
  unsaved: '만들다 만 사진 영상',
  recent: '최근에 만든 사진 영상',
  recentHint: '열어서 고치고 새 영상으로 다시 만들 수 있어요',
  reopen: (name: string) => `${name} 다시 열기`,
  forget: (name: string) => `${name} 지우기`,
  forgetSure: '정말 지우기',
  unlisted: '최근에 만든 것을 불러오지 못했어요',
} as const;

export const WORK = {
  unnamed: '사진 영상',
  back: '나가기',
  tools: '사진 영상 꾸미기',
  tabs: { look: '템플릿', texts: '글', shot: '사진', music: '음악' },
  save: '영상 만들기',
  empty: '사진을 넣어 주세요',
  emptyHint: '여기에 끌어다 놓거나 아래의 「더 넣기」를 눌러 주세요',
  // Leaves out a kind that has no items, because a failed comparison yields false and the filter
  // drops it. 3 photos and 2 clips give 「사진 3장 · 영상 2개」, 3 photos alone give 「사진 3장」, and nothing
  // at all gives an empty string.
  count: (photos: number, clips: number) =>
    [photos > 0 && `사진 ${photos}장`, clips > 0 && `영상 ${clips}개`].filter(Boolean).join(' · '),
} as const;

export const PREVIEW = {
  label: '미리보기',
  play: '재생',
  pause: '일시 정지',
  place: '재생 위치',
  small: '미리보기는 작은 사진으로 보여 줘요',
  broken: '미리보기를 그리지 못했어요. 다른 템플릿을 골라 주세요',
} as const;

export const STRIP = {
  label: '사진 순서',
  add: '더 넣기',
  twin: '비슷한 사진',
  beyond: '너무 많아요',
  aside: (name: string) => `${name} (빼 둠)`,
} as const;

export const LOOK = { template: '템플릿', palette: '색', aspect: '화면 비율' } as const;
/**
 * LookTab writes these values into the content unchanged. Without the const assertion they would
 * widen to string and no longer fit the aspect's type.
 */
export const ASPECT_CHOICES = [
  { value: '9:16', label: '세로 9:16' },
  { value: '16:9', label: '가로 16:9' },
] as const;

export const FIELDS: Record<keyof PhotoTexts, { label: string; example: string }> = {
  title: { label: '제목', example: '예: 여름 수련회' },
  date: { label: '날짜', example: '예: 2025년 8월 14일 ~ 15일' },
  verse: { label: '말씀', example: '적으면 끝나기 전에 한 장면으로 보여 줘요' },
  reference: { label: '말씀 출처', example: '예: 시편 133:1' },
  name: { label: '이름표', example: '예: 김은혜 권사 (사진과 함께 보여요)' },
  years: { label: '이름 아래 한 줄', example: '예: 1941 ~ 2025' },
  church: { label: '교회 이름', example: '마지막 장면에 나와요' },
};

export const SHOT = {
  none: '아래에서 사진을 골라 주세요',
  noneHint: '한 줄 설명을 붙이거나, 끌어서 순서를 바꿀 수 있어요',
  caption: '한 줄 설명',
  earlier: '앞으로 옮기기',
  later: '뒤로 옮기기',
  remove: '빼기',
  start: '시작',
  length: '길이',
  sound: '영상 소리 넣기',
  silent: '소리가 없는 영상이에요',
  twin: (name: string) => `「${name}」 사진과 거의 같아서, 더 또렷한 쪽만 넣었어요`,
  // ShotTab passes MAX_SHOTS, so the number in the sentence follows the planner's limit.
  beyond: (most: number) => `한 영상에는 ${most}장까지 들어가요. 다른 사진을 빼면 이 사진이 들어가요`,
  takeBack: '이 사진도 넣기',
} as const;

export const MUSIC = {
  title: '고른 음악',
  none: '아직 음악이 없어요. 아래에서 골라 주세요',
  onBeat: '박자에 맞춰 장면이 넘어가요',
  remove: '음악 빼기',
  gone: '전에 고른 음악을 찾을 수 없어요. 다시 골라 주세요',
} as const;

/**
 * A job's stage is used directly as a key of this table, by jobTitle and JobProgress, so renaming
 * such a key breaks that lookup.
 */
export const JOB = {
  look: '사진을 살펴보고 있어요',
  // The sentence names the total first, the reverse of the arguments: 3 done of 12 reads 「12개 가운데
  // 3개」.
  looked: (done: number, total: number) => `${total}개 가운데 ${done}개`,
  scene: '영상을 만들고 있어요',
  join: '소리를 입히고 있어요',
  project: '작업을 열고 있어요',
  waiting: '준비하고 있어요',
  left: (time: string) => `${time} 남았어요`,
  stop: '그만두기',
  stopping: '멈추고 있어요',
} as const;

/**
 * Adds gone to the reasons of the request type, for a file that was accepted before and can't be
 * found now.
 */
export const REFUSALS: Record<RefusalReason | 'gone', string> = {
  kind: '넣을 수 없는 종류예요. JPG, PNG, WebP 사진이나 MP4, MOV, WebM 영상을 넣어 주세요',
  heic: 'HEIC 사진은 이 컴퓨터에서 열 수 없어요. 휴대폰의 카메라 설정에서 「높은 호환성」을 고르거나, 사진 앱에서 JPG로 내보내 주세요',
  unreadable: '파일을 읽을 수 없어요. 덜 받았거나 망가졌을 수 있으니 원본을 다시 가져와 주세요',
  'too-big': '사진이 너무 커요. 1억 2천만 화소보다 작게 줄여서 넣어 주세요',
  'hevc-broken': '이 컴퓨터에서 열 수 없는 HEVC 영상이에요. 「높은 호환성」(H.264)으로 내보내서 넣어 주세요',
  gone: '옮겼거나 지워서 읽을 수 없어요. 찾으면 「더 넣기」로 다시 넣어 주세요',
};

export const NOTICES = {
  refused: (count: number) => `${count}개는 넣지 못했어요`,
  gone: (count: number) => `전에 쓴 파일 ${count}개를 찾지 못했어요. 나머지는 그대로 열었어요`,
  already: '이미 들어 있는 사진이에요',
  lookStopped: '사진 넣기를 멈췄어요',
  lookFailed: '사진을 살펴보지 못했어요. 다시 넣어 주세요',
  unopened: '저장해 둔 내용을 읽을 수 없어요. 사진을 새로 골라 주세요',
  saveStopped: '영상 만들기를 멈췄어요. 고른 사진과 글은 그대로예요',
  saveFailed: '영상을 만들지 못했어요. 고른 사진과 글은 그대로이니 다시 해 주세요',
  missing: '파일을 찾을 수 없어서 영상을 만들지 못했어요',
  missingFile: '제자리에 돌려놓거나, 아래에서 빼고 다시 만들어 주세요',
  fonts: '템플릿의 글꼴을 찾을 수 없어요. 다른 템플릿을 고르거나 앱을 다시 설치해 주세요',
  windowGone: '영상을 그리던 작업이 도중에 꺼졌어요. 다른 앱을 닫고 다시 만들어 주세요',
  noProject: '작업을 저장하지 못했어요. 디스크에 자리가 있는지 보고 다시 만들어 주세요',
} as const;
