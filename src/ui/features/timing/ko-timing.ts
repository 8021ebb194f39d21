import { reasonText } from '#ui/kit/words/ko-reasons.ts';

const CAUSES: Record<string, string> = {
  mismatch: '대본과 영상의 말이 많이 달라요',
  'audio-failed': '영상의 소리를 읽을 수 없어요',
  'media-missing': reasonText('no-source'),
};

export const TIMING = {
  passes: {
    ahead: '만들 클립의 자막부터 말에 맞추는 중',
    retime: '자막을 말에 맞추는 중',
    clip: '자막을 말에 딱 맞추는 중',
    rest: '나머지 자막도 말에 맞추는 중',
  },
  stop: '멈추기',
  stopped: '자막 맞추기를 멈췄어요',
  resume: '이어서 맞추기',
  failed: (reason: string) =>
    `${CAUSES[reason] ?? '자막을 말에 맞추지 못했어요'}. 자막은 지금 시간 그대로 만들어요`,
  again: '다시 맞추기',
  close: '닫기',
};

export const CONFIRM = {
  title: '아직 자막을 말에 맞추고 있어요',
  body: '지금 미리 보면 자막이 말과 조금 어긋날 수 있어요. 영상을 만들 때는 다 맞추고 나서 시작해요.',
  cancel: '기다리기',
  proceed: '그대로 미리보기',
};

const DOWNLOAD_FAILURES: Record<string, string> = {
  short: '받다가 끊겼어요. 다시 누르면 이어서 받아요',
  'hash-mismatch': '받은 파일이 온전하지 않아 지웠어요. 다시 받아 주세요',
};

export const ALIGNER = {
  title: '말에 딱 맞추기',
  offer: '파일을 한 번 받아 두면 한국어 자막이 낱말마다 소리에 딱 맞아요. 없어도 영상은 만들 수 있어요.',
  ready: '한국어 자막을 낱말마다 소리에 맞춰요.',
  lacks: {
    memory: '메모리가 12GB 이상인 컴퓨터에서 쓸 수 있어요.',
    runtime: 'Intel 칩을 쓰는 Mac에서는 쓸 수 없어요.',
  },
  download: '파일 받기',
  goOn: (size: string) => `이어서 받기 (${size} 받음)`,
  downloading: '파일을 받는 중',
  checking: '받은 파일을 확인하는 중',
  stop: '그만 받기',
  remove: '파일 지우기',
  reallyRemove: '한 번 더 누르면 지워요',
  notRemoved: '파일을 지우지 못했어요. 잠시 뒤에 다시 해 주세요',
  failed: (reason: string) => DOWNLOAD_FAILURES[reason] ?? reasonText(reason),
};
