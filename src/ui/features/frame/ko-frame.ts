import type { PlaceRest } from '#geometry/video-place.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';

const percent = (share: number) => `${Math.round(share * 100)}%`;

export const SCOPE_TEXTS = { label: '어디에', clip: '클립 전체', cut: '이 컷만' } as const;

export const FRAMING_TEXTS = {
  window: '원본에서 보이는 곳. 끌어서 옮겨요',
  free: '자유 배치',
  size: '크기',
  back: '제자리로',
  hint: '미리보기에서 영상을 끌어 옮길 수 있어요',
  percent,
} as const;

export const REST_TEXTS: Record<PlaceRest, string> = {
  dual: '두 화면일 때는 자유 배치를 쓸 수 없어요',
  face: '얼굴을 따라가는 동안에는 자유 배치를 쓸 수 없어요',
  card: '영상 카드를 쓰는 동안에는 자유 배치를 쓸 수 없어요',
  none: '자리를 읽을 수 없어요. 껐다가 다시 켜 주세요',
};

export const DUAL_TEXTS = {
  title: '위아래 두 화면',
  split: '나누기',
  cells: { top: '위', bottom: '아래' },
  zoom: (cell: string, zoom: number) => `${cell} 확대 ${zoom.toFixed(2)}배`,
  across: (cell: string) => `${cell} 가로 자리`,
  down: (cell: string) => `${cell} 세로 자리`,
  focus: '이 컷',
  focuses: { both: '둘 다', top: '위만', bottom: '아래만' },
} as const;

export const CARD_TEXTS = {
  title: '영상 카드',
  round: '둥근 모서리',
  border: '테두리',
  soft: '부드럽게',
  glass: '유리 틀',
  phone: '휴대폰 틀',
  borderColor: '테두리 색',
  auto: '자동',
  filled: '영상이 화면을 꽉 채워서 카드가 보이지 않아요',
  titleRoom: '제목 자리 넉넉하게',
} as const;

export const frameConflictText = (option: string) =>
  option === 'soft'
    ? '테두리·유리·휴대폰과는 같이 쓸 수 없어요 · 그걸 먼저 꺼 주세요'
    : '부드럽게와는 같이 쓸 수 없어요 · 부드럽게를 먼저 꺼 주세요';

export const BACKGROUND_TEXTS = {
  title: '배경',
  pictures: '배경 그림',
  own: '내 이미지',
  needsRoom: '고르면 구도가 「원본」으로 바뀌어요',
  pick: '배경 이미지 고르기',
  change: '이미지 바꾸기',
  remove: '이미지 빼기',
  dim: '어둡게',
} as const;

export const BACKGROUND_PICTURE_NAMES: Record<string, string> = {
  '01-sunset': '노을',
  '02-peach': '복숭아',
  '03-mint': '민트',
  '04-lavender': '라벤더',
  '05-ocean': '푸른 물결',
  '06-aurora': '오로라',
  '07-studio': '스튜디오',
  '08-paper': '종이',
  '09-kraft': '크라프트지',
  '10-chalkboard': '칠판',
  '11-grid': '모눈',
  '12-dots': '점무늬',
  '13-gingham': '체크무늬',
  '14-rays': '햇살',
  '15-bokeh-gold': '금빛 불빛',
  '16-bokeh-night': '밤 불빛',
};

export const PERSON_TEXTS = {
  title: '인물 뒤 배경',
  looks: { off: '그대로', blur: '흐리게', dim: '어둡게', mono: '흑백' },
  amount: '세기',
} as const;

export const WAVE_TEXTS = {
  title: '소리 파형',
  shape: '모양',
  styles: { wave: '물결', bars: '막대' },
  color: '파형 색',
} as const;

export const ANGLE_TEXTS = {
  title: '이 컷의 카메라',
  source: '원본',
  camera: (place: number) => `카메라 ${place}`,
  cameras: '다른 카메라',
  about: '같은 장면을 다른 카메라로도 찍었다면, 소리로 시간을 맞춰서 컷마다 골라 쓸 수 있어요.',
  add: '카메라 추가',
  added: '카메라를 넣고 소리로 시간을 맞췄어요',
  unsure: '카메라를 넣었어요. 비슷한 소리가 되풀이돼서 시간은 직접 맞춰 주세요',
  notSynced: '카메라를 넣었어요. 소리로는 맞추지 못해서 시간은 직접 맞춰 주세요',
  failed: '카메라를 넣지 못했어요. 다시 해 주세요',
  inStep: '맞춰짐',
  byHand: '직접 맞춤',
  outOfStep: '안 맞춰짐',
  offset: '시간 차이',
  offsetHelp: '원본보다 5초 먼저 찍기 시작했으면 5, 5초 늦게 시작했으면 -5를 적어 주세요.',
  remove: (name: string) => `${name} 빼기`,
  removed: '카메라를 뺐어요',
  uncovered: '이 카메라의 화면은 가려져 있지 않아요. 모자이크를 여기에 새로 놓아 주세요',
  misses: '이 카메라에는 이 컷이 다 찍혀 있지 않아요',
  showsSource: '고른 카메라에 이 컷이 다 찍혀 있지 않아서 원본이 나와요.',
} as const;

export const ANGLE_FAILURES: Readonly<Record<string, string | undefined>> = {
  'no-source': '원본 영상을 찾을 수 없어서 시간을 맞출 수 없어요',
  unreadable: '이 파일에서는 영상을 읽을 수 없어요. 다른 파일을 골라 주세요',
};

export const FACE_TEXTS = {
  title: '얼굴 따라가기',
  modes: { off: '끄기', track: '컷마다', punch: '번갈아 크게', smooth: '계속' },
  modeHelp: {
    off: '얼굴을 따라가지 않아요',
    track: '컷마다 얼굴이 잘 보이는 곳을 잡아요',
    punch: '컷마다 얼굴을 잡고, 한 컷 걸러 더 크게 보여 줘요',
    smooth: '얼굴이 움직이는 대로 화면이 부드럽게 따라가요',
  },
  maxZoom: '가장 크게',
  filled: '화면을 꽉 채우는 구도에서는 크기가 정해져 있어요',
  speaker: '말하는 사람',
  talk: '두 사람',
  product: '들고 있는 물건',
  layoutHelp: {
    speaker: '말하는 사람이 화면을 꽉 채워요',
    talk: '두 사람을 위아래 두 화면에 놓아요',
    product: '물건을 위에, 사람을 아래에 놓아요',
  },
  productFailed: '물건을 찾지 못했어요. 다시 해 주세요',
  follow: '따라갈 사람',
  pair: '위아래에 놓을 두 사람',
  person: (place: number) => `${place}번째 사람`,
  running: '얼굴을 찾는 중',
  progress: (ratio: number | null) =>
    ratio === null ? '찾는 중' : `찾는 중 ${runningPercent(100 * ratio)}%`,
  stop: '그만',
  framedByHand: '그동안 직접 맞춘 화면을 그대로 뒀어요',
  arrange: '찾은 얼굴에 맞추기',
  talkAnyway: '그래도 두 화면으로',
  noModel: '얼굴 찾기에 필요한 파일을 받지 못했어요. 인터넷 연결을 확인하고 다시 해 주세요',
  partial: '일부 컷은 끝까지 살펴보지 못했어요. 다시 해 주세요',
  unsupported: '지원 안 됨',
  notFound: '못 찾음',
  noFace: '얼굴 없음',
  busy: '이미 얼굴을 찾고 있어요. 끝나면 다시 눌러 주세요',
  stopped: '찾기를 멈췄어요',
  failed: '얼굴을 찾지 못했어요. 다시 해 주세요',
  picked: '고른 사람을 따라가요',
  otherCamera: '그 사람이 없는 컷에서는 가장 큰 얼굴을 따라가요',
  oneMore: '한 사람을 더 골라 주세요',
  split: (count: number) => `장면이 바뀌는 ${count}곳에서 컷을 나눴어요`,
} as const;

const NOT_SPLIT: Record<string, string> = {
  off: 'Intel 칩을 쓰는 Mac에서는 목소리를 나눌 수 없어요',
  busy: '다른 일이 끝난 뒤에 다시 눌러 주세요',
  model: '목소리 나누기에 필요한 파일을 받지 못했어요. 인터넷 연결을 확인해 주세요',
  'insufficient-disk': '디스크에 자리가 없어 목소리를 나누지 못했어요',
  cancelled: '말하는 사람 찾기를 멈췄어요',
};

export const TALK_TEXTS = {
  precise: '말하는 사람 정확히 나누기',
  preciseHelp: '이 클립의 소리를 서버에 보내 누가 말하는지 알아내요',
  running: '목소리를 나누는 중',
  queued: '말하는 사람을 찾는 중',
  switches: (count: number) =>
    count > 0 ? `말하는 사람을 따라 화면이 ${count}번 바뀌어요` : '말하는 사람을 화면에 꽉 채웠어요',
  bothFrames: (why: string) => `두 사람을 함께 보여 줘요. ${why}`,
  noWords: '말을 글로 옮긴 뒤에 말하는 사람을 찾을 수 있어요',
  oneVoice: '서로 다른 두 목소리를 찾지 못했어요',
  alike: '두 목소리가 비슷해서 나누지 못했어요',
  unsure: '누가 말하는지 확실하지 않아요',
  notSplit: (reason = '') => NOT_SPLIT[reason] ?? '목소리를 나누지 못했어요. 다시 해 주세요',
  tooLong: '20분이 넘는 클립은 정확히 나눌 수 없어요',
  notLabelled: (reason: string) =>
    NOT_SPLIT[reason] ?? '서버에서 말하는 사람을 나누지 못했어요. 잠시 뒤에 다시 해 주세요',
} as const;

export const UPRIGHT_TEXTS = {
  offer: (turn: number) =>
    turn === 180 ? '영상이 거꾸로 찍힌 것 같아요' : '영상이 옆으로 누워 있는 것 같아요',
  turn: '바로 세우기',
  turned: '영상을 바로 세웠어요',
} as const;

export const BARS_TEXTS = {
  title: '검은 띠',
  find: '찾아서 잘라내기',
  keep: '띠 그대로 두기',
  none: '검은 띠가 없어요',
  cropped: '검은 띠를 잘라냈어요',
  failed: '검은 띠를 찾지 못했어요. 다시 해 주세요',
} as const;
