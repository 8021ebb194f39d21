export const NOTICE = { levels: { info: '안내', warn: '주의', critical: '중요' }, okay: '확인' } as const;

export const VERSION_GATE = {
  title: '업데이트가 필요해요',
  versions: (running: string, needed: string) => `지금 버전 ${running} · 필요한 버전 ${needed}`,
  kept: '만들던 작업은 그대로 남아요.',
  working: '새 버전을 받는 중',
  restart: '곧 새 버전으로 다시 켜져요',
  busy: '하던 일이 끝나면 다시 눌러 주세요',
  manual: '내려받기 페이지에서 새 버전을 받아 설치해 주세요',
  failed: '업데이트하지 못했어요. 내려받기 페이지에서 받아 주세요',
  update: '업데이트',
  download: '내려받기 페이지',
  quit: '앱 끄기',
} as const;

export const INVITE_GATE = {
  title: '아직 초대받은 분만 쓸 수 있어요',
  body: '이 계정은 아직 초대받지 않았어요. 로그아웃하면 계정 없이 편집하고 내보낼 수 있어요.',
  logout: '로그아웃',
} as const;

/** `word` is the noun for a version of the application. */
const updateCopy = (word: string) => ({
  versionName: word === '판' ? '앱 판' : '버전',
  lineAvailable: `새 ${word} 있음`,
  lineDownloading: (percent: number) => `새 ${word} 받는 중 ${percent}%`,
  lineReady: `새 ${word} 준비됨`,
  lineReadOnly: '자동 업데이트 꺼짐',
  open: `새 ${word} 창 열기`,
  titleAvailable: (to: string | null) => `새 ${word}${to ? `(${to})` : ''}이 나왔어요`,
  now: (from: string) => `지금 쓰는 ${word} ${from}`,
  notesLabel: '바뀐 것',
  later: '나중에',
  update: '업데이트',
  titleDownloading: `새 ${word}을 받는 중이에요`,
  fromTo: (from: string, to: string | null) => (to ? `${from} → ${to}` : from),
  keepUsing: '받는 동안에도 계속 쓸 수 있어요',
  closeWindow: '창 닫기',
  titleReady: `새 ${word}을 다 받았어요`,
  readyLine: `다시 켜면 새 ${word}으로 바뀌어요 · 만들던 작업은 그대로 남아요`,
  busyLine: `하던 일이 끝나면 다시 켤 수 있어요 · 받은 새 ${word}은 그대로 있어요`,
  restart: '다시 켜서 바꾸기',
  titleError: `새 ${word}을 받지 못했어요`,
  retry: '다시 해 보기',
  titleReadOnly: '자동 업데이트가 꺼져 있어요',
  readOnly: (platform: string) =>
    platform === 'darwin'
      ? `앱을 응용 프로그램 폴더로 옮기면 새 ${word}을 저절로 받을 수 있어요`
      : `앱 폴더를 홈 폴더로 옮기면 새 ${word}을 저절로 받을 수 있어요`,
  close: '닫기',
});

export const UPDATE_COPY = updateCopy('버전');
