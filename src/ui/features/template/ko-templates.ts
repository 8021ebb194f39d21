import { MAX_TEMPLATES } from '#shared/project/looks/template-check.ts';

export const PART_NAMES = { title: '제목', captions: '자막', frame: '화면' } as const;

export const LOST_NAMES = {
  font: '글꼴',
  background: '배경 이미지',
  logo: '로고',
  intro: '앞 영상',
  outro: '뒤 영상',
  music: '음악',
  layers: '고정 요소',
} as const;

export const MINE = {
  title: '내 템플릿',
  empty: '마음에 드는 모양을 저장해 두면 다른 클립에도 한 번에 입힐 수 있어요.',
  loading: '템플릿을 불러오고 있어요',
  corrupt: '저장한 템플릿 파일이 망가졌어요. 새로 저장하면 망가진 파일은 따로 남겨 둘게요.',
  unreadable: '저장한 템플릿을 지금은 읽을 수 없어요.',
  retry: '다시 읽기',
  isDefault: '기본',
  menu: (name: string) => `‘${name}’ 메뉴`,
  name: '템플릿 이름',
  copyOf: (name: string) => `${name} 복사본`,
  sampleTitle: ['제목은 이렇게', '눈에 띄어요'],
  sampleCaption: '자막은 이렇게 보여요',
} as const;

export const SAVE = {
  open: '지금 모양 저장',
  save: '저장',
  cancel: '취소',
  asDefault: '새 작업의 기본으로 쓰기',
  kept: '담아 둔 모양을 템플릿으로 저장',
  full: `템플릿은 ${MAX_TEMPLATES}개까지 둘 수 있어요. 안 쓰는 것을 지워 주세요`,
  saved: (name: string) => `‘${name}’ 템플릿을 저장했어요`,
  savedOnly: '템플릿은 저장했지만 기본으로 정하지 못했어요. 메뉴에서 다시 해 주세요',
  wrongField: (key: string) => `저장할 수 없는 값이 있어요 (${key}). 그 값을 바꾸고 다시 해 주세요`,
  gone: '이 템플릿은 이제 없어요',
  failed: '템플릿을 저장하지 못했어요. 다시 해 주세요',
} as const;

export const MENU = {
  makeDefault: '기본으로 정하기',
  unsetDefault: '기본에서 빼기',
  defaultHint: '새 클립이 이 모양으로 시작해요',
  overwrite: '지금 모양으로 덮어쓰기',
  sameLook: '지금 모양과 같아요',
  rename: '이름 바꾸기',
  duplicate: '복제하기',
  remove: '지우기',
  builtIn: '처음부터 들어 있는 템플릿이에요',
  edit: '이 모양에서 시작해 만들기',
  part: (part: string) => `${part}만 입히기`,
  again: (label: string) => `${label} · 한 번 더 눌러 주세요`,
  madeDefault: (name: string) => `새 클립은 이제 ‘${name}’ 모양으로 시작해요`,
  noDefault: '기본 템플릿을 뺐어요',
  overwritten: (name: string) => `‘${name}’ 템플릿을 지금 모양으로 바꿨어요`,
  renamed: '이름을 바꿨어요',
  removed: (name: string) => `‘${name}’ 템플릿을 지웠어요`,
} as const;

export const APPLY = {
  scope: '입힐 곳',
  one: '이 클립',
  all: (count: number) => `모든 클립 ${count}개`,
  done: (where: string, name: string, part?: string) =>
    `${where}에 ‘${name}’ ${part ? `${part} 모양만` : '모양을'} 입혔어요`,
  already: '이미 이 모양이에요',
  lost: (names: string) => `찾을 수 없어 뺀 것: ${names}`,
  directions: { look: '모양', all: '전부' },
  directionHelp: {
    look: '모양만 입혀요. 누르면 고정 요소, 속도, 음악, 앞 영상과 끝 화면까지 입혀요',
    all: '고정 요소, 속도, 음악, 앞 영상과 끝 화면까지 입혀요. 누르면 모양만 입혀요',
  },
} as const;

export const READER = {
  title: '따라 만들기',
  link: '따라 할 쇼츠 링크',
  linkHint: '마음에 드는 쇼츠 링크 붙여넣기',
  read: '링크에서 모양 읽기',
  noLink: '링크를 먼저 붙여 넣어 주세요',
  pictures: '이미지에서 모양 읽기',
  pickPictures: '이미지 고르기',
  picturesHint: '화면을 찍은 이미지를 4장까지 끌어다 놓아도 돼요',
  reading: '모양을 읽고 있어요. 1분쯤 걸려요',
  done: (name: string) => `‘${name}’ 템플릿으로 저장했어요`,
  failures: {
    invalid: '유튜브 영상 링크가 맞는지 확인해 주세요',
    pictures: '이미지를 읽지 못했어요. JPG, PNG, WebP 이미지를 4장까지 넣어 주세요',
    failed: '모양을 읽지 못했어요. 다른 링크나 이미지로 해 보세요',
    auth: '로그인하면 쓸 수 있어요',
    limit: SAVE.full,
    unsaved: '모양은 읽었지만 저장하지 못했어요. 디스크에 자리를 만들고 다시 해 주세요',
    unavailable: '지금은 모양을 읽을 수 없어요. 잠시 뒤에 다시 해 주세요',
  } as Record<string, string>,
} as const;

export const PAGE = {
  title: '템플릿',
  create: '새 템플릿',
  more: '더 보기',
  search: '템플릿 찾기',
  builtIn: '기본 제공',
  nothing: '맞는 템플릿이 없어요',
  nothingNext: '다른 이름으로 찾거나, 템플릿의 메뉴에서 분류를 골라 주세요',
  stage: '미리보기',
  opening: '견본 영상을 열고 있어요',
  noSample: '견본 영상을 열지 못했어요',
  shots: '견본 그림 저장',
  drawing: (done: number, count: number) => `견본 그림을 그리고 있어요 (${done}/${count})`,
  shotsSaved: (count: number) => `견본 그림 ${count}장을 다운로드 폴더에 저장했어요`,
  shotsFailed: '견본 그림을 저장하지 못했어요. 다시 해 주세요',
  back: '템플릿으로',
  save: '템플릿으로 저장',
  controls: '꾸밀 곳',
  unsaved: '저장하지 않고 나갈까요?',
  unsavedText: '꾸민 모양이 사라져요.',
  stay: '계속 꾸미기',
  leave: '나가기',
} as const;

export const CATEGORY = {
  all: '전체',
  add: '분류 추가',
  name: '분류 이름',
  more: (count: number) => `분류 ${count}개 더 보기`,
  less: '분류 접기',
  rename: (name: string) => `‘${name}’ 분류 이름 바꾸기`,
  remove: (name: string) => `‘${name}’ 분류 지우기`,
  empty: '분류 이름을 적어 주세요',
  duplicate: '같은 이름의 분류가 있어요',
  added: (name: string) => `‘${name}’ 분류를 만들었어요`,
  renamed: (from: string, to: string) => `분류 이름을 바꿨어요: ${from} → ${to}`,
  removed: (name: string, count: number) => `‘${name}’ 분류를 지웠어요. 템플릿 ${count}개는 그대로 있어요`,
} as const;
