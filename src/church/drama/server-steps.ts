// Types of the server's requests and answers for a drama. Every request also has `kind: 'drama'` and a `requestId`.
import type { SourceSpan } from '#shared/project/project-types.ts';
import type { DramaLook, DramaPlan, DramaSegment, DramaStory } from './drama-types.ts';

/** A part of the sermon that becomes an episode. */
export interface DramaPick extends SourceSpan {
  title: string;
  scripture: string;
  story: DramaStory;
}

export interface Sermon {
  sentences: ({ text: string } & SourceSpan)[];
  /** The sermon's place in the recording. */
  range?: SourceSpan;
  title?: string;
  scripture?: string;
}

export interface Reference {
  url: string;
  imageToken?: string;
}

interface OfPlan {
  plan: DramaPlan;
  planToken: string;
  try: number;
  note?: string;
}

interface Picture extends Reference {
  jobId?: string;
  fit?: boolean;
}

export interface ServerSteps {
  /** With `only`, the server describes that part and proposes no others. */
  pick: {
    body: { sermon: Sermon; only?: SourceSpan };
    answer: { picks: DramaPick[]; direct: boolean } | { only: DramaPick };
  };
  plan: {
    body: DramaLook & {
      segment: DramaSegment;
      story?: DramaStory;
      veil: boolean;
      title?: string;
      scripture?: string;
    };
    answer: { plan: DramaPlan; planToken: string };
  };
  cast: { body: OfPlan & { cast: number }; answer: Picture };
  scene: { body: OfPlan & { scene: number; refs: Reference[] }; answer: Picture };
  clip: { body: OfPlan & { scene: number; start: Reference }; answer: { jobId: string } };
}

export type StepBody = {
  [Step in keyof ServerSteps]: { step: Step; requestId: string } & ServerSteps[Step]['body'];
}[keyof ServerSteps];
