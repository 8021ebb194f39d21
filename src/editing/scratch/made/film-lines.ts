import { sceneTexts } from '#shared/project/captions/scene-captions.ts';
import type { Clip, Project, ScratchScene } from '#shared/project/project-types.ts';
import type { ScratchBuild } from '#shared/scratch/bake.ts';
import { numbersIn } from '#shared/scratch/prices.ts';
import type { ScratchRunRequest } from '#shared/scratch/run.ts';
import type { SwapInfo } from '#shared/scratch/swap.ts';
import { hasOtherFigures } from '../../script/figures.ts';
import { titleFor } from '../../script/follow-words.ts';
import { withLine } from '../plan/price-cards.ts';
import { oneLine } from '../text.ts';

/** Notes what the cards of a reel say, so that captions don't repeat it. */
export const withCardWords = (scenes: readonly ScratchScene[], words: ScratchBuild['words']) =>
  scenes.map(({ word: _before, ...scene }, at): ScratchScene => {
    const word = words[at];
    return word ? { ...scene, word } : scene;
  });

/** Whether a text only leaves out words of a line, as a cut does. */
function isShortened(line: string, text: string): boolean {
  let left = line.split(' ');
  return text.split(' ').every((word) => {
    const at = left.indexOf(word);
    left = left.slice(at + 1);
    return at >= 0;
  });
}

/** Returns what a clip's captions say in a scene, with the user's corrections. */
export const sceneLine = (clip: Clip, scene: Pick<ScratchScene, 'start' | 'end'>): string =>
  oneLine(sceneTexts(clip, scene).join(' '));

/** Returns what a film's captions say in each scene, or an empty text for a scene that was cut out. */
export const filmLines = ({ clips, source }: Project): string[] =>
  (source?.scratch?.scenes ?? []).map(
    (scene) => clips.map((clip) => sceneLine(clip, scene)).find(Boolean) ?? '',
  );

/**
 * Returns the lines of a script as the user has corrected them in the finished film, such as a new price. Words that were cut
 * out are missing in that film alone.
 */
export function correctedIn(film: Project, script: readonly string[]): string[] {
  const lines = filmLines(film);
  return script.map((line, at) => {
    const text = lines[at];
    return text && !isShortened(oneLine(line), text) ? text : line;
  });
}

/** Returns the run with its lines as they were corrected in the film. Without corrections, the same run is returned. */
export function withFilmLines(made: ScratchRunRequest, film: Project): ScratchRunRequest {
  const lines = correctedIn(
    film,
    made.plan.scenes.map(({ text }) => text),
  );
  const scenes = made.plan.scenes.map((scene, at) =>
    lines[at] === scene.text ? scene : withLine(scene, lines[at]!),
  );
  const isSame = scenes.every((scene, at) => scene === made.plan.scenes[at]);
  if (isSame) return made;
  const corrected = scenes.map(({ text }, at) => ({ before: made.plan.scenes[at]!.text, text }));
  const [title, hook] = [made.plan.title, made.plan.hook].map((words) => titleFor(words, corrected));
  return { ...made, plan: { ...made.plan, title: title!, hook: hook!, scenes } };
}

/** Whether a clip's captions name a price, a time or a count that the voice doesn't say, since they were corrected. */
export function isVoiceOld(
  { source }: Project,
  clip: Clip,
  scenes: readonly Pick<SwapInfo['scenes'][number], 'spoken'>[],
): boolean {
  const { sourceVolume, narration } = clip.design;
  const isDubbed = narration?.recording !== undefined && 'lang' in narration.recording;
  if (sourceVolume === 0 || isDubbed) return false;
  return (source?.scratch?.scenes ?? []).some((scene, at) => {
    const { spoken } = scenes[at] ?? {};
    if (!spoken) return false;
    const [line, said] = [sceneLine(clip, scene), numbersIn(spoken)];
    return hasOtherFigures(spoken, line) || numbersIn(line).some((number) => !said.includes(number));
  });
}
