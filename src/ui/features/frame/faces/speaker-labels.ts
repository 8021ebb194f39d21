import { isTooLongToLabel } from '#audio/speakers/ranges.ts';
import { clipSourceRanges, isLabelled } from '#editing/place/talk.ts';
import type { PersonSeed } from '#shared/project/project-types.ts';
import { REFUSALS } from '#ui/account/ko-sign-in.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { TALK_TEXTS } from '../ko-frame.ts';
import type { PlaceWork } from './place-work.ts';

interface TalkLayout {
  /** The two people that the user chose in a clip. */
  pairIn(clipId: string): PersonSeed[] | undefined;
  /** Arranges the open clip for two speakers. */
  layOut(pair?: PersonSeed[]): Promise<void>;
}

/** Returns the function that has the server tell who speaks when, and then arranges the open clip by that. */
export function createSpeakerLabels(work: PlaceWork, { pairIn, layOut }: TalkLayout) {
  const { editor, finders, store, amendProject, openClip, sourceNow, subjectNow, isOpen, ask } = work;
  async function labelSpeakersPrecisely(): Promise<void> {
    const used = clipSourceRanges(openClip());
    if (!used) return;
    const pair = pairIn(openClip().id);
    const { ranges } = used;
    if (isLabelled(editor.get().project, ranges)) return layOut(pair);
    if (isTooLongToLabel(ranges)) return editor.say(TALK_TEXTS.tooLong);
    const at = subjectNow();
    const source = sourceNow();
    const unfollow = finders().speakers.onProgress(({ projectId, done, count }) => {
      if (projectId === source.projectId) store.set({ ratio: done / count });
    });
    const answer = await ask('voices', async () => {
      const labelled = await finders().speakers.label({ ...source, ranges });
      if (labelled.ok) {
        const told = labelled.ranges.map(({ from, to }): [number, number] => [from, to]);
        const labels = { sourcePath: source.videoPath, ranges: told, speakers: labelled.speakers };
        // They are paid for and belong to the source, whichever clip is open by now.
        await amendProject(source.projectId, () => [{ type: 'set-precise-speakers', ...labels }]);
      }
      return labelled;
    });
    unfollow();
    // The labels are stored, so that the next press in that clip finds them.
    if (!isOpen(at)) return;
    if (answer.ok) return layOut(pair);
    const reason = answer.reason === 'signed-out' ? 'auth' : (answer.reason ?? '');
    if (reason !== 'auth' && !(reason in REFUSALS)) return editor.say(TALK_TEXTS.notLabelled(reason));
    const refusal = await answerRefusal(reason);
    if (refusal.next === 'stop') editor.say(refusal.text);
    else await labelSpeakersPrecisely();
  }
  return labelSpeakersPrecisely;
}
