/** Builds the texts from which a scene's picture is drawn and against which it is checked. */
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import { asRecord, textUpTo } from '#shared/record.ts';
import type { ScratchRun } from '#shared/scratch/run.ts';

const LOOK_TAIL = ' Same props as in the first picture.';

/** The shot note comes first, so that a long prompt loses its end and never the note. */
export function notedPrompt(look: unknown, prompt: string): string {
  const fields = ['light', 'lens', 'place', 'palette'].map((name) =>
    textUpTo(asRecord(look)?.[name], 200).replace(/\s+/g, ' ').trim().slice(0, 40),
  );
  if (fields.includes('')) return prompt;
  const [light, lens, place, palette] = fields;
  const note = `Shot note for every scene: ${light} light, ${lens} lens, ${place}, ${palette} palette.`;
  return `${note} ${prompt}`.slice(0, AI_PROMPT_MAX).trim();
}

/** `follows` is true when the picture uses the flow's first one as its reference. */
export const lookPrompt = (prompt: string, follows: boolean) =>
  follows && !/\bprops\b/i.test(prompt) && prompt.length + LOOK_TAIL.length <= AI_PROMPT_MAX
    ? prompt + LOOK_TAIL
    : prompt;

/** Shortens the script's description, which may exceed the server's limit. */
export const scenePromptOf = (run: ScratchRun, scene: number) =>
  textUpTo(run.scenes[scene]?.prompt || run.plan.scenes[scene]?.image, AI_PROMPT_MAX);

export const previewCheckList = (line: unknown, picture: unknown) =>
  `Scene line: ${textUpTo(line, 200)}\nPicture plan: ${textUpTo(picture, 290)}`.slice(0, AI_PROMPT_MAX);

export const checkListOf = (run: ScratchRun, scene: number) =>
  previewCheckList(run.plan.scenes[scene]?.text, scenePromptOf(run, scene));
