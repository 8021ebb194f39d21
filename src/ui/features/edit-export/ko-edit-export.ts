export const SAVE_FILE_TEXTS = {
  timeline: (cuts: number, hasCaptions: boolean) =>
    `컷 ${cuts}개${hasCaptions ? '와 자막을' : '를'} 저장했어요. 가져오는 법은 「읽어 주세요」에 있어요`,
  timelineAlone: (cuts: number) => `컷 ${cuts}개를 저장했어요`,
  noCuts: '보낼 컷이 없어요. 컷을 확인해 주세요',
  failed: '저장하지 못했어요. 다른 폴더에 다시 해 주세요',
  showFolder: '폴더 열기',
};
