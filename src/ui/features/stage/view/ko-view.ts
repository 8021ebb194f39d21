import type { Aspect } from '#shared/project/project-types.ts';
import { ASPECT_NAMES } from '#ui/editor/controls/ko-editor.ts';

export const VIEW_TEXTS = {
  aspect: '비율',
  minimap: '보는 곳',
  minimapTip: '끌거나 화살표 키로 보는 곳을 옮겨요',
  largest: '더 키울 수 없어요',
  whole: '화면이 다 보이고 있어요',
} as const;

const ASPECT_EXAMPLES: Record<Aspect, string> = {
  '9:16': '휴대폰을 세워서 꽉 차게 보는 영상',
  '16:9': '텔레비전이나 컴퓨터로 보는 긴 영상',
  '4:3': '발표 자료를 담은 강의',
  '1:1': '어디에 올려도 잘리지 않는 게시물',
  '4:5': '피드를 넘기다가 크게 보이는 게시물',
  '3:4': '휴대폰으로 세워 찍은 사진',
  '5:4': '가로로 찍은 장면을 올리는 게시물',
};

export const aspectTip = (aspect: Aspect): string =>
  `${ASPECT_NAMES[aspect]}\n예: ${ASPECT_EXAMPLES[aspect]}`;

export const stageZoomTip = (keys: readonly string[]): string =>
  `화면 크기 (${keys.filter(Boolean).join(' ')})\n보기만 커지고 영상은 그대로예요. 누르면 화면에 맞춰요`;

export const stageBoxTip = (locked: boolean): string =>
  locked ? '잠겨 있어요. 자물쇠를 풀면 옮길 수 있어요' : '눌러서 고치고 끌어서 옮겨요';

/** Shortens a long name in the middle, because the end often distinguishes it from others. */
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
