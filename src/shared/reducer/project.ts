import { buildCaptions, hasWords } from '../project/captions/caption-builder.ts';
import { applyWordSwaps, captionWithWord, withWordText, wordPlaces } from '../project/captions/word-fixes.ts';
import { precisionProject, retimeProject } from '../project/captions/word-retime.ts';
import { listOf, patched, same, text } from '../project/checks/fields.ts';
import {
  cleanCameraAngle,
  cleanDictionaryEntry,
  cleanPreciseSpeakers,
  cleanSource,
  isTranscript,
} from '../project/checks/project-normalize.ts';
import { cleanSession, isSessionOf } from '../project/checks/recommendation.ts';
import { NO_FACES, withOwnFaces } from '../project/cuts/face-rows.ts';
import { MAX_WORD_CHARS } from '../project/editor-limits.ts';
import { outside } from '../project/measured-rows.ts';
import type { Caption, Project, Segment } from '../project/project-types.ts';
import { asRecord } from '../record.ts';
import type { Reducers } from './steps.ts';

type ProjectCommand =
  | 'set-source'
  | 'set-source-upright'
  | 'set-transcript'
  | 'improve-transcript'
  | 'set-recommendations'
  | 'set-scene-clips'
  | 'set-word-text'
  | 'set-sentence-text'
  | 'add-dictionary-entry'
  | 'set-precise-speakers'
  | 'precision-transcript'
  | 'retime-transcript'
  | 'set-camera-angles';

/** Applies a step to every cut of every clip. Unchanged clips and cuts keep their records. */
function changeCuts(project: Project, step: (cut: Segment) => Segment): Project {
  const clips = project.clips.map((clip) => {
    const segments = clip.segments.map(step);
    return segments.every((cut, place) => cut === clip.segments[place]) ? clip : { ...clip, segments };
  });
  return clips.every((clip, place) => clip === project.clips[place]) ? project : { ...project, clips };
}

function changeCaptions(cut: Segment, step: (caption: Caption) => Caption): Segment {
  const captions = cut.captions.map(step);
  return captions.every((caption, place) => caption === cut.captions[place]) ? cut : { ...cut, captions };
}

/** Points a caption line to its words in another transcript, or to none when some of them are gone. */
function movedToWords(caption: Caption, placeOf: (index: number) => number | null): Caption {
  if (!hasWords(caption)) return caption;
  const wordStart = placeOf(caption.wordStart);
  const wordEnd = placeOf(caption.wordEnd);
  const whole = wordStart !== null && wordEnd !== null && wordStart <= wordEnd;
  return { ...caption, wordStart: whole ? wordStart : null, wordEnd: whole ? wordEnd : null };
}

export const projectReducers: Reducers<ProjectCommand> = {
  'set-source': (project, { source, base }) => {
    const isOther = base !== undefined && base !== project.source?.fingerprint;
    const clean = isOther ? null : cleanSource(source);
    return clean ? { ...project, source: clean } : project;
  },

  'set-source-upright': (project, { sourcePath, upright }) => {
    const { source } = project;
    return source?.path === sourcePath && asRecord(upright) && !same(source.upright, upright)
      ? { ...project, source: { ...source, upright } }
      : project;
  },

  'set-transcript': (project, { transcript, entries }) => {
    if (!isTranscript(transcript)) return project;
    const next = applyWordSwaps(transcript, entries ?? []);
    const before = project.transcript;
    const placeOf = before ? wordPlaces(before, next) : () => null;
    return changeCuts({ ...project, transcript: next }, (cut) => {
      const earlier = cut.captions.map((caption) => movedToWords(caption, placeOf));
      const captions = buildCaptions(next, cut, earlier);
      return same(captions, cut.captions) ? cut : { ...cut, captions };
    });
  },

  'improve-transcript': (project, { first, ...better }) =>
    project.clips.length === 0 && same(project.transcript, first)
      ? projectReducers['set-transcript'](project, { ...better, type: 'set-transcript' })
      : project,

  'set-word-text': (project, { index, text: given }) => {
    const { transcript } = project;
    const wanted = text(1, MAX_WORD_CHARS)(typeof given === 'string' ? given.trim() : null);
    if (!transcript || wanted === null) return project;
    const next = withWordText(transcript, index, wanted);
    if (next === transcript) return project;
    return changeCuts({ ...project, transcript: next }, (cut) =>
      changeCaptions(cut, (caption) => captionWithWord(caption, transcript, next, index)),
    );
  },

  'set-sentence-text': (project, { index, text: given }) => {
    const { transcript } = project;
    const sentence = transcript?.sentences[index];
    const wanted = text(1)(given);
    if (!sentence || wanted === null || wanted === sentence.text) return project;
    const sentences = transcript!.sentences.with(index, { ...sentence, text: wanted, corrected: true });
    const next = { ...transcript!, sentences };
    return changeCuts({ ...project, transcript: next }, (cut) => {
      const captions = buildCaptions(next, cut, cut.captions);
      return captions === cut.captions ? cut : { ...cut, captions };
    });
  },

  'precision-transcript': precisionProject,

  'retime-transcript': (project, { timings, wordCount, ahead, widenOnly }) =>
    project.transcript?.words.length === wordCount
      ? retimeProject(project, timings, { ahead: ahead !== undefined, onlyRanges: ahead, widenOnly })
      : project,

  'set-recommendations': (project, { session }) => {
    const recommendations = cleanSession(session);
    return recommendations ? { ...project, recommendations } : project;
  },

  'set-scene-clips': (project, { session: chosenFrom, clipIds }) => {
    const { recommendations, transcript } = project;
    // Other scenes may have come while the clips were made.
    const session = isSessionOf(recommendations, transcript) ? recommendations! : cleanSession(chosenFrom);
    if (!session || !asRecord(clipIds)) return project;
    const made = Object.entries(clipIds).filter(([scene]) =>
      session.candidates.some(({ id }) => id === scene),
    );
    const { view } = session;
    return {
      ...project,
      recommendations: {
        ...session,
        clipIds: { ...session.clipIds, ...Object.fromEntries(made) },
        ...(view && { view: { ...view, picked: view.picked.filter((id) => !(id in clipIds)) } }),
      },
    };
  },

  'add-dictionary-entry': (project, { from, to, addedAt }) => {
    const entry = cleanDictionaryEntry({ from, to, addedAt });
    const known = project.dictionary.some((other) => other.from === from && other.to === to);
    return entry && !known ? { ...project, dictionary: [...project.dictionary, entry] } : project;
  },

  /** New measurements replace the earlier ones of the same ranges. */
  'set-precise-speakers': (project, command) => {
    const measured = cleanPreciseSpeakers(command);
    if (!measured) return project;
    const known =
      project.preciseSpeakers?.sourcePath === measured.sourcePath ? project.preciseSpeakers : null;
    const speakers = [...outside(known?.speakers ?? [], measured.ranges), ...measured.speakers];
    const ranges = [...outside(known?.ranges ?? [], measured.ranges), ...measured.ranges];
    return {
      ...project,
      preciseSpeakers: {
        sourcePath: measured.sourcePath,
        ranges: ranges.toSorted((one, other) => one[0] - other[0]),
        speakers: speakers.toSorted((one, other) => one[0] - other[0]),
      },
    };
  },

  'set-camera-angles': (project, { angles }) => {
    const clean = listOf(cleanCameraAngle)(angles);
    if (!clean) return project;
    return changeCuts({ ...project, angles: clean }, (cut) => {
      if (cut.angle === undefined) return cut;
      const [before, now] = [project.angles, clean].map((all) => all?.find(({ id }) => id === cut.angle));
      if (!now) return withOwnFaces(patched(cut, { angle: null, autoFrame: null }));
      // The times of the faces were made with the earlier offset.
      return cut.faceAngle && before?.offset !== now.offset ? patched(cut, NO_FACES) : cut;
    });
  },
};
