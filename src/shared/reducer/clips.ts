import { same, text } from '../project/checks/fields.ts';
import {
  cleanBgmPick,
  cleanKeys,
  cleanPausePicks,
  cleanPick,
  cleanPlan,
} from '../project/checks/project-normalize.ts';
import { mirrorClip, turnClip } from '../project/cuts/clip-orientation.ts';
import { buildSegment } from '../project/cuts/segment-builder.ts';
import type { CommandType } from '../project/edit-commands.ts';
import { applyTemplate, newClipDesign } from '../project/looks/templates.ts';
import { type Clip, isMemberOf, type Project, ROTATIONS, type Segment } from '../project/project-types.ts';
import { changeClip, changeDesign, cutRange, type Reducers } from './steps.ts';

type ClipCommand =
  | Extract<CommandType, `${string}-clip` | `set-clip-${string}`>
  | 'set-review-skip'
  | 'set-old-figures'
  | 'name-chapters'
  | 'set-pause-pick'
  | 'set-pause-rule-ran'
  | 'apply-template'
  | 'set-mirror'
  | 'set-rotate';

const isFree = (project: Project, clipId: unknown) =>
  text(1)(clipId) !== null && project.clips.every((clip) => clip.id !== clipId);

export const clipReducers: Reducers<ClipCommand> = {
  'add-clip': (project, { clipId, title, hook, segments, pick, plan }) => {
    if (!isFree(project, clipId)) return project;
    const cuts = new Map<string, Segment>();
    for (const { id, sourceStart, sourceEnd } of segments ?? []) {
      const range = cutRange(project, sourceStart, sourceEnd);
      if (!range || !id || cuts.has(id)) continue;
      const wanted = { id, sourceStart: range[0], sourceEnd: range[1], boundaryEditedByUser: false };
      cuts.set(id, buildSegment(project.transcript, wanted));
    }
    const kept = { pick: cleanPick(pick), plan: cleanPlan(plan) };
    const clip: Clip = {
      id: clipId,
      title: text()(title) ?? '',
      firstTitle: text()(title) ?? '',
      hook: text()(hook) ?? '',
      design: newClipDesign(),
      autoTitle: {},
      segments: [...cuts.values()],
      ...(kept.pick && { pick: kept.pick }),
      ...(kept.plan && { plan: kept.plan }),
    };
    return { ...project, clips: [...project.clips, clip] };
  },

  /** The copied cuts and captions get new ids. Layers keep theirs, because ids decide how effects are drawn. */
  'duplicate-clip': (project, { clipId, newClipId, title }) => {
    const clip = project.clips.find((clip) => clip.id === clipId);
    if (!clip || !isFree(project, newClipId)) return project;
    const { exportedAt, exportedDigest, firstTitle, ...rest } = clip;
    const name = text()(title) ?? clip.title;
    // The copy of a clip that the user has named keeps its name, too, when its title is edited.
    const named = firstTitle === undefined ? { title: name } : { title: name, firstTitle: name };
    const segments = clip.segments.map((segment, place) => {
      const id = `${newClipId}-${place + 1}`;
      const captions = segment.captions.map((caption) => ({
        ...caption,
        captionId: `${id}${caption.captionId.startsWith(segment.id) ? caption.captionId.slice(segment.id.length) : `-${caption.captionId}`}`,
      }));
      return { ...segment, id, captions };
    });
    return {
      ...project,
      clips: [...project.clips, { ...rest, id: newClipId, ...named, segments }],
    };
  },

  'rename-clip': (project, { clipId, title, follows }) =>
    changeClip(project, clipId, ({ firstTitle, ...clip }) =>
      typeof title === 'string' && title !== clip.title
        ? { ...clip, title, ...(follows && firstTitle !== undefined && { firstTitle }) }
        : null,
    ),

  'remove-clip': (project, { clipId }) => {
    const clips = project.clips.filter((clip) => clip.id !== clipId);
    if (clips.length === project.clips.length) return project;
    const { recommendations: session } = project;
    if (!session || !Object.values(session.clipIds).includes(clipId)) return { ...project, clips };
    const made = Object.entries(session.clipIds).filter(([, id]) => id !== clipId);
    return { ...project, clips, recommendations: { ...session, clipIds: Object.fromEntries(made) } };
  },

  'set-clip-exported': (project, { clipId, exportedAt, exportedDigest }) =>
    changeClip(project, clipId, ({ exportedDigest: _, ...clip }) =>
      text(1)(exportedAt) === null
        ? null
        : { ...clip, exportedAt, ...(exportedDigest && { exportedDigest }) },
    ),

  'set-clip-bgm-pick': (project, { clipId, pick }) =>
    changeClip(project, clipId, (clip) => {
      const { bgmPick: _, ...rest } = clip;
      const bgmPick = pick && cleanBgmPick(pick);
      return bgmPick ? { ...rest, bgmPick } : pick ? null : rest;
    }),

  'set-review-skip': (project, { clipId, skip }) =>
    changeClip(project, clipId, (clip) => {
      const reviewSkip = cleanKeys(skip);
      return reviewSkip && { ...clip, reviewSkip };
    }),

  'set-old-figures': (project, { clipId, figures }) =>
    changeClip(project, clipId, (clip) => {
      const oldFigures = cleanKeys(figures);
      return oldFigures && { ...clip, oldFigures };
    }),

  'name-chapters': (project, { clipId, titles }) =>
    changeClip(project, clipId, (clip) => {
      const chapters = clip.plan?.chapters?.map((chapter, at) => ({ ...chapter, title: titles[at] ?? '' }));
      return chapters ? { ...clip, plan: { ...clip.plan!, chapters } } : null;
    }),

  'set-pause-pick': (project, { clipId, key, cut }) =>
    changeClip(project, clipId, (clip) => {
      const pausePicks = cleanPausePicks({ ...clip.pausePicks, [key]: cut });
      return pausePicks && { ...clip, pausePicks };
    }),

  'set-pause-rule-ran': (project, { clipId, rule, cut }) =>
    changeDesign(project, clipId, (design) => {
      const { overSeconds, keepSeconds } = rule;
      return same(design.pauseAuto, { overSeconds, keepSeconds })
        ? { ...design, pauseAuto: { overSeconds, keepSeconds, ran: true, cut: Math.min(cut, 9999) } }
        : null;
    }),

  'apply-template': (project, { clipId, template, brandColor }) =>
    changeClip(project, clipId, (clip) => {
      const dressed = template?.design ? applyTemplate(clip, template, brandColor) : clip;
      // A look with a title also replaces the place that the user chose.
      const { autoTitle = template?.design?.title && {} } = dressed;
      if (!autoTitle || same(dressed, clip)) return dressed;
      // Larger letters may lie on a face that the title was free of.
      return { ...dressed, autoTitle: { ...autoTitle, foundIn: 'another look' } };
    }),

  'set-mirror': (project, { clipId, segmentId, mirror }) =>
    changeClip(project, clipId, (clip) => mirrorClip(clip, mirror === true, segmentId)),
  'set-rotate': (project, { clipId, rotate }) =>
    changeClip(project, clipId, (clip) => (isMemberOf(ROTATIONS, rotate) ? turnClip(clip, rotate) : null)),
};
