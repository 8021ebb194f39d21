/** Draws word cards, reactions, labels, screen looks, transitions and title cards. */

import { WHOLE } from '../catalogue.ts';
import { drawFitted } from '../kit/draw-fitted.ts';
import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import type { Extent } from '../kit/paths.ts';
import { alignedExtent, eventTextWidth, extentOfEvents } from '../kit/read-events.ts';
import type { Pair } from '../style/index.ts';
import { speaker, speech, testimony, thought } from './bubbles.ts';
import { bracket, burst, clap, popBurst, questionPop, surprise } from './cheers.ts';
import { codeType } from './code-type.ts';
import { countCard, irisCard, pushCard, sceneCard, wipeCard } from './covers.ts';
import { doodle, handwrite } from './doodles.ts';
import { blocks, chips, placeBand, placeBandBox, sceneLabel } from './labels.ts';
import { headline, polaroid, postit, typewriter } from './paper-notes.ts';
import { blackout, flashback, osd } from './screen-looks.ts';
import { dateStamp, meanwhile, timePass, weather } from './situations.ts';
import { board, chapter, countdown, intro, outro } from './structure-cards.ts';
import { bounceText, karaoke, marker, neonOn } from './text-effects.ts';
import { factCheck, mythFact, prosCons } from './verdict-cards.ts';
import { bigQuote, calloutWords, definition, numberList, tipCard } from './word-cards.ts';

/**
 * The keys are the template names that `draws` and `draw` accept. A new template must be entered
 * here, or `draws` answers false for it.
 */
const DRAW: Readonly<Record<string, Drawing>> = {
  'pros-cons': prosCons,
  'myth-fact': mythFact,
  'fact-check': factCheck,
  'callout-words': calloutWords,
  'number-list': numberList,
  'tip-card': tipCard,
  definition,
  'big-quote': bigQuote,
  'code-type': codeType,
  'pop-burst': popBurst,
  speech,
  thought,
  surprise,
  bracket,
  'question-pop': questionPop,
  clap,
  handwrite,
  doodle,
  speaker,
  burst,
  chips,
  blocks,
  'scene-label': sceneLabel,
  'place-band': placeBand,
  testimony,
  'date-stamp': dateStamp,
  'time-pass': timePass,
  meanwhile,
  weather,
  blackout,
  flashback,
  osd,
  headline,
  postit,
  polaroid,
  'neon-on': neonOn,
  typewriter,
  marker,
  'bounce-text': bounceText,
  karaoke,
  'scene-card': sceneCard,
  'wipe-card': wipeCard,
  'iris-card': irisCard,
  'push-card': pushCard,
  'count-card': countCard,
  countdown,
  chapter,
  board,
  intro,
  outro,
};

/**
 * Returns the box of the events at rest. Covers and dark overlays are ignored, and text is measured with its widest
 * letter spacing.
 */
function extent(events: readonly string[], k: MotionKit, textOnly: boolean): Extent | null {
  return extentOfEvents(events, (event) => {
    const { drawing, head, text, size, outline } = event;
    if (drawing) {
      // A cover spans the frame's width to within 2 pixels and at least 40 % of its height. In a
      // frame 1920 high that means 768, so a full-width band of 168 is still measured.
      const isCover = drawing.w >= k.W - 2 && drawing.h >= 0.4 * k.H;
      return textOnly || isCover ? null : alignedExtent(event, drawing.w, drawing.h, outline);
    }
    // The pattern also finds spacing inside animations, so a text that spreads out is measured at
    // its widest. Negative spacing doesn't match, and without any match the result is 0.
    const spacing = Math.max(0, ...Array.from(head.matchAll(/\\fsp([\d.]+)/g), ([, px]) => Number(px)));
    // Spacing is added once per character: five letters with `\fsp8` become 40 wider.
    return alignedExtent(event, eventTextWidth(event) + spacing * [...text].length, 1.2 * size, outline);
  });
}

/**
 * Returns the point towards which a full-frame template shrinks. The layer's position can't be used, because it doesn't
 * tell where the text is.
 */
function centreOf(template: string, k: MotionKit): Pair {
  // Every other template shrinks towards the middle of the frame. The band shrinks towards its own
  // middle, so that it stays where it is.
  if (template !== 'place-band') return [k.W / 2, k.H / 2];
  const { y, h } = placeBandBox(k);
  return [k.W / 2, y + h / 2];
}

/**
 * An own-property check, so that inherited names such as `toString` don't count as templates.
 */
export const draws = (template: string) => Object.hasOwn(DRAW, template);

/**
 * Call this only for names that `draws` accepts, since the lookup below isn't checked.
 */
export function draw(template: string, kit: MotionKit): void {
  // For these templates the text alone is measured, the margin is smaller and the shrinking has a
  // fixed centre. The layer's position says nothing about where their text is.
  const isWhole = template === 'flashback' || WHOLE.includes(template);
  drawFitted(kit, DRAW[template]!, {
    extent: (events) => extent(events, kit, isWhole),
    margin: isWhole ? 4 : 12,
    redraws: 5,
    about: isWhole ? centreOf(template, kit) : undefined,
  });
}
