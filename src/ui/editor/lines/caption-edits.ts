// What happens when the user edits a caption on the stage or in the script: one undo step, one notice, and
// corrections that are made in several videos are added to the dictionary.

import type { QxDesktop } from '#bridge/contract.ts';
import { type CaptionEdit, captionEditCommands, captionEditNotice } from '#editing/script/caption-inline.ts';
import { noteCorrection, readHintState, type WordSpot } from '#editing/script/dictionary-hints.ts';
import { replaceCommands } from '#editing/script/replace-word.ts';
import { tidy } from '#editing/script/speech.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { failed } from '#shared/answer.ts';
import type { DictionaryEntry, Project } from '#shared/project/project-types.ts';
import { newId } from '#shared/project/project-types.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { CAPTION_TEXTS } from '../controls/ko-editor.ts';
import type { Editor } from '../project/editor-store.ts';

const HINTS_KEY = 'dictionary-hints';

/** Returns the only word in which two texts differ. */
function changedWord(before: string, after: string): [wrong: string, right: string] | null {
  const words = tidy(before).split(' ');
  const next = tidy(after).split(' ');
  const changed = words.flatMap((word, place) => (word === next[place] ? [] : place));
  return words.length === next.length && changed.length === 1
    ? [words[changed[0]!]!, next[changed[0]!]!]
    : null;
}

interface CaptionEdits {
  /**
   * `edits` contain each line as it was when its field opened, in the clip `clipId`. The text is never applied to
   * another clip. Returns whether anything changed.
   */
  apply(clipId: string, edits: readonly CaptionEdit[]): boolean;
  replace(spots: readonly WordSpot[], word: string, replacement: string): void;
}

/** The dictionary for all projects, which is used to transcribe later videos. */
type SharedDictionary = Pick<QxDesktop['shorts']['dictionary'], 'list' | 'add' | 'remove'>;

/** The file of the dictionary can't be read or written. */
const unreached = () => failed('failed');

export function createCaptionEdits(
  editor: Editor,
  dictionary: () => SharedDictionary | undefined,
): CaptionEdits {
  /** Words learned since the page was loaded, and whether the shared dictionary contains them. */
  const learned: { entry: DictionaryEntry; projectId: Project['id']; isShared: boolean }[] = [];

  const inTurn = createSerialQueue();

  /** Brings the shared dictionary up to date with a learned word. What the user has put there himself stays. */
  const share = async ({ entry, isShared }: (typeof learned)[number]) => {
    const shared = dictionary();
    if (!shared) return;
    const list = await shared.list().catch(unreached);
    const known = list.ok ? list.entries.find(({ from }) => from === entry.from) : undefined;
    if (!isShared) {
      if (known?.addedAt === entry.addedAt) await shared.remove({ from: entry.from });
      return;
    }
    const answer = known || !list.ok ? list : await shared.add(entry).catch(unreached);
    if (answer.ok && (!known || known.to === entry.to)) return;
    const { notice, project } = editor.get();
    const text = known
      ? CAPTION_TEXTS.ownWord(known.from, known.to)
      : CAPTION_TEXTS.notLearned(!answer.ok && answer.reason === 'limit');
    editor.say(text, { undo: notice?.undoes === project });
  };

  // Undoing a correction removes its word from both dictionaries.
  editor.subscribe(() => {
    const { project } = editor.get();
    for (const word of learned) {
      const isKept = project.dictionary.some(({ from }) => from === word.entry.from);
      if (word.projectId !== project.id || isKept === word.isShared) continue;
      word.isShared = isKept;
      const now = { ...word };
      void inTurn(() => share(now)).catch(() => {});
    }
  });

  /** Adds a word to the dictionary once it was corrected in the same way in two videos. */
  const learn = (wrong: string, right: string) => {
    const { id: projectId, source, dictionary: own } = editor.get().project;
    // These words were written, not heard: when 월요일 becomes 화요일 in two versions of a film, it isn't a spelling.
    if (!source || source.scratch) return;
    const known = [...own, ...learned.map(({ entry }) => entry)].map(({ from }) => from);
    const stored = readHintState(readKept(HINTS_KEY));
    const { state, ready } = noteCorrection(stored, wrong, right, source.fingerprint, known);
    if (state !== stored) writeKept(HINTS_KEY, state);
    if (!ready) return;
    const entry = { from: wrong, to: right, addedAt: new Date().toISOString() };
    learned.push({ entry, projectId, isShared: false });
    if (editor.dispatchCoalesced({ type: 'add-dictionary-entry', ...entry }, `dict-auto:${newId()}`))
      editor.say(CAPTION_TEXTS.learned(wrong, right), { undo: true });
  };

  const apply: CaptionEdits['apply'] = (clipId, edits) => {
    const { project } = editor.get();
    const results = captionEditCommands(project, clipId, edits);
    const commands = results.flatMap((result) => result.commands);
    const changed = editor.dispatchAll(commands);
    const notice = captionEditNotice(results);
    if (notice) editor.say(notice.text, { undo: notice.undo && changed });
    if (!changed) return false;

    for (const { caption, commands: own } of results) {
      const fixes = own.filter((command) => command.type === 'set-word-text');
      for (const { index, text } of fixes) learn(project.transcript!.words[index]!.text, text);
      const rewrite = own.find((command) => command.type === 'edit-caption-text');
      const pair = rewrite && fixes.length === 0 && changedWord(caption.text, rewrite.text);
      if (pair) learn(...pair);
    }
    return true;
  };

  return {
    apply,
    replace(spots, word, replacement) {
      const commands = replaceCommands(editor.get().project, spots, word, replacement);
      if (commands.length === 0) return;
      editor.dispatchAll(commands);
      editor.say(CAPTION_TEXTS.replaced(spots.length), { undo: true });
    },
  };
}
