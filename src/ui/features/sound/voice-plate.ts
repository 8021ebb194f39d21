// Removes the music from the source's sound, and changes the clip only after that has succeeded.
import type { PlateFailure, PlateProgress } from '#audio/plates/requests.ts';
import type { QxDesktop } from '#bridge/contract.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import type { Clip, Design } from '#shared/project/project-types.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { type Editor, editor } from '#ui/editor/project/editor-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { errorText, reasonText } from '#ui/kit/words/ko-reasons.ts';
import { PLATE_TEXTS } from './ko-sound.ts';

export type MusicChoice = keyof typeof PLATE_TEXTS.choices;

/**
 * Both fields stand in each patch, so that a choice also overrides what an earlier one had set:
 * 'half' after 'none' sends `removeMusic: null` along with the level.
 */
export const MUSIC_DESIGNS: Record<MusicChoice, Patch<Design>> = {
  whole: { removeMusic: null, musicLevel: null },
  half: { removeMusic: null, musicLevel: 0.5 },
  none: { removeMusic: true, musicLevel: null },
};

/**
 * Reads designs as well as patches, so a field may be null or missing. `removeMusic` wins over a
 * level, and a level of 0.3 would count as 'half' too.
 */
export const musicChoiceOf = ({ removeMusic, musicLevel }: Patch<Design>): MusicChoice =>
  removeMusic ? 'none' : musicLevel ? 'half' : 'whole';

export const levelOf = (choice: MusicChoice) => MUSIC_DESIGNS[choice].musicLevel ?? undefined;

interface PlateState {
  /**
   * Set from the start of a separation until its answer; it is also the lock that lets one run at
   * a time.
   */
  running: { ratio: number } | null;
  /** Why a clip's music wasn't removed. Valid while the clip has this choice. */
  line: { clipId: string; choice: MusicChoice; text: string } | null;
  /** Counts the separated voices that were made. */
  revision: number;
}

function failureText({ reason, detail }: PlateFailure): string {
  if (reason === 'model') return detail === 'insufficient-disk' ? reasonText(detail) : PLATE_TEXTS.noModel;
  if (reason === 'no-audio') return reasonText(reason);
  if (reason === 'busy' || reason === 'unsupported') return PLATE_TEXTS[reason];
  // The detail can be a raw program message. If `errorText` has no sentence for it, as for "worker
  // SIGKILL", the general one is used.
  return errorText(new Error(detail)) ?? PLATE_TEXTS.failed;
}

export function createVoicePlates(
  editor: Editor,
  change: typeof changeProject,
  voice: () => QxDesktop['shorts']['voice'],
) {
  const store = createStore<PlateState>({ running: null, line: null, revision: 0 });
  /** The latest choice for each clip. */
  const choices = new Map<string, Patch<Design>>();

  // Separates the open project's source. Returns null on success, otherwise the sentence to show.
  async function separate(level?: number): Promise<string | null> {
    // Nothing is awaited between this test and setting `running`, so two calls in a row can't both
    // get through.
    if (store.get().running) return PLATE_TEXTS.busy;
    const { id: projectId, source } = editor.get().project;
    if (!source) return PLATE_TEXTS.failed;
    let isSeparated = false;
    // Joins the phases into one bar. With a level, the model takes the first 0.1, the separation
    // goes up to 0.9 and the level fills the rest: halfway through the separation gives 0.1 + 0.5
    // × 0.8 = 0.5. Without a level the separation goes up to 1.
    const shareOf = ({ phase, ratio }: PlateProgress) => {
      // If no other phase came before it, the level phase has the whole bar to itself.
      if (phase === 'level') return isSeparated ? 0.9 + 0.1 * ratio : ratio;
      isSeparated = true;
      return phase === 'model' ? 0.1 * ratio : 0.1 + ratio * (level ? 0.8 : 0.9);
    };
    store.set({ running: { ratio: 0 } });
    const unfollow = voice().onProgress((progress) => {
      if (progress.videoPath === source.path) store.set({ running: { ratio: shareOf(progress) } });
    });
    // A rejected call becomes an ordinary failure here, so the lines below still run and release
    // the lock.
    const answer = await voice()
      .separate({ projectId, videoPath: source.path, level })
      .catch((): PlateFailure => ({ ok: false, reason: 'failed' }));
    // Must come before `running` is cleared: a later progress report would set it again, and each
    // new separation would be refused as busy.
    unfollow();
    store.set({ running: null, revision: store.get().revision + Number(answer.ok) });
    return answer.ok ? null : failureText(answer);
  }

  const tell = ({ id: clipId, design }: Clip, text: string | null) =>
    store.set({ line: text ? { clipId, choice: musicChoiceOf(design), text } : null });

  return {
    get: store.get,
    subscribe: store.subscribe,

    /** Makes a missing separated voice for a clip that uses it. */
    async separateVoiceForClip(clip: Clip): Promise<void> {
      tell(clip, null);
      tell(clip, await separate(levelOf(musicChoiceOf(clip.design))));
    },

    /**
     * If the choice was changed or undone meanwhile, nothing happens. It also reaches a clip whose project was closed.
     */
    async setDesignWithVoicePlate(clip: Clip, design: Patch<Design>): Promise<void> {
      const wanted = musicChoiceOf(design);
      // 'whole' may pass while a separation runs, since it needs none. A refusal leaves `choices`
      // alone, so that the running choice stays the latest.
      if (wanted !== 'whole' && store.get().running) return tell(clip, PLATE_TEXTS.busy);
      tell(clip, null);
      choices.set(clip.id, design);
      // Read before the wait, because another project may be open afterwards.
      const projectId = editor.get().project.id;
      const failure = wanted === 'whole' ? null : await separate(levelOf(wanted));
      // Compares the patch objects themselves, not their content. A later choice for this clip has
      // replaced the entry, and its own call does the rest.
      if (choices.get(clip.id) !== design) return;
      tell(clip, failure);
      if (failure) return;
      await change(projectId, ({ clips }) => {
        const now = clips.find(({ id }) => id === clip.id);
        // `clip` is from before the wait, `now` from the project as it is at this point. A clip
        // that was deleted, or whose choice changed by another way such as undo, gets no command.
        const isUnchanged = now && musicChoiceOf(now.design) === musicChoiceOf(clip.design);
        return isUnchanged ? [{ type: 'set-design', clipId: clip.id, design }] : null;
      });
    },
  };
}

/**
 * The bridge is looked up at each use, so this module can be imported where `qxDesktop` doesn't
 * exist.
 */
export const voicePlates = createVoicePlates(editor, changeProject, () => qxDesktop!.shorts.voice);
