// Makes the record of a new project from a source: a file, a download or a sample.
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import { cleanSession, type RecommendGenre, transcriptKeyOf } from '#shared/project/checks/recommendation.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  emptyProject,
  type Project,
  type ProjectSource,
  type SourceSermon,
  type Transcript,
} from '#shared/project/project-types.ts';
import type { MediaInfo } from '#shared/render/render-types.ts';
import { sampleSessionFromText } from './text-session.ts';

export interface IntakeFile extends QxVideoFile {
  /** True when the file holds more than the section that the user asked for. */
  sectionInFile?: boolean;
  /**
   * Its title names the project when the origin has no original title. An empty one gives way to
   * the file name.
   */
  sermon?: SourceSermon | null;
}

/** A sample video that comes with the application. */
export interface Sample {
  id: string;
  name: string;
  origin: { channelName: string; originalTitle: string };
  credit: Record<string, unknown>;
  /**
   * Matters only when the stored proposals don't fit and new ones are made from the transcript.
   */
  genre: RecommendGenre;
}

// ── From a source ───────────────────────────────────────────────────────────────────────────────────────

/** Returns length and size of a source for its record. */
export function sourceMeasures(
  info: MediaInfo | null,
): Pick<ProjectSource, 'durationSeconds' | 'width' | 'height'> {
  // Zero stands for a measure that isn't known, so the record always holds numbers.
  return {
    durationSeconds: info?.durationSeconds ?? 0,
    width: info?.width ?? 0,
    height: info?.height ?? 0,
  };
}

/**
 * Optional fields are spread in only when they apply, so the record has no keys that hold
 * undefined. A source counts as silent only when its media info says so: without media info the
 * mark is left out. A section's mark is dropped when there is no section.
 */
function sourceOf(file: IntakeFile, fingerprint: string): ProjectSource {
  const { path, name, mediaInfo, playbackUrl, origin = {}, section, sectionInFile, sermon } = file;
  const { channelName, originalTitle, license } = origin;
  return {
    path,
    name,
    ...sourceMeasures(mediaInfo),
    fingerprint,
    playbackUrl,
    ...(mediaInfo?.hasAudio === false && { silent: true as const }),
    ...(channelName && { channelName }),
    ...(originalTitle && { originalTitle }),
    ...(license === 'cc-by' && { credit: { license, channelName, originalTitle } }),
    ...(license === 'standard' && { youtube: { license } }),
    ...(section && { section }),
    ...(section && sectionInFile && { sectionInFile: true as const }),
    ...(sermon && { sermon }),
  };
}

/**
 * "talk.final.mp4" becomes "talk.final", while "Part 1. Intro" stays whole because an extension
 * holds no space. A name such as ".mp4" would become empty and is kept as it is.
 */
const nameFromFile = (name: string) => name.replace(/\.[^.\s]{1,5}$/, '').trim() || name;

export function projectFromSource(
  file: IntakeFile,
  fingerprint: string,
  id: string,
  createdAt: string,
): Project {
  const name = file.origin?.originalTitle ?? (file.sermon?.title || nameFromFile(file.name));
  const project = emptyProject(id, name, createdAt);
  return applyCommand(project, { type: 'set-source', source: sourceOf(file, fingerprint) });
}

interface SampleContents {
  transcript: Transcript;
  /** Stored proposals for the sample. Any other value means that there are none. */
  session: unknown;
  fingerprint: string;
}

export function projectFromSample(
  { name, origin, credit, genre }: Sample,
  file: IntakeFile,
  { transcript, session, fingerprint }: SampleContents,
  newId: () => string,
  createdAt: string,
): Project {
  // The sample's own origin replaces that of the file. The credit stands last so that it wins over
  // one from sourceOf.
  const source = { ...sourceOf({ ...file, origin }, fingerprint), credit: { ...credit } };
  const begun = applyCommand(emptyProject(newId(), name, createdAt), { type: 'set-source', source });
  const project = applyCommand(begun, { type: 'set-transcript', transcript });
  // Without a transcript there is nothing to match proposals against or to make them from.
  if (!project.transcript) return project;
  const kept = cleanSession(session);
  // Stored proposals count only for the transcript that the project now holds, so the key is taken
  // from there and not from the argument.
  const proposals =
    kept?.transcriptKey === transcriptKeyOf(project.transcript)
      ? kept
      : sampleSessionFromText(project.transcript, source.durationSeconds, genre, name);
  return proposals ? applyCommand(project, { type: 'set-recommendations', session: proposals }) : project;
}
