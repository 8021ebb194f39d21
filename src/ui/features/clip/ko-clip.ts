import type { BrandPlacement } from '#shared/project/project-types.ts';

export const CARD_TEXTS = {
  tour: '표지와 끝 화면은 이 작은 그림 그대로 영상에 들어가요. 썸네일은 영상이 아니라 채널에 떠요.',
  where: { cover: '영상 맨 앞', ending: '영상 맨 뒤', thumbnail: '채널에 뜨는 그림' },
  cover: '표지',
  coverOn: '영상이 시작하기 전에 제목만 잠깐 보여요.',
  coverOff: '켜면 제목을 영상 위에 두지 않고 맨 앞에 따로 보여 줘요.',
  coverNote: '채널에 뜨는 그림은 썸네일이에요.',
  toTitle: '제목 고치기',
  saveCover: '표지 그림 저장',
  ending: '끝 화면',
  endingOff: '영상이 끝난 뒤에 인사와 연락처를 보여 줘요.',
  noEnding: '인사말을 적어 주세요',
  message: '인사말',
  firstMessage: '봐 주셔서 고마워요',
  contact: '연락처나 주소',
  accent: '강조 색',
  thumbnail: '썸네일',
  thumbnailOf: {
    picture: '고른 그림으로 만들었어요.',
    title: '제목으로 만들었어요.',
    scene: '지금은 첫 장면이에요. 제목을 적으면 제목으로 만들어요.',
  },
  thumbnailNote: '저장해 두고 올릴 때 썸네일(커버)로 고르세요. 안 골라도 올릴 수 있어요.',
  ownPicture: '고른 그림 쓰기',
  saveThumbnail: '썸네일 저장',
  saved: '그림을 저장했어요',
  unsaved: '그림을 저장하지 못했어요. 다시 해 주세요',
} as const;

export const BRAND_TEXTS = {
  title: '브랜드',
  name: '채널 이름',
  cta: '덧붙일 말 (예: 구독해 주세요)',
  spots: '브랜드 자리',
  nameSize: '이름 크기',
  markSize: '로고 크기',
  color: '채널 색',
  colorHint: '색을 고르는 곳마다 맨 앞에 있고, 템플릿의 강조 색이 돼요',
  noColor: '빼기',
  nameColor: '이름 색',
  nameFont: '이름 글꼴',
  bandTaken: '이 구도는 아래에 글이 있어서 오른쪽 위에 놓여요',
} as const;

export const PLACEMENT_NAMES: Record<BrandPlacement, string> = {
  auto: '알아서 놓기',
  'top-left': '왼쪽',
  'top-center': '가운데',
  'top-right': '오른쪽',
  'bottom-left': '왼쪽',
  'bottom-center': '가운데',
  off: '영상에서 숨기기',
};

export const SPOT_TEXTS = { top: (name: string) => `위 ${name}`, bottom: (name: string) => `아래 ${name}` };

export const TURN_TEXTS = {
  title: '돌리기와 뒤집기',
  left: '왼쪽으로',
  right: '오른쪽으로',
  degrees: (degrees: number) => `${degrees}°`,
  mirror: '좌우 뒤집기',
  mirrorCut: '고른 컷만 뒤집기',
} as const;

export const FILM_TEXTS = {
  endFade: '끝에서 서서히 어두워지기',
  size: '크기',
  sizes: [
    { value: 'fhd', label: '1080p 크게' },
    { value: 'hd', label: '720p 작게' },
  ],
  fidelity: '화질',
  fidelities: [
    { value: 'standard', label: '보통' },
    { value: 'high', label: '더 곱게' },
  ],
} as const;
