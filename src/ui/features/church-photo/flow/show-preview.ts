import type { PageLook } from '#church/photo-stage/plan/photo-look.ts';
import type { StagePlan, StageScene } from '#church/photo-stage/plan/stage-plan.ts';
import { showPlan } from '#church/photo-stage/runtime/show-plan.ts';

/** The closing scene fades to black in its last 2.4 seconds. */
const BEFORE_DARK = 2.5;

async function fontSource(file: string): Promise<BufferSource> {
  const [bytes] = (await qxDesktop!.shorts.stage.fonts(file)).fonts;
  if (!bytes) throw new Error('no such font');
  return new Uint8Array(bytes);
}

export function showPreview(box: HTMLElement, plan: StagePlan, looks: readonly PageLook[], at: number) {
  const assets = looks.map(({ file, thumbUrl, video }) => [
    file,
    { photo: thumbUrl, proxy: video?.proxyUrl },
  ]);
  return showPlan(box, plan, Object.fromEntries(assets), { mode: 'preview', fontSource, at });
}

/** The moment when a scene is fully visible, before anything leaves. */
export function restingMoment({ part, start, seconds }: StageScene): number {
  if (part === 'close') return start + Math.max(0, seconds - BEFORE_DARK);
  return start + (part === 'name-plate' ? Math.min(2.5, 0.9 * seconds) : 0.85 * seconds);
}
