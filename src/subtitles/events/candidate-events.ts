/**
 * Builds a clip's caption events; all code uses this function. The look comes from the payload, and the speech pauses
 * from the render candidate. Without the pauses, times would differ from those of the film.
 */

import { captionEmphasisTags } from '#ass/ass-text.ts';
import { captionOptionsIn } from '#captions/caption-render-options.ts';
import type {
  CaptionEvent,
  CaptionRenderOptions,
  EmphasisKeyword,
  RenderCandidate,
} from '#shared/render/caption-types.ts';
import { captionWidthShare } from '../style/caption-width.ts';
import { buildCaptionEvents } from './build-caption-events.ts';

export function buildCaptionEventsForCandidate({
  candidate,
  options = {},
  ...clip
}: {
  candidate: Partial<Pick<RenderCandidate, 'captions' | 'captionsCut' | 'speechGaps'>> | null | undefined;
  /** The length of the clip's body. */
  duration: number;
  /** The clip's range, used to recognise caption times that are stored as source seconds. */
  clipStart: number;
  clipEnd: number;
  layout: string | undefined;
  emphasisKeywords?: readonly EmphasisKeyword[];
  options?: CaptionRenderOptions;
}): CaptionEvent[] {
  const onCut = () => options.onCaptionWarning?.('captions-cut');
  if (candidate?.captionsCut) onCut();
  return buildCaptionEvents({
    ...clip,
    captions: candidate?.captions ?? [],
    options: {
      ...captionOptionsIn(clip.layout, options),
      widthShare: captionWidthShare(clip.layout, options),
      speechGaps: candidate?.speechGaps ?? [],
      emphasisTags: captionEmphasisTags(options),
      onCut,
    },
  });
}
