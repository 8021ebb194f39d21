import type { TranscribeJob, TranscribeLanguage } from '#transcribe/types.ts';
import { waitText } from '#ui/features/jobs/job-lines.ts';

export const PREPARE = {
  title: '말을 글로 옮기고 있어요',
  leave: '홈으로 가도 계속 옮겨요.',
  starting: '준비하는 중',
  cancel: '그만두기',
  attach: '자막 파일로 시작',
  language: '말하는 언어',
  heard: '방금 들은 말',
  noneYet: '첫 문장을 듣는 중이에요',
  left: (seconds: number) => `${waitText(seconds)} 남았어요`,
  pieces: (done: number, of: number) => `${of}조각 중 ${done}조각`,
  opening: '작업을 여는 중',
  openFailed: '작업을 열지 못했어요',
  home: '홈으로',
  open: '열기',
} as const;

/** Texts about the speech model, which is downloaded once per computer. */
export const MODEL = {
  title: '음성 인식 파일을 받고 있어요',
  why: '처음 한 번만 받으면 돼요. 홈으로 가도 계속 받아요.',
  size: (received: string, total: string) => `${total} 중 ${received}`,
  failed: '음성 인식 파일을 받지 못했어요',
} as const;

export const PHASES: Record<TranscribeJob['phase'], string> = {
  audio: '영상에서 소리를 꺼내는 중',
  transcribing: '듣고 받아 적는 중',
  parsing: '문장으로 나누는 중',
  refilling: '빠진 말을 다시 듣는 중',
  aligning: '자막을 말에 맞추는 중',
};

export const LANGUAGES: Record<TranscribeLanguage, string> = {
  ko: '한국어',
  auto: '알아서 찾기',
  en: '영어',
  ja: '일본어',
  zh: '중국어',
  es: '스페인어',
  fr: '프랑스어',
  de: '독일어',
  vi: '베트남어',
  id: '인도네시아어',
  th: '태국어',
};

export const FAILED = {
  title: '말을 글로 옮기지 못했어요',
  noSound: '영상에서 말소리를 꺼내지 못했어요. 소리가 있는 영상인지 확인해 주세요',
  silent: '말소리가 들리지 않았어요',
  silentText: '다른 나라 말이면 말하는 언어를 바꿔서 다시 해 보세요.',
  stopped: '여기서 멈췄어요',
  stoppedText: '이어서 하거나, 가지고 있는 자막 파일로 시작할 수 있어요.',
  retry: '다시 시도',
  local: '이 컴퓨터에서 옮기기',
  attach: '자막 파일 넣기',
  skip: '자막 없이 계속',
} as const;

export const SUBTITLE_FILE = {
  pick: '자막 파일 고르기',
  read: (lines: number, matchPercent: number | null) =>
    matchPercent !== null && matchPercent < 70
      ? `자막 ${lines}줄을 읽었어요. 영상과 길이가 많이 달라요`
      : `자막 ${lines}줄을 읽었어요`,
  spread: (lines: number) => `글 ${lines}줄을 영상 길이에 맞춰 나눴어요`,
  empty: '이 파일에는 자막이 없어요',
  unsure: '이 영상의 자막이 맞나요?',
  use: '이 자막으로 시작',
  other: '다른 파일 고르기',
  otherKind: 'SRT, VTT, TXT 파일만 읽을 수 있어요',
} as const;
