/** Small rules that exports, subtitle files and page share. */
import type { TitlePayload } from '#shared/render/caption-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { drawnTitle } from './title-payload.ts';

export const OUTRO_VIDEO_MAX_SECONDS = 10;

export const NO_CUTS_TEXT =
  'AI가 원본 영상 길이를 벗어난 컷을 제안했습니다. 자동 편집안을 다시 만들어 주세요.';

/** Returns the title and whether it has its own card before the clip. The card delays everything after it. */
export function resolveIntroCover(payload: Pick<RenderPayload, 'title' | 'rotate' | 'introCover'>): {
  titlePayload: TitlePayload | null;
  introCoverEnabled: boolean;
} {
  const titlePayload = drawnTitle(payload.title, payload.rotate);
  return {
    titlePayload,
    introCoverEnabled:
      titlePayload !== null && (payload.introCover === true || titlePayload.mode === 'intro'),
  };
}

/** Returns how many seconds of an attached video the export contains; 0 for an unusable one. */
export function attachedVideoSeconds(media: Pick<MediaInfo, 'durationSeconds' | 'width'> | null): number {
  const seconds = media?.durationSeconds ?? 0;
  return seconds > 0 && (media?.width ?? 0) > 0 ? Math.min(OUTRO_VIDEO_MAX_SECONDS, seconds) : 0;
}
