// Texts for importing videos: dropping a file, pasting a link, choosing a part of a long video, signing in.
import type { DriveLinkProblem } from '#projects/drive-link.ts';
import type { YouTubeLinkProblem } from '#projects/youtube-link.ts';
import type { FailCode } from '#shared/fail-codes.ts';
import { waitText } from '#ui/features/jobs/job-lines.ts';

export const INTAKE = {
  drop: '여기에 영상을 끌어다 놓으세요',
  dropNow: '놓으면 바로 시작해요',
  pick: '영상 고르기',
  formats: 'MP4 · MOV · MKV · WEBM · AVI',
  taking: (name: string) => `${name} 가져오는 중`,
  opening: '영상을 살펴보고 있어요',
  stop: '그만두기',
  stopped: '가져오기를 멈췄어요',
  /** Shown for a drop from a program that has no file yet, such as the photos of a Mac. */
  unreceived: '파일을 넘겨받지 못했어요. 영상을 컴퓨터에 저장한 뒤 다시 넣어 주세요',
  unsaved: '작업을 저장하지 못했어요. 디스크에 자리가 있는지 확인하고 다시 해 주세요',
  others: (count: number) => `영상은 한 번에 하나씩 가져와요. 나머지 ${count}개는 가져오지 않았어요`,
  arrived: (name: string) => `「${name}」 영상을 가져왔어요`,
  link: '유튜브나 구글 드라이브 링크 붙여넣기',
  linkGo: '가져오기',
  peeking: '링크를 살펴보고 있어요',
  downloading: '영상을 내려받는 중',
  merging: '화면과 소리를 합치는 중',
  almost: '거의 다 됐어요',
  early: '소리는 먼저 받아서 벌써 글로 옮기고 있어요',
  wholeInstead: '영상 길이를 알 수 없어서 고른 부분 대신 전체를 가져왔어요',
  left: (seconds: number) => `${waitText(seconds)} 남았어요`,
  elapsed: (clock: string) => `${clock} 지났어요`,
  cardClose: '닫기',
  ok: '알겠어요',
} as const;

/** Audio recordings are accepted in the church edition, too. */
export const CONVERSION = {
  drop: '여기에 설교 영상이나 녹음을 끌어다 놓으세요',
  formats: '영상 MP4 · MOV · MKV · MTS · WMV 등, 녹음 MP3 · M4A · WAV · AAC',
  audio: '녹음을 영상으로 바꾸는 중',
  remux: '영상을 편집할 수 있게 바꾸는 중',
  transcode: '영상을 편집할 수 있게 바꾸는 중',
  busy: '다른 파일을 바꾸고 있어요. 끝난 뒤에 다시 넣어 주세요',
} as const;

export const LINK_HINTS: Record<DriveLinkProblem | YouTubeLinkProblem | 'page' | 'file-open', string> = {
  'file-open': '이 파일은 열 수 없어요. 다른 영상으로 해 주세요',
  'drive-folder': '폴더 링크예요. 폴더 안의 영상 하나를 골라 그 링크를 붙여 넣어 주세요',
  'drive-home': '드라이브 첫 화면이에요. 영상 파일의 공유 링크를 붙여 넣어 주세요',
  'drive-other': '영상 파일 링크가 아니에요. 영상 파일의 공유 링크를 붙여 넣어 주세요',
  page: '영상 링크가 아니에요. 가져오기를 누르면 「영상 없이 만들기」에서 읽어요',
  channel: '채널 링크예요. 그 채널의 영상 하나를 열고 링크를 붙여 넣어 주세요',
  playlist: '재생목록 링크예요. 그 안의 영상 하나를 열고 링크를 붙여 넣어 주세요',
  'not-video': '영상 링크가 아니에요. 영상을 열고 주소를 붙여 넣어 주세요',
  'not-youtube': '유튜브나 구글 드라이브 링크만 가져올 수 있어요',
};

/** Messages for download errors that differ from the general ones. */
export const FAILED_LINKS: Record<'youtube' | 'drive', Partial<Record<FailCode, string>>> = {
  youtube: {},
  drive: { blocked: '오늘 이 파일을 받은 사람이 너무 많아요. 내일 다시 하거나 파일로 넣어 주세요' },
};

export const SECTION = {
  label: '가져올 부분',
  whole: '전체',
  part: '일부만',
  wholeLength: (clock: string) => `전체 ${clock}`,
  partLength: (from: string, to: string, length: string) => `${from} ~ ${to} · ${length}`,
  from: '시작',
  to: '끝',
  note: '고른 부분만 써서 더 빨리 시작해요',
  ask: '영상이 길어요. 얼마나 쓸까요?',
  goWhole: '전체로 시작',
  goPart: '이 부분으로 시작',
  back: '다른 영상',
} as const;

export const SIGN_IN = {
  title: '로그인하고 시작할까요?',
  text: '로그인하면 AI가 장면을 골라 줘요. 로그인 없이 직접 골라도 돼요.',
  noServer: '로그인했지만 이 앱에는 AI 서버가 없어요. 장면을 직접 고르면 돼요.',
  without: 'AI 없이 계속',
} as const;

export const STEPS = {
  label: '지금 단계',
  source: '영상 넣기',
  text: '글로 옮기기',
  pick: '장면 고르기',
  pickLong: '긴 영상 다듬기',
  edit: '편집하기',
  home: '홈',
} as const;
