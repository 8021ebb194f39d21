// Turns picked or dropped videos into a saved project. It continues while the user is on another screen.
import type { WorshipFiles } from '#church/worship/requests.ts';
import { aspectOfSource } from '#editing/longform/long-cut.ts';
import { projectFromSource } from '#editing/proposals/new-project.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { newId, type Project } from '#shared/project/project-types.ts';
import { withNewClips } from '#ui/editor/films/clip-steps.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';
import { wholeClipCommands } from '#ui/features/pick/pick.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { fileFailures } from './ko-worship.ts';

export const taking = createStore({
  isBusy: false,
  /** The running conversion; `percent` is null until it is known. */
  conversion: null as { percent: number | null } | null,
  outcome: null as Outcome | null,
  taken: null as (WorshipFiles & { projectId: string }) | null,
});

async function projectOf({ main, angles }: WorshipFiles): Promise<Project> {
  const known = await qxDesktop!.project.fingerprint({ path: main.path }).catch(() => null);
  const fingerprint = known && 'fingerprint' in known ? known.fingerprint : '';
  const begun = projectFromSource(main, fingerprint, newId(), new Date().toISOString());
  const bare = applyCommand(begun, { type: 'set-camera-angles', angles });
  const { project, clipIds } = await withNewClips(bare, wholeClipCommands(bare).commands);
  const clipId = clipIds[0]!;
  // A song keeps its tempo, its rests and its own music, whatever the user's default style does to speech.
  const sound = { speed: 1, silenceTrimMode: 'off', pauseAuto: null, bgm: null, voiceEnhance: null } as const;
  const design = { ...sound, removeMusic: null, aspect: aspectOfSource(bare) };
  const designed = applyCommand(project, { type: 'set-design', clipId, design });
  return applyCommand(designed, { type: 'set-caption-lyrics', clipId, lyrics: { lines: [] } });
}

/** Without `files`, opens the system's file dialog. */
export async function takeFiles(files?: readonly File[]): Promise<void> {
  if (taking.get().isBusy) return;
  const { church, shorts, project: projects } = qxDesktop!;
  const fail = (reason = 'none', name?: string) =>
    taking.set({
      outcome: { text: churchReasonText(reason, fileFailures(name)), failed: reason !== 'cancelled' },
    });
  taking.set({ isBusy: true, outcome: null, taken: null });
  const unsubscribe = church!.onIntakeProgress((step) =>
    taking.set({ conversion: 'done' in step ? null : { percent: step.ratio && step.ratio * 100 } }),
  );
  try {
    const paths = files && (await Promise.all(files.map((file) => shorts.getPathForFile(file))));
    const answer = await church!.worshipFiles(paths ? { paths } : {});
    if ('canceled' in answer) return;
    if (!answer.ok) return fail(answer.reason, answer.name);
    const project = await projectOf(answer);
    const { id, name } = project;
    if ((await projects.create({ id, name, project })).ok)
      taking.set({ taken: { ...answer, projectId: id } });
    else fail('unsaved');
  } catch {
    fail();
  } finally {
    unsubscribe();
    taking.set({ isBusy: false, conversion: null });
  }
}
