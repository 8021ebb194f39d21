export const MASK_TEXTS = {
  stop: '그만',
  again: '다시 찾기',
  stopped: '사람 찾기를 멈췄어요. 남은 컷은 배경이 그대로예요',
  failed: '사람을 찾지 못했어요. 다시 해 주세요',
  tooBusy: '화면이 너무 복잡해서 배경을 바꿀 수 없는 컷이 있어요. 그 컷은 「그대로」로 두세요',
  unsupported: '이 컴퓨터에서는 사람을 찾을 수 없어요. 「인물 뒤 배경」을 꺼 주세요',
  noProject: '작업이 지워져서 사람을 찾지 못했어요',
  noSource: '원본 영상을 읽을 수 없어서 사람을 찾지 못했어요',
} as const;
