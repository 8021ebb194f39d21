/**
 * The one way to a clip's caption events. The look comes from the payload, the pauses of the speech from the
 * render candidate; a caller that gathered them itself and missed the pauses would show other times than the film.
 */

import { captionEmphasisTags } from '#ass/ass-text.ts';
import { getCaptionEventOptions } from '#captions/caption-render-options.ts';
import type {
  CaptionEvent,
  CaptionRenderOptions,
  EmphasisKeyword,
  RenderCandidate,
} from '#shared/render/caption-types.ts';
import { buildCaptionEvents } from './build-caption-events.ts';

export function buildCaptionEventsForCandidate({
  candidate,
  options = {},
  ...clip
}: {
  candidate: Partial<Pick<RenderCandidate, 'captions' | 'captionsCut' | 'speechGaps'>> | null | undefined;
  /** Length of the clip that the events are laid on. */
  duration: number;
  /** The bounds that the caption times are read against. */
  clipStart: number;
  clipEnd: number;
  layout: unknown;
  emphasisKeywords?: readonly EmphasisKeyword[];
  options?: CaptionRenderOptions;
}): CaptionEvent[] {
  const onCut = () => options.onCaptionWarning?.('captions-cut');
  if (candidate?.captionsCut) onCut();
  return buildCaptionEvents({
    ...clip,
    captions: candidate?.captions ?? [],
    options: {
      ...getCaptionEventOptions(clip.layout, options).eventOptions,
      speechGaps: candidate?.speechGaps ?? [],
      emphasisTags: captionEmphasisTags(options),
      onCut,
    },
  });
}
