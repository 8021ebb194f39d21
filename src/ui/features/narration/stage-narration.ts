// Plays the clip's narration on the stage. The narration follows the played time, so the clip's speed doesn't change
// its pace.
import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { EDIT_NOTICES } from '#editing/ko-editing.ts';
import { isDubOld } from '#editing/translation/dub-lines.ts';
import { translatedScript } from '#editing/translation/translate-captions.ts';
import { playedLength } from '#shared/project/cuts/cut-times.ts';
import { type EditorState, editor } from '#ui/editor/project/editor-store.ts';
import { bodyMoment, piecesOf } from '#ui/features/stage/beside/body-clock.ts';
import { narrationLevels } from '#ui/features/stage/beside/source-levels.ts';
import { stageLevels } from '#ui/features/stage/beside/stage-levels.ts';
import type { StageSound } from '#ui/places/stage-parts.ts';
import { fittedNarration } from './join-lines.ts';
import { narrationLevelsOf, readNarration } from './narration-audio.ts';
import { narrating } from './narration-store.ts';

/** The narration is corrected only when it is off by more than this, because each correction is audible. */
const DRIFT_SECONDS = 0.2;
/** Waits until the length rests, because trimming changes it many times per second. */
const REST_MS = 300;

function soundKeyOf({ project, clip }: Pick<EditorState, 'project' | 'clip'>): string {
  const narration = clip?.design.narration;
  if (!narration) return '';
  const length = narration.seconds && [playedLength(clip), clip.design.silenceTrimMode, narration.from];
  const { recording } = narration;
  const cuts = recording && JSON.stringify(chosenCuts(project, clip));
  const words = recording && 'lang' in recording && translatedScript(clip, recording.lang);
  return `${narration.path} ${length} ${cuts} ${words} ${narrating.get().made}`;
}

export function createStageNarration(): StageSound {
  const player = new Audio();
  let key = '';
  let timer: ReturnType<typeof setTimeout>;
  let jumps = -1;
  /** The voice over the source's sound that fitted the cuts and words until now. */
  let fitting: string | undefined;

  function unload(): void {
    clearTimeout(timer);
    narrationLevels.set({ levels: null });
    player.pause();
    URL.revokeObjectURL(player.src);
    player.removeAttribute('src');
    player.load();
  }

  async function load(asked: string): Promise<void> {
    const { project, clip } = editor.get();
    const narration = clip?.design.narration;
    if (!narration) return;
    const paths = [narration.path, ...(narration.lines ?? []).map(({ path }) => path)];
    qxDesktop!.shorts.tts.keep({ paths }).catch(() => {});
    const joined = await fittedNarration(project, clip, narration);
    const url = await readNarration('narration' in joined ? joined.narration.path : narration.path);
    if (asked !== key) return URL.revokeObjectURL(url ?? '');
    const isOff = 'isOff' in joined && joined.isOff;
    // The row below the stage tells of a dub.
    if (isOff && !isDubOld(clip) && fitting === narration.recording?.path)
      editor.say(EDIT_NOTICES.voiceOff(), { undo: true });
    fitting = isOff ? undefined : narration.recording?.path;
    narrating.set({ gonePath: !url || ('isGone' in joined && joined.isGone) ? narration.path : null });
    if (!url) return;
    player.src = url;
    const levels = await narrationLevelsOf(url);
    if (asked === key) narrationLevels.set({ levels });
  }

  function followClip(): void {
    const wanted = soundKeyOf(editor.get());
    if (wanted === key) return;
    key = wanted;
    unload();
    if (wanted) timer = setTimeout(load, REST_MS, wanted);
  }
  const leaves = [editor.subscribe(followClip), narrating.subscribe(followClip)];
  followClip();

  return {
    follow(clip, head) {
      const { narration } = clip.payload;
      const moment = narration && head.playing && bodyMoment(piecesOf(clip), clip.map, head);
      const wanted = moment ? moment.seconds - narration.from : -1;
      if (!(wanted >= 0 && wanted < player.duration)) return player.pause();
      player.volume = stageLevels(clip.payload).narration;
      const hasDrifted = !player.seeking && Math.abs(player.currentTime - wanted) > DRIFT_SECONDS;
      // The narration ended slightly before the playhead, and playing it would start it again.
      if (player.ended && !hasDrifted) return;
      if (player.paused || head.jumps !== jumps || hasDrifted) player.currentTime = wanted;
      jumps = head.jumps;
      // Pausing before playback has started rejects this call, which is harmless.
      if (player.paused) player.play().catch(() => {});
    },

    end() {
      for (const leave of leaves) leave();
      key = '';
      unload();
    },
  };
}
