/** Small rules on which film, subtitle files and page must agree. */
import type { TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { normalizeTitlePayload } from './title-payload.ts';

/** The longest time that an attached intro or ending video takes. */
export const OUTRO_VIDEO_MAX_SECONDS = 10;

/** Said of a request without a usable cut, by whoever notices first. */
export const NO_CUTS_TEXT =
  'AI가 원본 영상 길이를 벗어난 컷을 제안했습니다. 자동 편집안을 다시 만들어 주세요.';

/** The title, and whether it stands on a card before the body. The card moves everything behind it. */
export function resolveIntroCover(payload: Pick<RenderPayload, 'title' | 'rotate' | 'introCover'>): {
  titlePayload: TitlePayload | null;
  introCoverEnabled: boolean;
} {
  const titlePayload = normalizeTitlePayload(payload.title, payload.rotate);
  return {
    titlePayload,
    introCoverEnabled:
      titlePayload !== null && (payload.introCover === true || titlePayload.mode === 'intro'),
  };
}

/** How long an attached video lasts in the file; 0 for one that can't be used. */
export function attachedVideoSeconds(media: Pick<MediaInfo, 'durationSeconds' | 'width'> | null): number {
  const seconds = media?.durationSeconds ?? 0;
  return seconds > 0 && (media?.width ?? 0) > 0 ? Math.min(OUTRO_VIDEO_MAX_SECONDS, seconds) : 0;
}
