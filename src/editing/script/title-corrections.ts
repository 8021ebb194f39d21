import { bareWord } from '#shared/particles.ts';
import { hasWords } from '#shared/project/captions/caption-builder.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Caption, type Clip, type Project, TITLE_LINES } from '#shared/project/project-types.ts';

const wordsOf = (text: string) => text.split(/\s+/).map(bareWord).filter(Boolean);

/** In one word, a title and a line may agree by chance. */
const QUOTE_WORDS = 2;

/** A line written anew, or with its words in another order, says nothing about words that were misheard. */
const isCorrection = (was: readonly string[], is: readonly string[]) =>
  was.length === is.length &&
  is.some((word, at) => word === was[at]) &&
  is.every((word, at) => word === was[at] || !was.includes(word));

/**
 * Corrects a title that quotes a line along with it, or a misheard number or name would stay in large letters above the
 * right one. A title in other words than the line's is left alone. A correction of spoken words shows in every clip that
 * has them, so it reaches their titles, too.
 */
export function titleCommands(
  { clips }: Project,
  clipId: string,
  caption: Caption,
  text: string,
  correctsSpeech: boolean,
): EditCommand[] {
  const [was, is] = [wordsOf(caption.text), wordsOf(text)];
  if (!isCorrection(was, is)) return [];
  const hasLine = ({ segments }: Clip) =>
    hasWords(caption) &&
    segments.some(({ captions }) => captions.some(({ wordStart }) => wordStart === caption.wordStart));
  return clips.flatMap((clip): EditCommand[] => {
    const { title } = clip.design;
    if (!title || (clip.id !== clipId && !(correctsSpeech && hasLine(clip)))) return [];
    const quote = wordsOf(TITLE_LINES.map((line) => title[line] ?? '').join(' '));
    let at = was.findIndex((_, start) => quote.every((word, place) => word === was[start + place]));
    if (quote.length < QUOTE_WORDS || at < 0) return [];
    const changed = TITLE_LINES.flatMap((line) => {
      const corrected = title[line]?.replace(/\S+/g, (word) => {
        const bare = bareWord(word);
        return bare ? word.replace(bare, () => is[at++]!) : word;
      });
      return corrected === title[line] ? [] : [[line, corrected]];
    });
    return changed.length > 0
      ? [{ type: 'set-title', clipId: clip.id, title: Object.fromEntries(changed) }]
      : [];
  });
}
