import {
  MAX_LINE_CHARS,
  MAX_LINES,
  WORSHIP_MAX_FILES,
  WORSHIP_MAX_SECONDS,
} from '#church/worship/worship-limits.ts';
import { backTo, cameBehind, neverCame, stillComing } from '#shared/ko-earlier.ts';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';

const MINUTES = WORSHIP_MAX_SECONDS / 60;
const NO_SPACE = '저장 공간이 모자라요. 이 컴퓨터의 빈 공간을 늘린 뒤 다시 해 주세요';

export const FILES = {
  title: '찬양 영상',
  about: '한 곡을 찍은 영상에 가사를 입혀요. 여러 대로 찍었다면 소리를 듣고 서로 맞춰 드려요',
  drop: '여기에 찬양 영상을 끌어다 놓으세요',
  pick: '영상 고르기',
  limits: `한 번에 ${WORSHIP_MAX_FILES}개까지, 하나에 ${MINUTES}분까지 · MP4 · MOV · MKV · MTS · WMV 등`,
  working: '영상을 가져와 소리로 맞추는 중',
  converting: '영상을 편집할 수 있게 바꾸는 중',
  stop: '멈추기',
  steps: [
    ['영상 넣기', '소리가 있는 가장 긴 영상이 기준이 되고, 나머지는 다른 카메라가 돼요'],
    ['가사 맞추기', '노래를 들으며 줄마다 Enter를 누르거나 AI에게 맡겨요'],
    ['영상 만들기', '가사가 자막으로 들어간 영상을 저장해요'],
  ],
  ready: (count: number) => `영상 ${count}개를 가져왔어요`,
  camera: (number: number) => `카메라 ${number}`,
  main: '이 영상의 소리를 써요',
  silent: '소리가 없어요',
  synced: '맞췄어요',
  camerasHelp:
    '영상은 카메라 1로 시작해요. 다른 카메라도 쓰려면 편집 화면에서 「나누기」로 컷을 나누고, 「화면」 탭의 「이 컷의 카메라」에서 골라 주세요',
  unsynced: '못 맞췄어요',
  unsyncedHelp: '소리로 맞추지 못한 카메라는 편집 화면의 「화면」 탭에서 시간을 직접 맞춰 주세요',
  skipped: '뺐어요',
  skippedHelp: '영상이 아니거나 열 수 없는 파일은 뺐어요',
  open: '가사 넣으러 가기',
  again: '다른 영상 넣기',
} as const;

export const fileFailures = (name = '') => ({
  'too-many': `영상은 한 번에 ${WORSHIP_MAX_FILES}개까지예요. 몇 개를 빼고 다시 넣어 주세요`,
  'too-long': `「${name}」 영상이 ${MINUTES}분을 넘어요. 찬양 부분만 잘라서 다시 넣어 주세요`,
  unreadable: '열 수 있는 영상이 없어요. 영상 파일인지 확인하고 다시 넣어 주세요',
  busy: '다른 파일을 바꾸고 있어요. 끝난 뒤에 다시 넣어 주세요',
  space: NO_SPACE,
  none: '영상을 가져오지 못했어요. 다시 넣어 주세요',
  unsaved: '작업을 저장하지 못했어요. 저장 공간을 확인하고 다시 넣어 주세요',
});

export const SHEET = {
  name: '가사',
  count: (timed: number, all: number) => `${all}줄 중 ${timed}줄 맞춤`,
  placeholder: '가사를 붙여 넣거나 적어 주세요.\n한 줄이 자막 하나가 돼요. 후렴은 부르는 만큼 적어요',
  edit: '가사 고치기',
  done: '다 적었어요',
  untimed: '–:––',
  unsure: '확인 필요',
  unsureCount: (count: number) => `확인 필요 ${count}줄`,
  heard: (text: string) => `들린 말: ${text}`,
  confirm: '맞아요',
  unshown: '영상에 없어요',
  showAgain: '빠진 가사 자막 다시 넣기',
  earlier: '0.1초 일찍',
  later: '0.1초 늦게',
  fromHere: '이 줄부터 맞추기',
} as const;

export const HAND = {
  start: '손으로 맞추기',
  noLines: '가사를 먼저 적어 주세요',
  help: '노래를 들으며, 줄이 시작될 때 눌러요',
  lastHelp: '마지막 줄이 끝날 때 한 번 더 눌러요',
  begin: '이 줄 시작',
  finish: '노래 끝',
  rest: '간주',
  restHelp: '부르던 줄을 여기서 끝내요',
  back: '한 줄 뒤로',
  stop: '그만',
  tooEarly: '앞 줄이 시작된 뒤에 눌러 주세요',
  done: '가사를 다 맞췄어요',
} as const;

export const AI = {
  title: 'AI로 맞추기',
  what: 'AI 가사 맞추기',
  modes: {
    sync: { label: '시간 맞추기', help: '적은 가사가 언제 나오는지 찾아요. 가사가 없으면 듣고 적어요' },
    transcribe: { label: '받아 적기', help: '노래를 듣고 가사를 새로 적어요. 고쳐도 시간은 따라와요' },
    fit: { label: '한 번에', help: '가사와 줄 나눔, 곡 제목까지 한 번에 맞춰요' },
  },
  hint: '곡 제목이나 자주 나오는 말 (쉼표로 3개까지)',
  focus: '부르는 사람에게 화면도 맞추기',
  sends: (withPicture: boolean) =>
    withPicture ? '소리와 작게 줄인 영상을 AI 서비스로 보내요' : '영상의 소리만 서버로 보내요',
  run: 'AI에게 맡기기',
  earlier: backTo('가사'),
  running: '노래를 듣는 중이에요. 몇 분 걸릴 수 있어요',
  coming: stillComing('가사'),
  cameBehind: cameBehind('가사'),
  busy: '가사를 맞추는 중이에요. 끝난 뒤에 다시 해 주세요',
  silent: '소리가 없는 영상이에요. 손으로 맞춰 주세요',
  tooLong: `가사는 한 줄에 ${MAX_LINE_CHARS}자, 모두 ${MAX_LINES}줄까지 맡길 수 있어요. 가사를 고쳐 주세요`,
  timed: (count: number) => `가사 ${count}줄을 맞췄어요`,
  noWords: '가사는 듣지 못했어요',
  framed: (count: number) => `화면을 컷 ${count}개로 맞췄어요`,
  notFramed: '화면은 맞추지 못했어요',
} as const;

export const AI_FAILURES = {
  off: 'AI 가사 맞추기는 지금 쉬고 있어요. 손으로 맞춰 주세요',
  no_words: '노래에서 가사를 듣지 못했어요. 가사를 적고 손으로 맞춰 주세요',
  invalid: '이 영상은 맡길 수 없어요. 찬양 영상 화면에서 영상을 다시 넣어 주세요',
  busy: AI.busy,
  lost: neverCame('가사'),
  space: NO_SPACE,
  waiting: SAVE_TEXTS.waiting,
  failed: '가사를 맞추지 못했어요. 다시 하거나 손으로 맞춰 주세요',
} as const;
