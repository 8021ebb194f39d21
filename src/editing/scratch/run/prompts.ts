// Writes the English prompts for a scene's picture and video. When a prompt is too long, its subject is shortened.
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import type { SceneRole, ScratchLook } from '#shared/scratch/plan.ts';
import type { ScratchScene } from '../plan/planned.ts';
import { cutAtWord, HANGUL, oneLine } from '../text.ts';
import {
  FLAGGED_ENGLISH,
  FLAGGED_KOREAN,
  LOOK_PHRASES,
  PHRASES,
  REJECTED_REST,
  TRAILING_NAME,
} from './prompt-phrases.ts';

type Scene = Pick<ScratchScene, 'text'> & Partial<ScratchScene>;
type Piece = string | false | undefined;

/** Characters. The core later adds the script's shot note in front and cuts the end of prompts that are too long. */
const ROOM_BESIDE_SHOT_NOTE = 270;

const joined = (...pieces: Piece[]) => pieces.filter(Boolean).join(' ');
const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);
const quotedLine = (line: string, limit: number) => cutAtWord(oneLine(line), limit);

function fitted(head: string, subject: string, tail: string): string {
  const room = AI_PROMPT_MAX - joined(head, tail).length - '. '.length;
  // Without a full stop the subject would run into the style.
  return joined(head, cutAtWord(oneLine(subject), room).replace(/(?<=[^.!?])$/, '.'), tail);
}

const unflagged = (text: string) => wordsOf(text).filter((word) => !FLAGGED_KOREAN.test(word));

function keptClause(clause: string): string | null {
  if (HANGUL.test(clause)) {
    const rest = unflagged(clause);
    return wordsOf(clause).length - rest.length < 2 && rest.length >= 2 ? rest.join(' ') : null;
  }
  const without = clause.replace(FLAGGED_ENGLISH, ' ');
  if (without === clause) return clause;
  const rest = oneLine(oneLine(without).replace(TRAILING_NAME, ''));
  return wordsOf(rest).length >= 3 && !REJECTED_REST.test(rest) ? rest : null;
}

/** Returns the description of a picture without anything shown on a screen. */
export function promptSubject(idea: string, line: string): string {
  const clauses = idea.split(/[.;,]/).map((clause) => oneLine(clause));
  const kept = clauses.filter(Boolean).flatMap((clause) => keptClause(clause) ?? []);
  if (wordsOf(kept.join(' ')).length >= 3) return kept.join(', ');
  const about = quotedLine(unflagged(line.replace(FLAGGED_ENGLISH, ' ')).join(' '), 120);
  return [...kept, PHRASES.genericSubject, about && `the people and place this line is about: "${about}"`]
    .filter(Boolean)
    .join(', ');
}

export function scenePicturePrompt(
  scene: Scene,
  look: ScratchLook,
  hasReference: boolean,
  screen: boolean,
): string {
  const style = joined(
    LOOK_PHRASES[look],
    PHRASES.singleTail,
    screen && PHRASES.screen,
    hasReference && look !== 'photo' && PHRASES.reference,
  );
  const idea = scene.image || scene.text;
  return fitted('', screen ? promptSubject(idea, scene.text) : idea, style);
}

const productStyle = (look: ScratchLook, phone?: boolean) =>
  joined(
    look === 'photo' ? PHRASES.productPhoto : LOOK_PHRASES[look],
    PHRASES.styleTail,
    phone && PHRASES.phone,
  );

const shotList = (shots: readonly string[]) =>
  `${shots.map((shot) => shot.replace(/[. ]+$/, '')).join('. Then ')}.`;

export function scenePrompts(
  scene: Scene,
  look: ScratchLook,
  { screen = false, wide = false, phone = false } = {},
): { imagePrompt: string; videoPrompt: string } {
  const { text, action, shots, role } = scene;
  const idea = joined(action && `${action.replace(/[. ]+$/, '')}.`, scene.image || text);
  const moving = scene.video || scene.image || text;
  const videoPrompt = (subject: string, tail: string) =>
    fitted('', shots?.length ? shotList(shots) : subject, tail);

  if (role === 'problem' || screen) {
    const isProblem = role === 'problem';
    const subjectOf = (words: string) => (isProblem ? words : promptSubject(words, text));
    const style = joined(
      isProblem && PHRASES.problemOpener,
      LOOK_PHRASES[look],
      PHRASES.styleTail,
      screen && PHRASES.screen,
    );
    return {
      imagePrompt: fitted(PHRASES.pictureHead, subjectOf(idea), style),
      videoPrompt: videoPrompt(subjectOf(moving), PHRASES.problemVideoTail),
    };
  }
  const [head, tail] = wide ? [PHRASES.wideHead, PHRASES.wideTail] : [PHRASES.plainHead, PHRASES.plainTail];
  return {
    imagePrompt: fitted(head, idea, joined(tail, productStyle(look, phone))),
    videoPrompt: videoPrompt(moving, PHRASES.videoTail),
  };
}

export function productScenePrompt(
  { image, text }: Scene,
  role: SceneRole | undefined,
  look: ScratchLook,
  { feature = false, phone = false } = {},
): { imagePrompt: string } {
  if (feature) {
    const line = quotedLine(text, 120);
    return {
      imagePrompt: joined(PHRASES.featureHead, line && `The feature: "${line}"`, PHRASES.featureTail),
    };
  }
  const line = quotedLine(text, 60);
  const proves = role === 'benefit' || role === 'proof';
  const tail = proves ? joined(PHRASES.plainTail, PHRASES.benefit, line && `"${line}".`) : PHRASES.wideTail;
  return {
    imagePrompt: fitted(PHRASES.productSceneHead, image || text, joined(tail, productStyle(look, phone))),
  };
}

/** Puts the user's wish first, so that shortening the prompt never removes it. */
export function promptWithNote(prompt: string, note: string, hasShotNote: boolean): string {
  const wish = oneLine(note).replace(/[. ]+$/, '');
  return wish ? cutAtWord(`${wish}. ${prompt}`, hasShotNote ? ROOM_BESIDE_SHOT_NOTE : AI_PROMPT_MAX) : prompt;
}
