/** The parts of a clip that another editor doesn't get, with their names for the user. */
import type { RenderPayload } from '#shared/render/render-payload.ts';

type EditTarget = 'xmeml' | 'fcpxml' | 'capcut';

/** The names, in the order in which the user reads them. */
export const LEFT_OUT_LINES = {
  frame: '세로 화면 짜임새(자르기·배경·영상 모양)',
  turn: '돌리기·좌우 뒤집기',
  cameras: '다른 카메라 — 모두 카메라 1로 넣었어요',
  title: '제목',
  layers: '요소(글·그림·스티커)',
  mosaic: '모자이크 — 가린 곳이 원본 그대로 보여요. 꼭 다시 가려 주세요',
  bgm: '배경음',
  narration: '나레이션',
  sfx: '효과음',
  transitions: '전환',
  pitch: '음높이 유지 — 빠르기 바꾼 컷 소리',
  intro: '처음 영상',
  cover: '표지 카드',
  thumbnail: '썸네일 한 장',
  ending: '끝 카드',
  brand: '채널 표시',
  faceFollow: '움직이며 얼굴 따라가기 — 컷마다 한자리에 맞춰 넣었어요',
} as const;

export type LeftOut = keyof typeof LEFT_OUT_LINES;

/** Whether another editor shows what the user has covered. */
export const hidesPlaces = ({ layers }: RenderPayload): boolean =>
  layers?.some(({ kind }) => kind === 'blur') ?? false;

export function xmlLeftOut(payload: RenderPayload, target: EditTarget): LeftOut[] {
  const sent = payload.candidate?.segments;
  const cuts = Array.isArray(sent) ? sent : [];
  const hasSpeed =
    (Number.isFinite(payload.speed) && payload.speed !== 1) ||
    cuts.some((cut) => typeof cut?.speed === 'number');
  const has: Record<LeftOut, unknown> = {
    frame: true,
    // Only a CapCut draft is turned, and none is mirrored.
    turn: (payload.rotate && target !== 'capcut') || payload.mirror || cuts.some((cut) => cut?.mirror),
    cameras: cuts.some((cut) => cut?.angle),
    title: payload.title,
    layers: payload.layers?.some(({ kind }) => kind !== 'blur'),
    mosaic: hidesPlaces(payload),
    bgm: payload.bgm,
    narration: payload.narration,
    sfx: payload.sfx?.length,
    transitions: cuts.some((cut) => cut?.transitionIn),
    pitch: target === 'xmeml' && hasSpeed,
    intro: payload.introVideo,
    cover: payload.introCover,
    thumbnail: typeof payload.thumbnailAt === 'number' || payload.thumbnailImage,
    ending: payload.ending || payload.endingVideo,
    brand: payload.brandOverlay,
    // Following a face is only lost in a CapCut draft, whose export adds this line itself.
    faceFollow: false,
  };
  return (Object.keys(LEFT_OUT_LINES) as LeftOut[]).filter((key) => has[key]);
}
