// Types of the page's requests to the server for an AI thumbnail. The core passes them on unread.
import type { SermonLinkMeta } from '../requests.ts';
import type { ThumbSize } from '../thumb-limits.ts';

export interface ThumbSteps {
  /** Based on the captions, or on the sound of a video without captions. */
  info: {
    sent: { meta: SermonLinkMeta; captions?: string; audio?: { mime: string; base64: string } };
    answer: { title: string; scripture: string; preacher: string };
  };
  /** The stills are JPEGs. The answer is the time of the best one. */
  pick: { sent: { stills: { t: number; base64: string }[] }; answer: { t: number } };
  bg: {
    sent: { title: string; scripture: string; size: ThumbSize };
    answer: { mime: string; base64: string };
  };
}

export type ThumbStepBody = {
  [Step in keyof ThumbSteps]: { kind: 'church-thumb'; step: Step } & ThumbSteps[Step]['sent'];
}[keyof ThumbSteps];
