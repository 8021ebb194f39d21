/*
 * Holds the Korean wording of the library and composes the messages that depend on counts, names
 * or reasons. Tables typed as a full `Record` over a union must cover it, so a new kind or use
 * fails type checking until it has a text. `dropSummary` and `libraryAddNotice` share the helpers
 * at the end and therefore explain failures and shortened pictures in the same words.
 */
import {
  type AddedFile,
  type LibraryAddResult,
  type LibraryKind,
  MAX_DROP_FILES,
  type UsageKind,
} from '#media/library/types.ts';
import { OUTRO_VIDEO_MAX_SECONDS } from '#render/cover-rules.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { AssetUse } from './asset-uses.ts';

export const SHELF_TEXTS = {
  views: '보관함 보기',
  mine: '내 파일',
  others: '다른 작업',
  add: '파일 넣기',
  kinds: '종류',
  list: '보관함의 파일',
  loading: '보관함을 열고 있어요',
  unread: '보관함을 열지 못했어요',
  retry: '다시 하기',
  empty: '아직 넣은 파일이 없어요',
  emptyNext: '이미지, 영상, 음악, 글꼴을 이 창에 끌어다 놓으세요. 한 번 넣으면 모든 작업에서 쓸 수 있어요.',
  noneOfKind: '이 종류는 아직 없어요',
  more: (count: number) => `${count}개 더 보기`,
  used: '쓰는 중',
  fresh: '새로',
  noHangul: '한글 없음',
  brokenFont: '읽을 수 없는 글꼴',
  moving: '움직이는 이미지',
  listen: '들어 보기',
  stop: '그만 듣기',
  remove: (name: string) => `${name} 지우기`,
  armed: '정말 지우기',
  removed: '휴지통으로 보냈어요',
  fontReset: '글꼴을 휴지통으로 보냈어요. 이 글꼴을 쓰던 글자는 기본 글꼴로 바뀌었어요',
  unremoved: '지우지 못했어요. 다시 해 주세요',
  hiddenHere: '뺐지만 이 작업이 쓰는 파일',
  showAgain: '보관함에 되돌리기',
  unshown: '되돌리지 못했어요. 다시 해 주세요',
  noOthers: '다른 작업에서 쓴 재료가 없어요',
  noOthersNext: '다른 작업에 넣은 이미지, 영상, 음악, 목소리가 여기에 모여요.',
  // An empty list falls back to the text for an unnamed project. Three names give the first one
  // followed by `외 2개`.
  from: ([first = '이름 없는 작업', ...rest]: readonly string[]) =>
    rest.length > 0 ? `${first} 외 ${rest.length}개` : first,
  voice: '목소리',
  takeVoice: '내 음악으로 가져오기',
  voiceTaken: '목소리를 내 음악에 넣었어요',
} as const;

/**
 * Leaves out `unknown`, which has no name to show and is handled by `hiddenText`.
 */
const USERS: Record<Exclude<UsageKind, 'unknown'>, string> = {
  projects: '작업',
  keep: '기억한 모양',
  templates: '템플릿',
};

/** For a file that stays on the disk because something uses it or may use it. */
export function hiddenText(usedIn: readonly UsageKind[]): string {
  // Unknown users are dropped from the names. `projects` together with `unknown` therefore
  // mentions projects only, while `unknown` alone or an empty list leads to the second message.
  const users = usedIn.flatMap((kind) => (kind === 'unknown' ? [] : USERS[kind]));
  return users.length > 0
    ? `보관함에서 뺐어요. 이 파일을 쓰는 ${users.join(', ')}은 그대로예요. 거기서도 빼면 휴지통으로 가요`
    : '보관함에서 뺐어요. 읽지 못한 작업이 쓸 수도 있어서 파일은 남겨 뒀어요';
}

export const KIND_NAMES: Record<LibraryKind, string> = {
  backgrounds: '배경 이미지',
  layers: '이미지',
  'brand-mark': '로고',
  thumbnails: '썸네일 이미지',
  videos: '영상',
  music: '음악',
  fonts: '글꼴',
};

/**
 * The shelf compares these values with a file's kind, so they must equal a `LibraryKind`. The
 * exceptions are `all` and `pictures`, which it treats separately. The literal types also form the
 * shelf's filter type.
 */
export const FILTERS = [
  { value: 'all', label: '전체' },
  { value: 'pictures', label: '이미지' },
  { value: 'videos', label: '영상' },
  { value: 'music', label: '음악' },
  { value: 'fonts', label: '글꼴' },
] as const;

export const USE_NAMES: Record<AssetUse, string> = {
  layer: '화면에 넣기',
  background: '배경',
  logo: '로고',
  thumbnail: '썸네일',
  intro: '앞에 붙이기',
  outro: '뒤에 붙이기',
  sfx: '효과음으로',
  bgm: '배경음으로',
  titleFont: '제목 글꼴로',
  captionFont: '자막 글꼴로',
};

/**
 * Has no text for `layer`, so code that announces a use must treat a new layer separately.
 */
export const USE_DONE: Record<Exclude<AssetUse, 'layer'>, string> = {
  background: '배경으로 깔았어요',
  logo: '로고로 넣었어요',
  thumbnail: '썸네일로 골랐어요',
  intro: '앞에 붙였어요. 만든 영상에서 보여요',
  outro: '뒤에 붙였어요. 만든 영상에서 보여요',
  sfx: '지금 보이는 곳에 효과음을 넣었어요',
  bgm: '배경음으로 깔았어요',
  titleFont: '제목 글꼴을 바꿨어요',
  captionFont: '자막 글꼴을 바꿨어요',
};

export const USE_TEXTS = {
  already: '이미 이렇게 쓰고 있어요',
  onlyLayer: '움직이는 이미지는 화면에만 넣을 수 있어요. 멈춘 이미지를 골라 주세요',
  noRoom: '이 구도에서는 배경이 보이지 않아요. 화면 탭에서 여백이 있는 구도를 골라 주세요',
  logoFailed: '로고로 쓰지 못했어요. 다시 해 주세요',
  // The part has to fit into the sentence as it is; `첫 장만` from `DROP_TEXTS`, for example, does.
  part: (part: string) => `움직이는 이미지의 ${part} 넣었어요`,
  thin: '아주 긴 이미지라 화면을 벗어나요',
  thinStill: (button: string) => `아주 긴 이미지예요. 「${button}」를 누르면 가운데만 남겨요`,
} as const;

/**
 * The length in `attachedHint` comes from the render rules, so the text follows when that limit
 * changes.
 */
export const PICK_TEXTS = {
  layers: { pick: '이미지 파일 고르기', none: '보관함에 넣은 이미지가 여기에 보여요.' },
  videos: { pick: '영상 파일 고르기', none: '보관함에 넣은 영상이 여기에 보여요.' },
  choose: '고르기',
  change: '바꾸기',
  drop: '빼기',
  lastLogo: '보관함의 로고 쓰기',
  attached: '앞뒤 영상',
  intro: '앞 영상',
  outro: '뒤 영상',
  attachedHint: `만든 영상의 앞과 뒤에 ${OUTRO_VIDEO_MAX_SECONDS}초까지 붙어요. 끝 화면을 끄면 뒤 영상도 빠져요.`,
  thumbnail: '이미지 고르기',
} as const;

/**
 * `placed`, `bgm`, `fonts` and `stored` are looked up by the names of the counts in a drop plan,
 * so they must be renamed together with those.
 */
export const DROP_TEXTS = {
  onStage: '놓으면 화면에 바로 넣어요',
  elsewhere: '놓으면 보관함에 넣어요',
  hint: '영상 위에 놓으면 화면에 바로 들어가요',
  adding: '보관함에 넣고 있어요',
  done: '넣었어요',
  placed: (count: number) => `화면에 ${count}개`,
  // Takes no count, because a drop sets one background track at most.
  bgm: () => '배경음',
  fonts: (count: number) => `글꼴 ${count}개`,
  stored: (count: number) => `보관함에 ${count}개`,
  firstFrame: '첫 장만',
  trimmed: '앞부분만',
  tooMany: `한 번에 ${MAX_DROP_FILES}개까지만`,
} as const;

/** Messages for reasons whose general message would be misleading. */
const ADD_REASONS: Record<string, string> = {
  unsupported: '이미지, 영상, 음악, 글꼴 파일만 넣을 수 있어요',
  'too-large': '파일이 너무 커요 (이미지 20MB, 글꼴 30MB, 음악 200MB, 영상 2GB까지)',
  'too-many-pixels': '이미지가 너무 커요. 5천만 화소 아래로 줄여 주세요',
  'too-large-converted': '이미지가 너무 무거워요. 더 작거나 짧은 것으로 해 주세요',
  'needs-mac': 'HEIC 사진은 JPEG로 저장해서 넣어 주세요',
  unwritable: '디스크에 자리가 있는지 확인해 주세요',
};

/**
 * The table comes first, and reasons that it doesn't list get the general text.
 */
const addReasonText = (reason: string) => ADD_REASONS[reason] ?? reasonText(reason);

export const notAddedText = (reason: string) => `넣지 못했어요 — ${addReasonText(reason)}`;

/** Empty when all files were added. */
export const failedFilesText = ({ failed }: LibraryAddResult) =>
  failed[0] ? `${failed.length}개 못 넣음 — ${addReasonText(failed[0].reason)}` : '';

/** Says how much of an animated picture was added; empty when it was added completely. */
export function takenPart(added: readonly Pick<AddedFile, 'firstFrame' | 'trimmed'>[]): string {
  // One shortened file is enough for the remark. If some pictures kept only their first frame and
  // others were trimmed, the first frame is mentioned, as it is the greater loss.
  if (added.some(({ firstFrame }) => firstFrame)) return DROP_TEXTS.firstFrame;
  return added.some(({ trimmed }) => trimmed) ? DROP_TEXTS.trimmed : '';
}

/**
 * Null means that nothing was added and nothing failed, so there is nothing to say. If only some
 * files failed, the text gives both counts but the reason of the first failure alone: one added
 * and one failed file give `1개 넣음 · 1개 못 넣음` and that reason.
 */
export function libraryAddNotice(result: LibraryAddResult): string | null {
  const { added, failed } = result;
  if (added.length === 0) return failed[0] ? notAddedText(failed[0].reason) : null;
  const part = takenPart(added);
  // Stays empty without a shortened picture, so no separator is left over.
  const mark = part && ` · ${part}`;
  return failed.length > 0
    ? `${added.length}개 넣음${mark} · ${failedFilesText(result)}`
    : `${added.length}개 넣었어요${mark}`;
}
