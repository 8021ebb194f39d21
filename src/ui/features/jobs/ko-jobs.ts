import type { HeldKind } from '#shell/stores/held-results.ts';
import type { JobKind } from '#shell/stores/job-board.ts';
import type { QuitLoss } from '#shell/stores/quit-losses.ts';

interface JobTexts {
  running: string;
  done: string;
  failed: string;
}

export const JOB_TEXTS: Record<JobKind, JobTexts> = {
  transcribe: {
    running: '말을 글로 옮기는 중',
    done: '말을 글로 다 옮겼어요',
    failed: '말을 글로 옮기지 못했어요',
  },
  recommend: { running: '좋은 장면을 찾는 중', done: '좋은 장면을 찾았어요', failed: '장면을 찾지 못했어요' },
  longform: {
    running: '긴 영상을 다듬는 중',
    done: '긴 영상을 다듬었어요',
    failed: '긴 영상을 다듬지 못했어요',
  },
  render: { running: '영상을 만드는 중', done: '영상을 다 만들었어요', failed: '영상을 만들지 못했어요' },
  person: { running: '사람을 찾는 중', done: '사람을 찾았어요', failed: '사람을 찾지 못했어요' },
  ai: { running: 'AI로 만드는 중', done: 'AI로 다 만들었어요', failed: 'AI로 만들지 못했어요' },
  scratch: {
    running: '새 영상을 만드는 중',
    done: '새 영상을 다 만들었어요',
    failed: '새 영상을 만들지 못했어요',
  },
  model: {
    running: '필요한 파일을 받는 중',
    done: '필요한 파일을 다 받았어요',
    failed: '필요한 파일을 받지 못했어요',
  },
};

export const HELD_TEXTS: Record<HeldKind, string> = {
  transcript: '대본이 준비됐어요',
  recommend: '고를 장면이 준비됐어요',
  longform: '다듬은 영상이 준비됐어요',
};

export const JOB_LINES = {
  waiting: (ahead: number) => (ahead > 0 ? `앞에 ${ahead}개가 있어요` : '곧 시작해요'),
  percent: (label: string, percent: number) => `${label} ${percent}%`,
  stopped: '멈췄어요',
  renderOf: (clip: number, count: number) =>
    count === 1 ? JOB_TEXTS.render.running : `영상 만드는 중 ${clip}/${count}`,
  makingOf: (done: string, count: string) => `${done}/${count}`,
  countOf: (clip: number, count: number) => `${clip}/${count}편`,
  almost: '거의 다 됐어요',
  remaining: (time: string) => `${time} 남았어요`,
  seconds: (seconds: number) => `${seconds}초`,
  minutes: (minutes: number) => `${minutes}분`,
} as const;

export const PROGRESS_LABELS = { one: '영상을 만들고 있어요', preview: '미리보기를 만들고 있어요' } as const;

export const QUIT_TEXTS = {
  running: {
    film: '영상을 만들고 있어요.',
    file: '파일을 만들고 있어요.',
    download: '파일을 받고 있어요.',
    upload: '영상을 올리고 있어요.',
    speech: '말을 글로 옮기고 있어요.',
    analysis: '영상을 분석하고 있어요.',
    script: '아직 영상으로 만들지 않은 대본이 있어요.',
    recording: '아직 보내지 않은 녹음이 있어요.',
    typed: '쓰다 만 글이 있어요.',
    unsaved: '디스크에 자리가 없어서 아직 저장하지 못한 것이 있어요.',
    late: 'AI가 만들고 있는 것이 있어요.',
  } satisfies Record<QuitLoss, string>,
  close: {
    title: '하던 일을 멈추고 끌까요?',
    lost: '지금 끄면 처음부터 다시 해야 해요.',
    late: '지금 끄면 맡긴 것까지만 만들고, 하루 안에 다시 켜야 받을 수 있어요.',
    ends: '이 창을 그대로 두면 끝난 뒤에 저절로 꺼져요.',
    quit: '그냥 끄기',
  },
  reload: {
    title: '하던 일을 멈추고 새로고침할까요?',
    lost: '지금 새로고침하면 처음부터 다시 해야 해요.',
    late: '지금 새로고침하면 맡긴 것까지만 만들어요.',
    ends: '이 창을 그대로 두면 끝난 뒤에 저절로 새로고침해요.',
    quit: '그냥 새로고침',
  },
  /** Everything else that was ordered comes by itself. */
  again: '제목과 번역, 썸네일, 말로 고치기는 그때 한 번 더 눌러야 들어가요.',
  stay: '계속하기',
} as const;
