// Messages about what a layout chosen with one press has done.
export const PLACE_NOTES = {
  uncut: '화면을 자르지 않고 크게 — 흐린 바탕',
  noPair: '두 사람을 못 찾아 말하는 사람 중심으로',
  follows: '얼굴을 따라 세로로 꽉 채웠어요',
  noFace: '얼굴을 못 찾아 흐린 바탕으로 — 화면을 자르지 않아요',
  leftOnTop: '왼쪽 사람을 위에, 오른쪽 사람을 아래에 놓았어요',
  rightOnTop: '오른쪽 사람을 위에, 왼쪽 사람을 아래에 놓았어요',
} as const;

export const PRODUCT_NOTES = {
  none: '들고 있는 물건을 찾지 못했어요',
  only: '물건을 가운데에 크게 놓았어요',
  found: '물건을 위에, 사람을 아래에 놓았어요',
  away: (count: number) => `물건이 안 보이는 ${count}곳은 사람만 보여요`,
} as const;
