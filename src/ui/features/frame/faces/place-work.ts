// What every search in the picture needs: the clip that it is for, its progress, and the way back into that clip.
import type { QxDesktop } from '#bridge/contract.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { createProjectChanges } from '#ui/editor/project/change-project.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { PersonSpot } from '#vision/requests.ts';
import { FACE_TEXTS } from '../ko-frame.ts';
import { type Edit, isFramedSince } from './clip-edits.ts';

export type Finders = Pick<
  QxDesktop['shorts'],
  'faces' | 'source' | 'product' | 'speakers' | 'talkLocal' | 'talkLocalCancel'
>;

interface PlaceState {
  busy: 'faces' | 'voices' | 'bars' | 'product' | null;
  ratio: number | null;
  /** The last clip in which several faces were visible at once, even if they weren't a pair. */
  manyIn?: string;
  /** The people in a clip's longest cut, and the two that are chosen for two frames. */
  found: { clipId: string; cutKey: string; people: PersonSpot[]; pair: PersonSpot[] } | null;
}

/** The clip that an action is for. When its search ends, another clip may be open, or none. */
export interface Subject {
  projectId: string;
  videoPath: string;
  clipId: string;
}

type Plan = (clip: Clip, project: Project) => Edit;

export type PlaceWork = ReturnType<typeof createPlaceWork>;

export function createPlaceWork(editor: Editor, finders: () => Finders) {
  const store = createStore<PlaceState>({ busy: null, ratio: null, found: null });
  const { amendProject, changeProject, latestProject } = createProjectChanges(
    editor,
    () => qxDesktop!.project,
  );

  const openClip = () => editor.get().clip!;
  const sourceNow = () => {
    const { project } = editor.get();
    return { projectId: project.id, videoPath: project.source?.path ?? '' };
  };
  const subjectNow = (): Subject => ({ ...sourceNow(), clipId: openClip().id });
  const isOpen = ({ clipId, ...source }: Subject) =>
    editor.get().clip?.id === clipId && same(source, sourceNow());
  /** What an action has to say is only understood beside its clip. */
  const tell = (at: Subject, text: string, undo = false) => {
    if (isOpen(at)) editor.say(text, { undo });
  };

  /** Lays a result into its clip as it is now. */
  async function edit(at: Subject, plan: Plan): Promise<void> {
    let note: string | undefined;
    const before = editor.get().project;
    await changeProject(at.projectId, (project) => {
      const clip = project.clips.find(({ id }) => id === at.clipId);
      if (!clip || (project.source?.path ?? '') !== at.videoPath) return null;
      const made = plan(clip, project);
      note = made.note;
      return made.commands;
    });
    if (note) tell(at, note, editor.get().project !== before);
  }

  /**
   * Lays a framing into its clip. `since` is the clip as it was when the search began: a framing that the user has set
   * meanwhile stays, and he is offered the one that was found.
   */
  async function frame(at: Subject, since: Clip | undefined, plan: Plan): Promise<void> {
    let isKept = false;
    await edit(at, (clip, project) => {
      isKept = since !== undefined && isFramedSince(since, clip);
      // Even the faces would be a step of undo, behind which the user's own step is hidden.
      return isKept ? { commands: [] } : plan(clip, project);
    });
    if (!isKept || !isOpen(at)) return;
    const onClick = () => void frame(at, undefined, plan);
    editor.say(FACE_TEXTS.framedByHand, { action: { label: FACE_TEXTS.arrange, onClick } });
  }

  /** A call that throws counts as failed. */
  async function ask<Answer>(busy: PlaceState['busy'], call: () => Promise<Answer>) {
    if (busy) store.set({ busy });
    const answer = await call().catch(() => ({ ok: false as const, reason: 'failed' }));
    if (busy) store.set({ busy: null, ratio: null });
    return answer;
  }

  return {
    editor,
    finders,
    store,
    amendProject,
    latestProject,
    openClip,
    sourceNow,
    subjectNow,
    isOpen,
    tell,
    edit,
    frame,
    ask,
  };
}
