// Texts of what stands around the stage.

export const VIEW_TEXTS = {
  aspect: '비율',
  minimap: '보는 곳',
  minimapTip: '끌거나 화살표 키로 보는 곳을 옮겨요',
  largest: '더 키울 수 없어요',
  whole: '화면이 다 보이고 있어요',
} as const;

export const stageZoomTip = (keys: readonly string[]): string =>
  `화면 크기 (${keys.filter(Boolean).join(' ')})\n보기만 커지고 영상은 그대로예요. 누르면 화면에 맞춰요`;

export const stageBoxTip = (locked: boolean): string =>
  locked ? '잠겨 있어요. 자물쇠를 풀면 옮길 수 있어요' : '눌러서 고치고 끌어서 옮겨요';

/** A long name without its middle; its end often tells it from others. */
export function middleEllipsis(text: string): string {
  const letters = [...text];
  if (letters.length <= 20) return text;
  const within = (list: string[], units: number) => {
    let length = 0;
    return list.filter((letter) => {
      length += letter.length;
      return length <= units;
    });
  };
  return `${within(letters, 9).join('')}…${within(letters.toReversed(), 10).reverse().join('')}`;
}
