import type { CapcutReason, FilledDraft } from '#exports/capcut/requests.ts';

export type CapcutStep = 'pickRoot' | 'retry' | 'video';

export const CAPCUT_TEXTS = {
  title: 'CapCut으로 보내기',
  lead: '빈 CapCut 프로젝트에 이 클립의 컷·자막·제목을 넣어 드려요.',
  guide: [
    'CapCut에서 새 프로젝트를 만들어요.',
    '아무것도 넣지 말고 CapCut을 완전히 꺼요.',
    '여기서 그 프로젝트를 골라요.',
  ],
  otherWay: '「영상+자막으로」는 프로젝트 없이 자막 없는 영상과 자막 파일을 만들어요.',
  find: '빈 프로젝트 찾기',
  finding: '빈 프로젝트를 찾고 있어요',
  list: '어느 프로젝트에 넣을까요?',
  fill: '이 프로젝트에 넣기',
  filling: '프로젝트에 넣고 있어요',
  done: (name: string) => `「${name}」에 넣었어요. CapCut을 열어 보세요`,
  counts: ({ cuts, captions, title }: FilledDraft['counts']) =>
    [`컷 ${cuts}개`, captions && `자막 ${captions}개`, title && '제목'].filter(Boolean).join(' · '),
  leftOut: 'CapCut에서 다시 입힐 것',
  version: (version: string) => `CapCut ${version}에서 만든 프로젝트예요.`,
  video: (percent: number) => `자막 없는 영상을 만들고 있어요 · ${percent}%`,
  videoDone: '다 만들었어요. 이 영상을 CapCut에 넣어 주세요',
  importCaptions: '자막은 텍스트 > 자동 자막 > 로컬 자막에서 옆에 있는 .srt를 가져와요.',
  atWork: '앞에서 시작한 것을 아직 만들고 있어요. 끝나면 다시 해 주세요',
  showFolder: '폴더 열기',
  showReadme: '안내문 폴더 열기',
  close: '닫기',
};

export const CAPCUT_STEPS: Record<CapcutStep, { label: string; act: string }> = {
  pickRoot: { label: 'CapCut 폴더 고르기', act: 'pick-root' },
  retry: { label: '다시 찾기', act: 'retry' },
  video: { label: '영상+자막으로', act: 'video' },
};

export const CAPCUT_REASONS: Record<CapcutReason, { line: string; next?: CapcutStep }> = {
  'no-root': { line: 'CapCut 프로젝트 폴더를 찾지 못했어요. 폴더를 직접 골라 주세요', next: 'pickRoot' },
  running: { line: 'CapCut이 켜져 있어요. 완전히 끈 뒤 다시 찾아 주세요', next: 'retry' },
  'no-empty': { line: '빈 프로젝트가 없어요. CapCut에서 새로 만들고 끈 뒤 다시 찾아 주세요', next: 'retry' },
  encrypted: {
    line: '이 CapCut은 프로젝트를 잠가 두어서 넣을 수 없어요. 영상과 자막 파일로 보내 주세요',
    next: 'video',
  },
  'not-capcut': {
    line: 'CapCut에서 만든 프로젝트가 아니에요. 영상과 자막 파일로 보내 주세요',
    next: 'video',
  },
  linked: {
    line: '프로젝트 안에 바로 가기가 있어서 넣지 않았어요. 다른 프로젝트를 골라 주세요',
    next: 'retry',
  },
  write: {
    line: '프로젝트에 쓰지 못해서 그대로 두었어요. 디스크에 자리가 있는지 확인해 주세요',
    next: 'retry',
  },
  'source-moved': { line: '원본 영상을 찾을 수 없어요. 원본을 먼저 다시 찾아 주세요' },
  failed: { line: '잘 안됐어요. 다시 해 주세요', next: 'retry' },
};
