/*
 * Holds the Korean texts of the sticker picker and turns the reason of a failed emoji download
 * into a sentence for the user.
 */
import { reasonText } from '#ui/kit/words/ko-reasons.ts';

/**
 * The order of `tones` matters: the picker stores a tone as its index here and looks up its colour
 * by the same index.
 */
export const STICKER_TEXTS = {
  search: '스티커와 이모지 찾기',
  searchHint: '하트, 웃음, 화살표…',
  shelf: '종류',
  shelves: { 'built-in': '스티커', '2d': '이모지', '3d': '입체', anim: '움직임' },
  drawn: '글자와 표시',
  moving: '움직이는 스티커',
  favourites: '많이 쓰는 이모지',
  found: '찾은 이모지',
  groups: '이모지 묶음',
  tone: '피부색',
  tones: ['노란색', '하얀 피부', '연한 갈색 피부', '갈색 피부', '진한 갈색 피부', '검은색 피부'],
  otherLook: '넣으면 그림체가 조금 달라요',
  loading: '스티커를 불러오고 있어요',
  notLoaded: '스티커를 불러오지 못했어요',
  nothing: '찾는 스티커가 없어요',
  nothingHint: '다른 말로 찾아보세요',
  noPictures: '인터넷에 연결돼야 이모지가 보여요',
  again: '다시',
} as const;

const DAMAGED = '이모지가 제대로 오지 않았어요. 잠시 뒤에 다시 해 주세요';
const FAILURES: Record<string, string> = {
  offline: '이모지를 받지 못했어요. 인터넷 연결을 확인해 주세요',
  'bad-image': DAMAGED,
  'too-large': DAMAGED,
  changed: DAMAGED,
  blocked: DAMAGED,
  'convert-failed': '움직이는 그림을 만들지 못했어요. 다시 해 주세요',
  unwritable: '그림을 저장하지 못했어요. 디스크에 빈자리가 있는지 확인해 주세요',
};

/**
 * A reason such as `http-404` is matched by its prefix, whatever the status. Other reasons are
 * looked up in FAILURES first, then left to the general `reasonText`.
 */
export const stickerFailure = (reason = ''): string =>
  reason.startsWith('http-')
    ? '지금은 이 이모지를 받을 수 없어요. 잠시 뒤에 다시 해 주세요'
    : (FAILURES[reason] ?? reasonText(reason));
