import { asRecord } from '../record.ts';
import { fnv1aKey } from '../text-key.ts';
import { buildPayload } from './build-payload.ts';
import { areCaptionsHome, captionHomeOf, lookOf } from './looks/text-home.ts';
import type { Aspect, Clip, Project } from './project-types.ts';

/** What elements remember for later edits. It changes only along with what the film shows. */
const REMEMBERED = ['hides', 'inPicture', 'scene'];

/** Sorts a record's fields by name, because saving and opening a project may change their order. */
function withSortedFields(name: string, value: unknown): unknown {
  if (REMEMBERED.includes(name)) return undefined;
  const record = asRecord(value);
  return record ? Object.fromEntries(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1))) : value;
}

/**
 * Eight hex digits that change whenever the clip's film would look or sound different; null for a clip that can't be
 * rendered.
 */
export function clipDigest(project: Project, clipId: string): string | null {
  const payload = buildPayload(project, clipId);
  // The path is left out, because the source is the same video wherever its file lies.
  return (
    payload &&
    fnv1aKey(JSON.stringify({ ...payload, videoPath: '', ...sourceVersion(project) }, withSortedFields))
  );
}

/** What tells apart two videos that were the project's source one after another. */
const sourceVersion = ({ source }: Project) => source!.version && { version: source!.version };

/**
 * Digests of what the user has decided about the film. The clip's name and its thumbnail are left out, and so is what the
 * application finds by itself: the places of texts, and the captions that a card already says. A later version may find
 * others.
 */
export interface ClipChoices {
  aspect: Aspect;
  /** Changes with everything else that the film shows. */
  look: string;
  /** Changes only with what is said, played and shown. Where it stands depends on the shape of the frame. */
  content: string;
}

export interface ClipState {
  /** The `clipDigest`. */
  digest: string | null;
  choices?: ClipChoices;
}

/** Each name counts wherever it stands in the payload. */
const CONTENT_FIELDS = [
  ...['candidate', 'segments', 'sourceStartSeconds', 'sourceEndSeconds', 'speed', 'captions', 'excluded'],
  ...['hidden', 'text', 'translation', 'title', 'line1', 'line2', 'line3', 'layers', 'lines', 'items'],
  ...['label', 'value', 'path', 'angle', 'bgm', 'id', 'narration', 'sfx', 'sound', 'removeMusic'],
  ...['brandOverlay', 'brandName', 'markPath', 'cta', 'ending', 'message', 'contact', 'introVideo'],
  ...['endingVideo', 'version'],
];

/** The clip as if the application had found no places. Captions that nobody has moved go along with the title. */
function withoutFoundPlaces(found: Clip): Clip {
  const { autoTitle, design, segments } = found;
  const clip: Clip = {
    ...found,
    title: '',
    ...(autoTitle && { autoTitle: {} }),
    segments: segments.map((segment) => (segment.autoFrame ? { ...segment, autoFrame: undefined } : segment)),
  };
  if (!autoTitle || !areCaptionsHome(lookOf(found))) return clip;
  return { ...clip, design: { ...design, captionOffsetY: captionHomeOf(lookOf(clip)) } };
}

export function clipState(project: Project, clipId: string): ClipState {
  const clips = project.clips.filter(({ id }) => id === clipId).map(withoutFoundPlaces);
  const payload = buildPayload({ ...project, clips }, clipId);
  if (!payload) return { digest: null };
  const chosen = {
    ...payload,
    videoPath: '',
    captionsOnCards: undefined,
    thumbnailImage: undefined,
    ...sourceVersion(project),
  };
  const choices = {
    aspect: payload.aspect ?? '9:16',
    look: fnv1aKey(JSON.stringify(chosen, withSortedFields)),
    content: fnv1aKey(JSON.stringify(chosen, CONTENT_FIELDS)),
  };
  return { digest: clipDigest(project, clipId), choices };
}

/** Whether a film is from before a correction. `now` is the clip's present state, if the clip still exists. */
export function isOutdated(film: ClipState, now: ClipState | null | undefined): boolean {
  if (!film.digest || !now?.digest || film.digest === now.digest) return false;
  const [made, chosen] = [film.choices, now.choices];
  if (!made || !chosen) return true;
  // Another shape of the frame is another edition of the clip, and no correction.
  const field = hasShape(film, chosen.aspect) ? 'look' : 'content';
  return made[field] !== chosen[field];
}

/** A film whose shape is unknown may have any. */
export const hasShape = ({ choices }: ClipState, aspect: Aspect | undefined): boolean =>
  !choices || !aspect || choices.aspect === aspect;
