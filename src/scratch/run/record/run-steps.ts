/** Determines the steps of a new flow and their order. */
import type { ScratchRunRequest, ScratchStep } from '#shared/scratch/run.ts';

/** Steps that have a request id. */
export const isServerStep = ({ kind }: { kind?: unknown }) =>
  kind === 'scratch' || kind === 'image' || kind === 'video';

export const spokenScenes = ({ plan }: Pick<ScratchRunRequest, 'plan'>) =>
  plan.scenes.flatMap(({ text }, scene) => (text.trim() ? scene : []));

/**
 * Returns the scene whose steps produce this scene's picture. It is the scene itself, unless it borrows another's
 * picture.
 */
export function stepSceneOf(
  { picks, scenes }: Pick<ScratchRunRequest, 'picks' | 'scenes'>,
  scene: number,
): number {
  const from = scenes[scene]?.imageFrom;
  return picks[scene] === 'image' && Number.isInteger(from) ? from! : scene;
}

/**
 * Returns the scene whose picture is the reference for later ones in a cartoon or clay flow, or -1 when the flow draws
 * none.
 */
export const firstPictureScene = (run: Pick<ScratchRunRequest, 'picks' | 'scenes'>) =>
  run.picks.findIndex((pick, scene) => pick === 'image' && stepSceneOf(run, scene) === scene);

export const imageOptionOf = ({ cheapImage, look, bundle }: ScratchRunRequest) =>
  cheapImage && look === 'photo' ? 'image-cheap' : bundle ? 'scratch' : 'basic';

const stepOf = (kind: ScratchStep['kind'], scene: number, more?: Partial<ScratchStep>): ScratchStep => ({
  key: `${kind === 'scratch' ? 'voice' : kind}-${scene}`,
  kind,
  scene,
  ...more,
  status: 'todo',
});

function voiceSteps(run: ScratchRunRequest): ScratchStep[] {
  const lines = spokenScenes(run);
  if (run.voiceOne && lines.length > 0)
    return [stepOf('scratch', lines[0]!, { key: 'voice-all', option: 'voice-all', lines })];
  return lines
    .filter((scene) => !run.scenes[scene]?.voicePreview)
    .map((scene) => stepOf('scratch', scene, { option: 'voice' }));
}

function materialSteps(run: ScratchRunRequest): ScratchStep[] {
  const isPhotoLook = run.look === 'photo';
  const first = firstPictureScene(run);
  const option = imageOptionOf(run);
  const steps = run.picks.flatMap((pick, scene) => {
    const { preview, productScene, place } = run.scenes[scene]!;
    if (pick === 'video') return [];
    if (pick === 'i2v' && !productScene) return stepOf('photo', scene);
    if (pick === 'i2v')
      return stepOf('image', scene, { option: run.bundle ? 'scratch' : 'basic', ref: false, product: true });
    if (pick !== 'image') return stepOf(pick, scene);
    // The film shows the picture that the user sees, also when the answer to a later order was lost.
    if (preview || stepSceneOf(run, scene) !== scene) return [];
    const isPlace = (place && option !== 'image-cheap') || undefined;
    return stepOf('image', scene, {
      option,
      ref: !isPhotoLook && scene !== first,
      product: isPlace,
      place: isPlace,
    });
  });
  const leads = (step: ScratchStep) => !isPhotoLook && step.scene === first;
  return [...steps.filter(leads), ...steps.filter((step) => !leads(step))];
}

const videoSteps = ({ picks, scenes, video, i2v }: ScratchRunRequest) =>
  picks.flatMap((pick, scene) => {
    if (pick === 'i2v' && i2v) return stepOf('video', scene, { option: '5s', from: 'image' });
    return pick === 'video' && !scenes[scene]?.preview
      ? stepOf('video', scene, { option: video ? '5s' : '4s' })
      : [];
  });

export const runSteps = (run: ScratchRunRequest): ScratchStep[] => [
  ...voiceSteps(run),
  ...materialSteps(run),
  ...videoSteps(run),
  { key: 'bake', status: 'todo' },
  { key: 'project', status: 'todo' },
];
