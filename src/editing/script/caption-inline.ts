// Decides what an edit of a caption line means: a correction of a misheard word, a text of the user's own, or removal
// of the line.

import type { SourceSeconds } from '#shared/clocks.ts';
import { hasWords, textOfWords } from '#shared/project/captions/caption-builder.ts';
import { captionWithWord, withWordText } from '#shared/project/captions/word-fixes.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { MAX_WORD_CHARS } from '#shared/project/editor-limits.ts';
import type { Caption, Clip, Project, Transcript } from '#shared/project/project-types.ts';
import { cutAt } from '../cuts/cut-commands.ts';
import { EDIT_NOTICES } from '../ko-editing.ts';
import { followed, isCorrected } from './figures.ts';
import { tidy } from './speech.ts';

interface WordChange {
  index: number;
  from: string;
  to: string;
}

/** Returns the words that a new text corrects. Returns null when the new text doesn't match the line word by word. */
function wordChanges({ transcript }: Project, caption: Caption, newText: string): WordChange[] | null {
  if (!transcript || !hasWords(caption)) return null;
  const { wordStart: from, wordEnd: to } = caption;
  const words = transcript.words.slice(from, to + 1);
  const isOwnText = tidy(caption.text) !== textOfWords(transcript.words, { from, to });
  const next = newText.split(' ');
  if (isOwnText || words.length !== to - from + 1 || next.length !== words.length) return null;
  if (words.some((word) => /\s/.test(word.text)) || next.some((text) => text.length > MAX_WORD_CHARS))
    return null;
  return words
    .map(({ index, text }, place) => ({ index, from: text, to: next[place]! }))
    .filter((change) => change.from !== change.to);
}

/** Returns the caption as it will be after its words were corrected. */
function replayed(caption: Caption, transcript: Transcript, changes: readonly WordChange[]): Caption {
  let line = caption;
  let words = transcript;
  for (const { index, to } of changes) {
    const next = withWordText(words, index, to);
    line = captionWithWord(line, words, next, index);
    words = next;
  }
  return line;
}

/** Corrects a figure of more or fewer words wherever the same words are said, like one of as many. */
function figureFixes({ clips, transcript }: Project, caption: Caption, text: string): EditCommand[] {
  if (!transcript || !hasWords(caption) || !isCorrected(caption.text, text)) return [];
  const isSame = (line: Pick<Caption, 'wordStart' | 'wordEnd'>) =>
    line.wordStart !== null && line.wordStart <= caption.wordEnd && line.wordEnd! >= caption.wordStart;
  const fixed = (line: string) => followed(line, [{ before: caption.text, text }], new Set());
  const sentences = transcript.sentences.filter(isSame).map(
    (sentence): EditCommand => ({
      type: 'set-sentence-text',
      index: transcript.sentences.indexOf(sentence),
      text: fixed(sentence.text),
    }),
  );
  // Lines that the user has written or timed don't follow what is said.
  const written = clips.flatMap(({ id: clipId, segments }) =>
    segments.flatMap(({ captions }) =>
      captions
        .filter((line) => (line.editedByUser || line.hand) && isSame(line))
        .map(
          ({ captionId, text: line }): EditCommand => ({
            type: 'edit-caption-text',
            clipId,
            captionId,
            text: fixed(line),
          }),
        ),
    ),
  );
  return [...sentences, ...written];
}

export function captionEditCommandsFor(
  project: Project,
  clipId: string,
  caption: Caption,
  typed: string,
): EditCommand[] {
  const { captionId } = caption;
  const text = tidy(typed);
  if (!text) {
    const isGone = caption.excluded || caption.hidden || !tidy(caption.text);
    return isGone ? [] : [{ type: 'set-caption-hidden', clipId, captionId, hidden: true }];
  }
  if (text === tidy(caption.text)) return [];
  const rewrite: EditCommand = { type: 'edit-caption-text', clipId, captionId, text };
  const changes = wordChanges(project, caption, text);
  if (!changes?.length) return [...figureFixes(project, caption, text), rewrite];
  const fixes = changes.map(({ index, to }): EditCommand => ({ type: 'set-word-text', index, text: to }));
  const follows =
    !caption.editedByUser || tidy(replayed(caption, project.transcript!, changes).text) === text;
  return follows ? fixes : [...fixes, rewrite];
}

/** The text that the user typed, with the caption as it was when the edit began. */
export interface CaptionEdit {
  hit: { caption: Caption };
  text: string;
}

interface CaptionEditResult {
  caption: Caption;
  commands: EditCommand[];
  /** True when the caption has changed since, so that the edit can't be applied. */
  lost: boolean;
  hides: boolean;
}

export function captionEditCommands(
  project: Project,
  clipId: string,
  edits: readonly CaptionEdit[],
): CaptionEditResult[] {
  const clip = project.clips.find(({ id }) => id === clipId);
  const lines = new Map(
    clip?.segments.flatMap((cut) => cut.captions.map((line) => [line.captionId, line] as const)),
  );
  return edits.map(({ hit: { caption }, text }) => {
    const wanted = captionEditCommandsFor(project, clipId, caption, text);
    const line = lines.get(caption.captionId);
    const isSame = line?.wordStart === caption.wordStart && line.wordEnd === caption.wordEnd;
    const commands = isSame ? wanted : wanted.filter(({ type }) => line && type.includes('-caption-'));
    return {
      caption,
      commands,
      lost: wanted.length > 0 && commands.length === 0,
      hides: wanted.some(({ type }) => type === 'set-caption-hidden'),
    };
  });
}

type EditNoticeKind = keyof typeof EDIT_NOTICES;

export interface EditNotice {
  kind: EditNoticeKind;
  /** Number of captions. */
  count: number;
  text: string;
  undo: boolean;
}

export function editNotice(kind: EditNoticeKind, count: number, undo: boolean): EditNotice | null {
  return count > 0 ? { kind, count, text: EDIT_NOTICES[kind](count), undo } : null;
}

/** Returns the message to show after the commands were sent. */
export function captionEditNotice(results: readonly CaptionEditResult[]): EditNotice | null {
  const count = (test: (result: CaptionEditResult) => boolean) => results.filter(test).length;
  return (
    editNotice(
      'retimed',
      count(({ lost, hides }) => lost && !hides),
      false,
    ) ??
    editNotice(
      'shown',
      count(({ lost }) => lost),
      false,
    ) ??
    editNotice(
      'hidden',
      count(({ hides }) => hides),
      true,
    )
  );
}

/** Returns the caption that shows at a moment of the source. */
export function captionAt(clip: Clip, time: SourceSeconds, preferredCut?: string | null): Caption | null {
  const cut = cutAt(clip, time, preferredCut);
  const at = time - (cut?.sourceStart ?? 0);
  const line = cut?.captions.find(
    ({ excluded, hidden, fromSeconds, toSeconds }) =>
      !excluded && !hidden && fromSeconds <= at && at < toSeconds,
  );
  return line ?? null;
}
