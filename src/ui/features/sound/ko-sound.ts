/*
 * Holds the Korean texts of the sound panels, grouped by panel, with small functions where a name
 * or number goes into a sentence. Some groups also carry values that code works with, so their
 * keys and order matter beyond the wording. One function derives a short label from a clip's
 * design.
 */
import type { Design } from '#shared/project/project-types.ts';

export const SOUND_TEXTS = {
  kinds: '소리 종류',
  music: '배경음',
  effects: '효과음',
  narration: '나레이션',
  source: '영상 소리',
  sourceVolume: '소리 크기',
  overFull: '100%가 넘는 소리는 만든 영상에서 들려요',
  listen: (name: string) => `${name} 들어 보기`,
  stop: (name: string) => `${name} 그만 듣기`,
};

/**
 * The constant assertion keeps the values as literal types, so they can be checked against the
 * settings they stand for.
 */
export const VOICE_TEXTS = {
  title: '목소리 다듬기',
  choices: [
    { value: 'off', label: '그대로' },
    { value: 'standard', label: '기본' },
    { value: 'clear', label: '또렷하게' },
    { value: 'clean', label: '잡음 없이' },
  ],
  hint: '다듬은 목소리는 만든 영상에서 들려요',
  clean: '잡음 줄이기',
  cleaned: '영상을 만들 때 잡음을 줄일게요',
  isClean: '이미 잡음을 줄이고 있어요',
} as const;

export const PLATE_TEXTS = {
  title: '영상 속 음악',
  choices: { whole: '그대로', half: '반만', none: '빼기' },
  hint: '목소리는 두고 음악만 줄여요. 처음에는 필요한 파일(약 40MB)을 받아요',
  running: '음악을 빼는 중',
  // The number is printed as given, so 33.3 would show its decimals.
  progress: (percent: number) => `음악을 빼는 중 ${percent}%`,
  missing: '아직 음악을 빼지 않아서 원래 소리가 나와요',
  make: '음악 빼기',
  busy: '이미 음악을 빼고 있어요. 끝나면 다시 골라 주세요',
  noModel: '음악 빼기에 필요한 파일을 받지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
  unsupported: 'Intel 칩을 쓰는 Mac에서는 음악을 뺄 수 없어요',
  failed: '음악을 빼지 못했어요. 다시 해 주세요',
};

/**
 * The music browser builds its filters from the keys of `facets`, in this order. The `shelves`
 * values are offered along with the genres, and "mine" is the one it switches to after adding
 * files. The keys of `notAdded` have to match the reasons that adding files can return.
 */
export const MUSIC_TEXTS = {
  none: '아직 음악이 없어요. 아래에서 골라 주세요',
  remove: '배경음 빼기',
  volume: '음악 크기',
  fade: '처음과 끝을 부드럽게',
  ducking: '말할 때 음악 줄이기',
  gone: '이 음악 파일을 찾을 수 없어요. 다시 골라 주세요',
  unheard: '이 음악은 미리보기에서 들리지 않아요. 만든 영상에는 들어가요',
  broken: '이 음악을 재생하지 못했어요. 파일을 확인해 주세요',
  suggested: '이 클립에 어울려요',
  everyClip: '모든 클립에 골라 넣기',
  everyClipDone: (count: number) => `클립 ${count}개에 음악을 넣었어요`,
  auto: '배경음 넣기',
  browser: '모든 곡',
  count: (count: number) => `${count}곡`,
  search: '곡 이름이나 분위기로 찾기',
  facets: { genre: '장르', mood: '분위기', tempo: '빠르기', use: '쓰임', instrument: '악기', length: '길이' },
  shelves: [
    { value: 'favorites', label: '즐겨찾기' },
    { value: 'recent', label: '최근에 쓴 곡' },
    { value: 'mine', label: '내 음악' },
  ],
  mine: '내 음악',
  favourite: (name: string) => `${name} 즐겨찾기`,
  toFetch: '고르면 내려받아요',
  fetching: (percent: number) => `받는 중 ${percent}%`,
  offline: '인터넷에 연결하고 다시 골라 주세요',
  fetchFailed: '음악을 받지 못했어요. 다시 골라 주세요',
  nothing: '맞는 곡이 없어요',
  showAll: '모든 곡 보기',
  add: '내 음악 넣기',
  folder: '내 음악 폴더 열기',
  added: (count: number) => `내 음악에 ${count}곡을 넣었어요`,
  notAdded: {
    unsupported: '넣을 수 없는 종류의 파일이에요',
    unreadable: '파일을 읽을 수 없어요',
    unwritable: '저장하지 못했어요. 디스크에 자리가 있는지 봐 주세요',
  },
  put: (name: string) => `배경음으로 「${name}」 곡을 넣었어요`,
  noTracks: '넣을 수 있는 음악이 없어요',
  ai: 'AI에게 고르게 하기',
  aiInvalid: '자막이 있어야 고를 수 있어요',
  aiUnfit: '음악 없이가 나아요',
  aiNoClip: '음악을 고르는 동안 클립이 지워졌어요',
  aiLate: '그동안 직접 고른 음악을 그대로 뒀어요',
};

/**
 * `cutAway` takes the place of the time for an effect whose moment is no longer in the clip.
 */
export const EFFECT_TEXTS = {
  own: '이 클립의 효과음',
  browser: '효과음 고르기',
  hint: '+를 누르면 재생 막대 자리에 들어가요',
  category: '효과음 종류',
  search: '효과음 찾기',
  nothing: '맞는 효과음이 없어요',
  add: (name: string) => `${name} 넣기`,
  remove: (name: string) => `${name} 빼기`,
  cutAway: '잘린 곳',
  full: (most: number) => `효과음은 ${most}개까지 넣을 수 있어요`,
};

/** A short summary of the changes to the source's sound; null when there are none. */
export function soundSwitchesLabel({
  voiceEnhance,
  removeMusic,
  musicLevel,
  pauseAuto,
}: Design): string | null {
  // Other settings, such as "standard", add nothing to the label.
  const voice = voiceEnhance === 'clean' ? '잡음' : voiceEnhance === 'clear' ? '선명' : null;
  // Removal wins over the level, and a level other than exactly 0.5 isn't mentioned.
  const music = removeMusic ? '음악 뺌' : musicLevel === 0.5 ? '음악 반' : null;
  // "clean" alone gives "잡음 뺌". With the music removed it is shortened to "잡음·음악 뺌", and "clear"
  // with half the music gives "선명·음악 반".
  const label = voice === '잡음' && !music ? '잡음 뺌' : [voice, music].filter(Boolean).join('·');
  // Automatic pauses alone read "쉼 자동", and after "선명" they become "선명·쉼".
  if (pauseAuto) return label ? `${label}·쉼` : '쉼 자동';
  // With no parts, the joined text is empty and turns into null.
  return label || null;
}
