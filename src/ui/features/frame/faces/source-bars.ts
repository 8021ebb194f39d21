// Cuts black bars off that belong to the video itself.
import { reframeAfterSourceCrop } from '#editing/place/reframe.ts';
import type { SourceCrop } from '#shared/project/project-types.ts';
import { BARS_TEXTS } from '../ko-frame.ts';
import { setDesign, spanOf } from './clip-edits.ts';
import type { PlaceWork, Subject } from './place-work.ts';
import type { TalkActions } from './talk-actions.ts';

export function createBarsActions(work: PlaceWork, talk: TalkActions) {
  const { finders, openClip, sourceNow, subjectNow, tell, edit, ask } = work;

  /** Without a crop, the black bars stay. */
  const applySourceCrop = (at: Subject, crop: SourceCrop | null, note?: string) =>
    edit(at, (clip, project) => {
      const { width = 0, height = 0 } = project.source ?? {};
      const reframed = reframeAfterSourceCrop(clip, crop, width / height);
      const cropped = { ...clip, design: { ...clip.design, sourceCrop: crop ?? undefined } };
      const dualFrame = talk.framesAfter(clip, cropped) ?? reframed.dualFrame;
      const design = { sourceCrop: crop, keepSourceBars: crop ? null : (true as const) };
      const framed = setDesign(clip.id, { ...design, ...(dualFrame && { dualFrame }) });
      return { commands: [...reframed.commands, framed], note };
    });

  async function cropSourceBars(): Promise<void> {
    const { segments } = openClip();
    if (segments.length === 0) return;
    const at = subjectNow();
    const answer = await ask('bars', () => finders().source.bars({ ...sourceNow(), ...spanOf(segments) }));
    if (answer.ok && answer.crop) await applySourceCrop(at, answer.crop, BARS_TEXTS.cropped);
    else tell(at, answer.ok ? BARS_TEXTS.none : BARS_TEXTS.failed);
  }

  return { cropSourceBars, keepSourceBars: () => void applySourceCrop(subjectNow(), null) };
}
