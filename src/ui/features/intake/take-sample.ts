import { projectFromSample } from '#editing/proposals/new-project.ts';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { newId } from '#shared/project/project-types.ts';
import type { IntakeOptions, IntakeWork } from './intake-work.ts';

/** Opens one of the samples that ship with the application. */
export async function trySample(
  { store, during, createdAt }: IntakeWork,
  onProject: IntakeOptions['onProject'],
  id: string,
): Promise<void> {
  const sample = SAMPLES.find((each) => each.id === id);
  if (!sample) return;
  await during('sample', async (own) => {
    store.set({ coming: id });
    try {
      const answer = await own.sample.open({ id: sample.id });
      if (!answer.ok || answer.id !== id) return store.set({ sampleFailed: true });
      const { file, transcript, session } = answer;
      const known = await own.project.fingerprint({ path: file.path });
      const fingerprint = 'fingerprint' in known ? known.fingerprint : '';
      const contents = { transcript, session, fingerprint };
      const project = projectFromSample(sample, file, contents, newId, createdAt());
      if (project.transcript) onProject(project);
      else store.set({ sampleFailed: true });
    } catch {
      store.set({ sampleFailed: true });
    }
  });
}
