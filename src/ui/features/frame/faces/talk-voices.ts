// Finds out who speaks when in the open clip, from the project's speaker labels or by separating the voices on this
// computer.
import type { Range } from '#audio/speakers/ranges.ts';
import { mouthBothTalk } from '#audio/speakers/turns/mouth-turns.ts';
import type { PeopleRows } from '#audio/speakers/turns/mouths.ts';
import type { QxDesktop } from '#bridge/contract.ts';
import { spanFocusCommands } from '#editing/place/product-layout.ts';
import {
  askUntilFree,
  clipSourceRanges,
  speakerMarks,
  type TalkVoices,
  talkFocusPlan,
  wideSpeakerWindow,
} from '#editing/place/talk.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, newId, type Project } from '#shared/project/project-types.ts';
import { TALK_TEXTS } from '../ko-frame.ts';

interface TalkRun {
  project: Project;
  clip: Clip;
  /** The people in the clip's cuts, with scores for their mouth movement. */
  peopleRows: PeopleRows;
  /** The same data for another part of the source; null when it isn't available. */
  trackMouths(range: Range): Promise<PeopleRows | null>;
  talkLocal: QxDesktop['shorts']['talkLocal'];
  isStopped(): boolean;
}

const wait = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

/** Returns an error message when the voices can't be told apart. */
async function findVoices(run: TalkRun, ranges: readonly Range[]): Promise<TalkVoices | string> {
  const { project, clip, peopleRows, isStopped } = run;
  const marks = speakerMarks(project, ranges);
  if (marks.length > 0) return { speakers: marks };
  const { source, transcript } = project;
  if (!source || !transcript?.words.length) return TALK_TEXTS.noWords;

  const split = (asked: readonly Range[]) => {
    const words = transcript.words
      .filter(({ start, end }) => asked.some(({ from, to }) => end > from && start < to))
      .map(({ start, end }) => ({ start, end }));
    const ask = () => run.talkLocal({ projectId: project.id, videoPath: source.path, ranges: asked, words });
    return askUntilFree(ask, wait, isStopped);
  };
  const own = await split(ranges);
  if (!own.ok) return TALK_TEXTS.notSplit(own.reason);
  const voices = { speakers: own.speakers ?? [], voice: true, chunks: own.chunks };
  const window = wideSpeakerWindow(clip, source.durationSeconds);
  if (!window) return voices;
  if (window.same) return { ...voices, wide: { ...window, speakers: voices.speakers, rows: peopleRows } };

  const around = await split([window]);
  if (!around.ok) return TALK_TEXTS.notSplit(around.reason);
  // When the surrounding audio doesn't have two voices, the result for the clip itself isn't trusted either.
  if (!around.speakers) return { ...voices, speakers: [] };
  const isWhole = ranges.length === 1 && ranges[0]!.from <= window.from && ranges[0]!.to >= window.to;
  const rows = isWhole ? peopleRows : await run.trackMouths(window);
  if (!rows) return TALK_TEXTS.notSplit(isStopped() ? 'cancelled' : 'failed');
  const wide = { ...window, speakers: around.speakers, rows, shared: !own.speakers };
  return { ...voices, speakers: own.speakers ?? around.speakers, wide };
}

/**
 * Plans which person is shown alone while speaking. Where the speaker is uncertain, both stay visible, and the note
 * says so.
 */
export async function planTalk(run: TalkRun): Promise<{ commands: EditCommand[]; note: string }> {
  const { project, clip, peopleRows } = run;
  const bothFrames = (why: string) => ({
    commands: spanFocusCommands(clip, [], newId),
    note: TALK_TEXTS.bothFrames(why),
  });
  const voices = await findVoices(run, clipSourceRanges(clip)?.ranges ?? []);
  if (typeof voices === 'string') return bothFrames(voices);
  const plan = talkFocusPlan(clip, { ...voices, peopleRows, words: project.transcript?.words ?? [] }, newId);
  if (plan) return { commands: plan.commands, note: TALK_TEXTS.switches(plan.switches) };
  if (voices.chunks && mouthBothTalk(voices.chunks, peopleRows)) return bothFrames(TALK_TEXTS.alike);
  const names = new Set(voices.speakers.map(([, , name]) => name));
  return bothFrames(names.size < 2 ? TALK_TEXTS.oneVoice : TALK_TEXTS.unsure);
}
