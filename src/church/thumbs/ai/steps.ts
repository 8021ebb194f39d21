// What the page and the server say to each other for an AI thumbnail. The core passes it on unread.
import type { SermonLinkMeta } from '../requests.ts';
import type { ThumbSize } from '../thumb-limits.ts';

export interface ThumbSteps {
  /** From the captions, or from the sound of a video that has none. */
  info: {
    sent: { meta: SermonLinkMeta; captions?: string; audio?: { mime: string; base64: string } };
    answer: { title: string; scripture: string; preacher: string };
  };
  /** Each still is a JPEG. The answer is the time of the best one. */
  pick: { sent: { stills: { t: number; base64: string }[] }; answer: { t: number } };
  bg: {
    sent: { title: string; scripture: string; size: ThumbSize };
    answer: { mime: string; base64: string };
  };
}

export type ThumbStepBody = {
  [Step in keyof ThumbSteps]: { kind: 'church-thumb'; step: Step } & ThumbSteps[Step]['sent'];
}[keyof ThumbSteps];
